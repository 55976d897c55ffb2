import { controlOf, usesKey } from './control-keys.ts'

const CAN_BE_DISABLED = 'button, input, select, textarea'
/** They lead away from the control, whatever it is. */
const WAYS_OUT = ['Tab', 'Escape']

/**
 * The browser takes the focus from a control that is disabled: one that does so while it works would lose whoever has
 * pressed it with the keyboard. As long as a control has the focus it is only called disabled (`aria-disabled`), and
 * clicks, keys and words for it are swallowed here. No page has to think of it.
 */
export function keepFocusOfDisabled(): void {
  let focused: HTMLElement | null = null
  let isDisabled = false

  function hold(control: HTMLElement): void {
    focused = control
    isDisabled = false
    // Whatever disables it does so by this property. Who reads it asks whether the focus may go there.
    Object.defineProperty(control, 'disabled', {
      configurable: true,
      get: () => false,
      set: (value: boolean) => {
        isDisabled = value
        if (value) control.setAttribute('aria-disabled', 'true')
        else control.removeAttribute('aria-disabled')
      },
    })
  }

  function letGo(control: HTMLElement): void {
    focused = null
    Reflect.deleteProperty(control, 'disabled')
    if (!isDisabled) return
    control.removeAttribute('aria-disabled')
    control.toggleAttribute('disabled', true)
  }

  window.addEventListener('focusin', ({ target }) => {
    if (target === focused) return
    // A focus that moves while the window is left tells only where it has arrived, once somebody comes back.
    if (focused) letGo(focused)
    if (target instanceof HTMLElement && target.matches(CAN_BE_DISABLED)) hold(target)
  })
  window.addEventListener('focusout', ({ target }) => {
    // A window that is left keeps its focus for when somebody comes back.
    if (focused && target === focused && document.activeElement !== focused) letGo(focused)
  })

  for (const type of ['pointerdown', 'mousedown', 'click', 'beforeinput', 'keydown'] as const) {
    window.addEventListener(
      type,
      (event) => {
        if (!isDisabled || !focused || !(event.target instanceof Node) || !focused.contains(event.target))
          return
        if (event instanceof KeyboardEvent && !isForControl(focused, event)) return
        event.preventDefault()
        event.stopImmediatePropagation()
      },
      { capture: true },
    )
  }
}

function isForControl(control: HTMLElement, event: KeyboardEvent): boolean {
  return !WAYS_OUT.includes(event.key) && usesKey(controlOf(control), event)
}
