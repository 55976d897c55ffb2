/** After so long without a key somebody has paused. */
const PAUSE_MS = 2_000

/** Fields in which somebody has written since they appeared. */
const written = new Set<HTMLInputElement | HTMLTextAreaElement>()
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
  for (const field of written) {
    if (!field.isConnected) written.delete(field)
    else if (field.value.trim() && isTextInput(field) && !field.closest('[data-keeps-text]')) return true
  }
  return false
}

function isTextInput(field: HTMLInputElement | HTMLTextAreaElement): boolean {
  return !['checkbox', 'radio', 'range', 'color', 'file'].includes(field.type)
}
