const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex], [contenteditable="true"]'
/** A dialog in which it is lost takes it as a whole. */
const NOWHERE = 'body, [role="dialog"]'
/** The second press of a key that is pressed twice comes well before that. */
const UNREAD_MS = 500

/** Where the focus was in the page, in a dialog or in a menu. */
interface Place {
  element: Element
  /** From the element outwards: it, what it lies in and so on, each with what stood before it. */
  path: { parent: Element; previous: Element | null }[]
}

/**
 * What has the focus can go: deleted, replaced, or closed with the dialog that asked about it. The browser then forgets
 * where the keyboard was. Here it goes on with what stands in that place now, or with the nearest thing there is. Who
 * works with the mouse has no such place; and a page that sends the focus elsewhere has the last word.
 */
export function findLostFocus(): void {
  /** The newest last. */
  const places = new Map<Element, Place>()
  let found: { element: HTMLElement; at: number } | null = null
  let pointerWasLast = true
  const on = { capture: true, passive: true }
  window.addEventListener('pointerdown', () => (pointerWasLast = true), on)
  // A field that is scrolled away, and taken off the page for it, hands its focus to nobody.
  window.addEventListener('wheel', () => (pointerWasLast = true), on)
  window.addEventListener('keydown', () => (pointerWasLast = false), on)

  window.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof Element) || target.matches(NOWHERE)) return
    const sheet = target.closest('body > *')
    if (!sheet) return
    for (const known of places.keys()) if (!known.isConnected) places.delete(known)
    places.delete(sheet)
    places.set(sheet, placeOf(target, sheet))
  })
  window.addEventListener('focusout', ({ target, relatedTarget }) => {
    if (relatedTarget || pointerWasLast || document.activeElement === target) return
    // It is told before the element goes, and before what comes instead is there.
    queueMicrotask(() => {
      if (!document.activeElement?.matches(NOWHERE)) return
      if (target instanceof Element && canTakeFocus(target)) return
      for (const place of [...places.values()].toReversed()) {
        const next = canTakeFocus(place.element) ? place.element : neighbourOf(place)
        if (!(next instanceof HTMLElement)) continue
        found = { element: next, at: performance.now() }
        return next.focus()
      }
    })
  })
  // Who presses Enter twice means what was there, not the button that has the focus since: nobody has read it yet.
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Enter' && event.key !== ' ') found = null
      if (!found || event.target !== found.element || !found.element.matches('a, button')) return
      if (event.timeStamp - found.at > UNREAD_MS) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    { capture: true },
  )
}

function placeOf(element: Element, sheet: Element): Place {
  const path: Place['path'] = []
  for (let at = element; at !== sheet && at.parentElement; at = at.parentElement) {
    path.push({ parent: at.parentElement, previous: at.previousElementSibling })
  }
  return { element, path }
}

function neighbourOf({ path }: Place): Element | undefined {
  for (const { parent, previous } of path) {
    if (!parent.isConnected) continue
    const siblings = [...parent.children]
    const start = previous ? siblings.indexOf(previous) + 1 : 0
    for (const sibling of [...siblings.slice(start), ...siblings.slice(0, start).toReversed()]) {
      const found = [sibling, ...sibling.querySelectorAll(FOCUSABLE)].find(canTakeFocus)
      if (found) return found
    }
  }
  return undefined
}

function canTakeFocus(element: Element): boolean {
  return (
    element instanceof HTMLElement &&
    element.matches(FOCUSABLE) &&
    element.tabIndex >= 0 &&
    !element.matches(':disabled, [inert] *') &&
    element.checkVisibility({ visibilityProperty: true })
  )
}
