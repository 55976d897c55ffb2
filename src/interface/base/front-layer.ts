/** What the kit opens over a page. A list with a search field in it says only around itself that it is open. */
const POPUP =
  '[data-state="open"]:is([role="dialog"], [role="menu"], [role="listbox"], :has(> * > [role="listbox"]))'
const LAYER = `${POPUP}, [aria-modal="true"]`

/**
 * Whether no dialog, drawer, menu or list lies in front of the one that `element` stands in, or in front of the page
 * when it stands in none. What isn't there lies nowhere.
 */
export function liesInFront(element: Element | null | undefined): boolean {
  return element ? frontLayer() === element.closest(LAYER) : false
}

/** Null is the page itself. */
export function frontLayer(): Element | null {
  let front: Element | null = null
  let frontHeight = 0
  for (const layer of document.querySelectorAll(LAYER)) {
    const height = heightOf(layer)
    // Of two on the same height the later one is painted above the other.
    if (front && height < frontHeight) continue
    front = layer
    frontHeight = height
  }
  return front
}

function heightOf(layer: Element): number {
  return Number(getComputedStyle(layer.closest('body > *') ?? layer).zIndex) || 0
}

/** A menu, list or dialog above the screen answers Escape itself. */
export function isPopupOpen(): boolean {
  return document.querySelector(POPUP) !== null
}
