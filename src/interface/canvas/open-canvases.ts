import { effectScope, nextTick, shallowReactive, watch } from 'vue'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { useAdminModels } from '#interface/account/admin-models.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { bridge } from '../bridge.ts'
import { createLivingCanvas, type LivingCanvas } from './living-canvas.ts'
import { keepRecipesInStep } from './recipes/keep-in-step.ts'
import { forgetRemovals } from './removals.ts'
import { resumeOutputs } from './runner/run-outputs.ts'
import { forgetLostArrivals } from './runner/shader-step.ts'

interface OpenCanvas {
  canvas: LivingCanvas
  /** Pages that show it. */
  visitors: number
}

/** A document lives while somebody looks at it, work runs on it, or something of it isn't saved. */
const openCanvases = new Map<number, OpenCanvas>()

window.addEventListener('beforeunload', () => {
  for (const { canvas } of openCanvases.values()) canvas.saveAtEnd()
})

/** The document as it lives, else as it is stored. Whoever opens it leaves it again: `leaveCanvas`. */
export async function openCanvas(id: number): Promise<IpcResult<{ canvas: LivingCanvas }>> {
  const living = openCanvases.get(id)
  if (living) {
    // A model may have been switched off since, and an earlier write may have failed.
    void listModels().then((models) => models && living.canvas.setModels(models))
    if (living.canvas.hasUnsaved) living.canvas.scheduleSave()
    return { ok: true, canvas: visit(living) }
  }
  const [answer, models] = await Promise.all([bridge.getOrchestration(id), listModels()])
  if (!answer.ok) return answer
  // Somebody else may have been quicker.
  const open = openCanvases.get(id) ?? keepOpen(createLivingCanvas(answer.orchestration, models ?? []))
  return { ok: true, canvas: visit(open) }
}

/** What the user has just left is on its way to the database, where the list of documents looks. */
export async function flushCanvases(): Promise<void> {
  await nextTick()
  await Promise.all([...openCanvases.values()].map(({ canvas }) => canvas.flushSave()))
}

export async function leaveCanvas({ id }: LivingCanvas): Promise<void> {
  const open = openCanvases.get(id)
  if (!open) return
  // What the page's components still write while they go counts.
  await nextTick()
  open.visitors -= 1
  await open.canvas.flushSave()
}

/** For a document that was deleted. What runs on it ends with the images that are being made. */
export function forgetCanvas(id: number): void {
  const canvas = openCanvases.get(id)?.canvas
  openCanvases.delete(id)
  forgetRemovals(id)
  canvas?.stopSaving()
  canvas?.removeNodes(canvas.nodes.map((node) => node.id))
}

function visit(open: OpenCanvas): LivingCanvas {
  open.visitors += 1
  return open.canvas
}

function keepOpen(canvas: LivingCanvas): OpenCanvas {
  const open = shallowReactive<OpenCanvas>({ canvas, visitors: 0 })
  const scope = effectScope(true)
  scope.run(() => {
    useAdminModels(canvas.setModels)
    keepRecipesInStep(canvas)
    watch(
      () => open.visitors === 0 && !canvas.isWorking && !canvas.hasUnsaved,
      (isAtRest) => {
        if (!isAtRest) return
        scope.stop()
        canvas.stopSaving()
        if (openCanvases.get(canvas.id) === open) openCanvases.delete(canvas.id)
      },
      { flush: 'sync' },
    )
  })
  openCanvases.set(canvas.id, open)
  resumeOutputs(canvas)
  void forgetLostArrivals(canvas)
  return open
}

async function listModels(): Promise<AdminModel[] | null> {
  const answer = await useAdminModels()
    .listModels()
    .catch(() => null)
  return answer?.ok ? answer.models : null
}
