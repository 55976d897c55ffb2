import { controlOf, takesText } from './control-keys.ts'

/** Keys belong to it before they mean anything to the screen. */
export function isTextField(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false
  return (
    target.closest('textarea, input, select, [contenteditable], [role=combobox], [role=listbox]') !== null
  )
}

/** What is typed there can be taken back there. */
export function isTypedInto(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && takesText(controlOf(target))
}
