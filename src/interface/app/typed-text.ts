/** After so long without a key somebody has paused. */
const PAUSE_MS = 2_000

/** Fields in which somebody has written since they appeared. It keeps none: each would hold its whole page in memory. */
const written = new WeakSet<Element>()
let lastKeyAt = 0

if (typeof document !== 'undefined') {
  document.addEventListener(
    'input',
    ({ target, isTrusted }) => {
      const isField = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement
      if (!isField || !isTrusted) return
      written.add(target)
      lastKeyAt = Date.now()
    },
    { capture: true },
  )
}

export async function typingPaused(): Promise<void> {
  while (Date.now() - lastKeyAt < PAUSE_MS) {
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS - (Date.now() - lastKeyAt)))
  }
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
