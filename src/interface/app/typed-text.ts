/** After so long without a key or a button somebody has paused. */
const PAUSE_MS = 2_000

/** Fields in which somebody has written since they appeared. It keeps none: each would hold its whole page in memory. */
const written = new WeakSet<Element>()
let lastActAt = 0
/** Something is being drawn or dragged. */
let isHeld = false

if (typeof document !== 'undefined') {
  document.addEventListener(
    'input',
    ({ target, isTrusted }) => {
      const isField = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement
      if (!isField || !isTrusted) return
      written.add(target)
      lastActAt = Date.now()
    },
    { capture: true },
  )
  for (const type of ['pointerdown', 'pointermove', 'pointerup', 'pointercancel'] as const) {
    document.addEventListener(type, followPointer, { capture: true, passive: true })
  }
}

function followPointer({ buttons }: PointerEvent): void {
  if (isHeld || buttons > 0) lastActAt = Date.now()
  isHeld = buttons > 0
}

/** Nobody types, and nothing hangs on the pointer. */
export async function handsPaused(): Promise<void> {
  const restMs = () => (isHeld ? PAUSE_MS : PAUSE_MS - (Date.now() - lastActAt))
  while (restMs() > 0) await new Promise((resolve) => setTimeout(resolve, restMs()))
}

/** Whether a field holds text that would go with its page. `data-keeps-text` marks parts of pages that keep theirs. */
export function textWouldBeLost(): boolean {
  const fields = document.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea')
  return [...fields].some(
    (field) =>
      written.has(field) && field.value.trim() && isTextInput(field) && !field.closest('[data-keeps-text]'),
  )
}

/** Whether the next letter would go into words that somebody has begun: no pause is long enough to think in. */
export function isStillWriting(): boolean {
  const field = document.activeElement
  const isField = field instanceof HTMLTextAreaElement || field instanceof HTMLInputElement
  return (
    document.hasFocus() && isField && written.has(field) && isTextInput(field) && field.value.trim() !== ''
  )
}

function isTextInput(field: HTMLInputElement | HTMLTextAreaElement): boolean {
  return !['checkbox', 'radio', 'range', 'color', 'file'].includes(field.type)
}
