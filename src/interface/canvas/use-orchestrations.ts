import type { OrchestrationPayload } from '#shared/canvas/canvas-document.ts'
import { bridge } from '../bridge.ts'

/** The stored documents. An open one is reached through `open-canvases.ts`. */
export function useOrchestrations() {
  return {
    list: () => bridge.listOrchestrations(),
    get: (id: number) => bridge.getOrchestration(id),
    create,
    update: (id: number, body: OrchestrationPayload) => bridge.updateOrchestration(id, body),
    suggestTitle: (prompt: string) => bridge.suggestOrchestrationTitle(prompt),
    remove: (id: number) => bridge.deleteOrchestration(id),
  }
}

async function create(payload: OrchestrationPayload = {}) {
  const answer = await bridge.createOrchestration(payload)
  // A new canvas should offer the newest recipes; without them it works all the same.
  if (answer.ok) void bridge.refreshAdminRecipes().catch(() => {})
  return answer
}
