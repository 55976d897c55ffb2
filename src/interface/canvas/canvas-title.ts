import { isUntitledTitle, UNTITLED } from '#shared/canvas/canvas-document.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import type { LivingCanvas } from './living-canvas.ts'

const asked = new WeakSet<LivingCanvas>()

/** As lists show it. */
export function canvasName({ title }: { title: string }): string {
  return title === UNTITLED ? translate('orchestrate.editor.untitled') : title
}

/** Names a canvas that the user hasn't named, once, after the given prompt or else the first one in it. */
export async function ensureTitle(canvas: LivingCanvas, prompt = ''): Promise<void> {
  if (asked.has(canvas) || !isUntitledTitle(canvas.title)) return
  const text = prompt.trim() || firstPrompt(canvas)
  if (!text) return
  asked.add(canvas)
  await canvas.whileWorking(async () => {
    const answer = await bridge.suggestOrchestrationTitle(text).catch(() => null)
    if (!answer?.ok) asked.delete(canvas)
    // The user may have named it meanwhile.
    else if (isUntitledTitle(canvas.title)) canvas.setTitle(answer.title)
  })
}

function firstPrompt({ nodes }: LivingCanvas): string {
  for (const { type, data } of nodes) {
    if (type === 'prompt' && data.prompt.trim()) return data.prompt.trim()
  }
  return ''
}
