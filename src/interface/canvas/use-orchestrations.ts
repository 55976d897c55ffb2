import { bridge } from '../bridge.ts'

/** The stored documents. An open one is reached through `open-canvases.ts`. */
export function useOrchestrations() {
  return {
    list: () => bridge.listOrchestrations(),
    create,
    remove: (id: number) => bridge.deleteOrchestration(id),
  }
}

async function create() {
  const answer = await bridge.createOrchestration({})
  // A new canvas should offer the newest recipes; without them it works all the same.
  if (answer.ok) void bridge.refreshAdminRecipes().catch(() => {})
  return answer
}
