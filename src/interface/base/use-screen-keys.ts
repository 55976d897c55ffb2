import { useEventListener } from '@vueuse/core'
import { type MaybeRefOrGetter, toValue } from 'vue'
import { controlOf, usesKey } from './control-keys.ts'
import { frontLayer, liesInFront } from './front-layer.ts'

interface ScreenKeysOptions {
  /**
   * Something that the screen always shows, if it is a drawer or a dialog itself: it answers while that lies in front.
   * Without such an element the keys are those of the page.
   */
  within?: MaybeRefOrGetter<Element | null | undefined>
  /** For a part of a screen: it is asked before the whole, which may have its own use for the same keys. */
  isFirst?: boolean
  /** For what lasts as long as a key is held. Also when the window is left, wherever the key goes up. */
  release?: (event: KeyboardEvent | FocusEvent) => void
}

/**
 * The one way in which a screen hears keys of the whole window. It hears none that belong to somebody else: to a text
 * field, to the control that has the focus, to a dialog, menu or list in front of it. `answer` says with
 * `preventDefault` that a key was its own. For Escape there is `useEscape`.
 */
export function useScreenKeys(answer: (event: KeyboardEvent) => void, options: ScreenKeysOptions = {}): void {
  followFocus()
  let isOurs = false
  // Decided before anybody answers: a menu that closes by this very key is open only now.
  useEventListener(window, 'keydown', (event) => (isOurs = !isOfControl(event) && isInFront(options)), {
    capture: true,
  })
  useEventListener(
    window,
    'keydown',
    (event) => {
      if (isOurs && !event.defaultPrevented) answer(event)
    },
    { capture: options.isFirst === true },
  )
  const { release } = options
  if (release) useEventListener(window, ['keyup', 'blur'], release)
}

function isInFront({ within }: ScreenKeysOptions): boolean {
  return within === undefined ? frontLayer() === null : liesInFront(toValue(within))
}

function isOfControl(event: KeyboardEvent): boolean {
  const { target } = event
  if (!(target instanceof HTMLElement)) return false
  return usesKey({ ...controlOf(target), wasClicked: focusCameByPointer }, event)
}

let isFollowingFocus = false
let pointerWasLast = true
/** The browser's own `:focus-visible` holds for a clicked button too, as soon as any key is pressed. */
let focusCameByPointer = true

function followFocus(): void {
  if (isFollowingFocus) return
  isFollowingFocus = true
  const on = { capture: true, passive: true }
  window.addEventListener('pointerdown', () => (pointerWasLast = focusCameByPointer = true), on)
  window.addEventListener('keydown', () => (pointerWasLast = false), on)
  window.addEventListener('focusin', () => (focusCameByPointer = pointerWasLast), on)
}
