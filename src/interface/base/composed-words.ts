/**
 * While an input method makes a word of what is typed, the keys are its own: Enter takes the word, Escape drops it, the
 * arrows choose another one. No page has to think of it.
 */
export function leaveKeysToInputMethod(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.isComposing) event.stopImmediatePropagation()
    },
    { capture: true },
  )
}
