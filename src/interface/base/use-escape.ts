import { useEventListener } from '@vueuse/core'
import { type MaybeRefOrGetter, type Ref, toValue } from 'vue'
import { isPopupOpen, liesInFront } from './front-layer.ts'
import { isTypedInto } from './text-field.ts'
import { isDragging } from './use-drag.ts'

/**
 * Escape takes back one thing at a time, the innermost first. `takeBack` says whether there was something; then
 * nobody further out hears the key, and no drawer closes. Where `within` is given, drawers and dialogs in front of it
 * come first too.
 */
export function useEscape(
  takeBack: () => boolean,
  { within }: { within?: MaybeRefOrGetter<Element | null | undefined> } = {},
): void {
  const isCovered = () => (within === undefined ? isPopupOpen() : !liesInFront(toValue(within)))
  useEventListener(
    window,
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || isDragging() || isCovered() || !takeBack()) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true },
  )
}

/** Escape in a field with words only leaves the field: the drawer around `form` would take them along. */
export function useEscapeFromWords(form: Readonly<Ref<HTMLElement | null>>): void {
  useEscape(() => {
    const field = document.activeElement
    if (!(field instanceof HTMLElement) || !form.value?.contains(field) || !isTypedInto(field)) return false
    const hasWords = 'value' in field ? String(field.value).trim() : field.textContent.trim()
    if (hasWords) field.blur()
    return hasWords !== ''
  })
}
