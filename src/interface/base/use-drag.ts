import { computed, onScopeDispose, shallowRef } from 'vue'

/** In pixels of the window. */
export interface DragPoint {
  x: number
  y: number
}

export interface DragStep {
  /** Where the pointer was pressed. */
  from: DragPoint
  to: DragPoint
  shiftKey: boolean
}

export interface Drag<Change> {
  /** The pointer stays with it. Otherwise it stays with the element whose listener heard the press. */
  holder?: Element | null
  /** A hand that presses shakes: what moves less is a click. */
  clickPx?: number
  /**
   * What the drag makes of things as they were when it began. It is only shown. `shown` is the answer to the step
   * before: giving it again draws nothing anew.
   */
  change: (step: DragStep, shown: Change | null) => Change
  /** The pointer was released: the last change counts now. */
  finish?: (change: Change) => void
  /** The pointer was released where it was pressed. */
  click?: () => void
  /** Takes back what `change` did beyond its answer. */
  cancel?: () => void
}

interface HeldDrag<Change> {
  drag: Drag<Change>
  holder: Element
  pointerId: number
  step: DragStep
  moved: boolean
  listening: AbortController
}

let underway = 0

/** Then Escape ends the drag, and takes nothing else back. */
export function isDragging(): boolean {
  return underway > 0
}

/**
 * What the user drags, one thing at a time. `shown` follows the pointer, and everything else changes once, when it is
 * released. After Escape, a pointer that was taken away, and `cancel`, all is as it was.
 */
export function useDrag<Change>() {
  const held = shallowRef<HeldDrag<Change> | null>(null)
  const shown = shallowRef<Change | null>(null)
  onScopeDispose(end)

  /** For a pressed pointer. Other buttons, and a second finger, start nothing. */
  function start(event: PointerEvent, drag: Drag<Change>): void {
    if (event.button !== 0 || held.value) return
    const { pointerId, clientX: x, clientY: y, shiftKey } = event
    const holder = drag.holder ?? (event.currentTarget as Element)
    holder.setPointerCapture(pointerId)
    const listening = new AbortController()
    const step = { from: { x, y }, to: { x, y }, shiftKey }
    held.value = { drag, holder, pointerId, step, moved: false, listening }
    underway += 1
    listen(listening.signal)
  }

  function listen(signal: AbortSignal): void {
    const on = { capture: true, signal }
    const ofPointer = (answer: (event: PointerEvent) => void) => (event: PointerEvent) => {
      if (event.pointerId === held.value?.pointerId) answer(event)
    }
    window.addEventListener('pointermove', ofPointer(follow), on)
    window.addEventListener('pointerup', ofPointer(release), on)
    window.addEventListener('pointercancel', ofPointer(cancel), on)
    window.addEventListener('lostpointercapture', ofPointer(cancel), on)
    window.addEventListener('keydown', answerKey, on)
    window.addEventListener('keyup', answerKey, on)
    // On its way, the pointer would select the page's texts and take its pictures along.
    window.addEventListener('selectstart', (event) => event.preventDefault(), on)
    window.addEventListener('dragstart', (event) => event.preventDefault(), on)
  }

  function follow(event: PointerEvent): void {
    // Whoever was above the window has heard the release.
    if (event.buttons === 0) cancel()
    else moveTo({ x: event.clientX, y: event.clientY }, event.shiftKey)
  }

  function moveTo(to: DragPoint, shiftKey: boolean): void {
    if (!held.value) return
    const { drag, step } = held.value
    held.value.step = { from: step.from, to, shiftKey }
    held.value.moved ||= Math.hypot(to.x - step.from.x, to.y - step.from.y) >= (drag.clickPx ?? 1)
    if (held.value.moved) shown.value = drag.change(held.value.step, shown.value)
  }

  function release(event: PointerEvent): void {
    moveTo({ x: event.clientX, y: event.clientY }, event.shiftKey)
    const ended = held.value
    const change = shown.value
    end()
    if (ended?.moved) ended.drag.finish?.(change as Change)
    else ended?.drag.click?.()
  }

  function answerKey(event: KeyboardEvent): void {
    const { step } = held.value ?? {}
    if (event.key === 'Escape' && event.type === 'keydown') {
      event.preventDefault()
      event.stopImmediatePropagation()
      cancel()
    } else if (step && event.shiftKey !== step.shiftKey) moveTo(step.to, event.shiftKey)
  }

  function cancel(): void {
    const ended = held.value
    end()
    ended?.drag.cancel?.()
  }

  function end(): void {
    if (!held.value) return
    const { holder, pointerId, moved, listening } = held.value
    held.value = null
    shown.value = null
    underway -= 1
    listening.abort()
    if (holder.hasPointerCapture(pointerId)) holder.releasePointerCapture(pointerId)
    if (moved) ignoreClick()
  }

  return { shown, isActive: computed(() => held.value !== null), start, cancel }
}

/** The browser makes a click of the press, wherever the drag has gone and however it ended. */
function ignoreClick(): void {
  const pressed = new AbortController()
  const on = { capture: true, signal: pressed.signal }
  window.addEventListener('pointerdown', () => pressed.abort(), on)
  window.addEventListener(
    'click',
    (event) => {
      // Those of the keyboard have no detail.
      if (event.detail > 0) event.stopImmediatePropagation()
    },
    on,
  )
}
