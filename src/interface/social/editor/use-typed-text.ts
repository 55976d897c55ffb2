/*
 * A change of the text empties what is shown and starts the typing over; one timer carries it, and
 * ends with the scope.
 */
import { onScopeDispose, ref, watch } from 'vue'

const FIRST_LETTER_MS = 700
const LETTER_MS = 28

/** Shows a text letter by letter, as if somebody were writing it. */
export function useTypedText(text: () => string) {
  const shown = ref('')
  let timer: ReturnType<typeof setTimeout> | undefined

  watch(
    text,
    () => {
      clearTimeout(timer)
      shown.value = ''
      timer = setTimeout(typeOn, FIRST_LETTER_MS)
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(timer))

  function typeOn(): void {
    // By code point, so that a character of two code units isn't cut in half.
    const letters = Array.from(text())
    const count = Array.from(shown.value).length + 1
    shown.value = letters.slice(0, count).join('')
    if (count < letters.length) timer = setTimeout(typeOn, LETTER_MS)
  }

  return shown
}
