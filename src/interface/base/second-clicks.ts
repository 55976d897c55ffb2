/** More than any system allows between the two presses of a double click. */
const MAX_PAUSE_MS = 1000
const MAX_DISTANCE_PX = 16
/** Whatever can be pressed. */
export const CONTROL = [
  'a, button, input, select, textarea, label, summary, [contenteditable]',
  ...['button', 'link', 'checkbox', 'switch', 'radio', 'tab', 'option', 'slider', 'combobox'].map(roleIs),
  ...['menuitem', 'menuitemcheckbox', 'menuitemradio'].map(roleIs),
].join(', ')

interface Press {
  target: Element
  control: Element | null
  /** The page may have made another button of the same element. */
  name: string | null
  /** The page, a dialog, a menu: what stands in the window by itself. */
  sheet: Element | null
}

/**
 * The second press of a double click counts only for what the first one has hit, not for what has come up under the
 * pointer since. Nobody has read that yet.
 */
export function ignoreStraySecondClicks(): void {
  let first: Press | null = null
  /** As it was before anybody answered: a list opens with the press already. */
  let pressed: Press | null = null
  let last: MouseEvent | null = null
  let held: PointerEvent | null = null
  let isStray = false

  const wouldStray = ({ target }: Event) =>
    first !== null && target instanceof Element && !isSameThing(first, target)

  // Only the press of the mouse, which comes next, tells whether the system takes this for a double click.
  listen('pointerdown', (event) => {
    if (!event.isTrusted) return
    isStray = false
    held = null
    pressed = pressOf(event)
    if (event.pointerType === 'touch' || !last || !isNear(last, event) || !wouldStray(event)) return
    held = event
    event.stopImmediatePropagation()
  })
  listen('mousedown', (event) => {
    last = event
    isStray = event.detail > 1 && wouldStray(event)
    if (isStray) return stop(event)
    if (event.detail < 2) first = pressed
    if (held && !held.target?.dispatchEvent(new PointerEvent(held.type, held))) stop(event)
    held = null
  })
  for (const type of ['pointerup', 'mouseup', 'click', 'dblclick'] as const) {
    listen(type, (event) => {
      // A click of the keyboard has no detail.
      if (isStray && (type !== 'click' || event.detail > 0)) stop(event)
    })
  }
  // Nor does a button mean to be pressed again and again while Enter is held: it may be another one by then.
  listen('keydown', (event) => {
    const isButton = event.target instanceof Element && event.target.matches('a, button')
    if (event.repeat && event.key === 'Enter' && isButton) event.preventDefault()
  })
}

function listen<Type extends keyof WindowEventMap>(
  type: Type,
  answer: (event: WindowEventMap[Type]) => void,
): void {
  window.addEventListener(type, answer, { capture: true })
}

function stop(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

function isNear(one: MouseEvent, other: MouseEvent): boolean {
  const distance = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY)
  return other.timeStamp - one.timeStamp < MAX_PAUSE_MS && distance < MAX_DISTANCE_PX
}

function pressOf(event: MouseEvent): Press | null {
  const { target } = event
  if (!(target instanceof Element)) return null
  const control = target.closest(CONTROL)
  return { target, control, name: nameOf(control), sheet: sheetOf(target) }
}

function isSameThing(first: Press, target: Element): boolean {
  const control = target.closest(CONTROL)
  if (first.control) return first.control === control && first.name === nameOf(control)
  // What was selected by the first press gets its handles there.
  return first.sheet === sheetOf(target) && (!control || first.target.contains(control))
}

/** What people see and hear of a button. One that has opened something isn't there to close it again at once. */
function nameOf(control: Element | null): string | null {
  if (!control?.matches('a, button')) return null
  const picture = control.querySelector('img')?.src
  const isOpen = control.getAttribute('aria-expanded')
  return [control.getAttribute('aria-label'), control.textContent, picture, isOpen].join('\n')
}

function sheetOf(target: Element): Element | null {
  return target.closest('body > *')
}

function roleIs(role: string): string {
  return `[role="${role}"]`
}
