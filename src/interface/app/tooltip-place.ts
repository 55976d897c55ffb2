import { useEventListener } from '@vueuse/core'
import { nextTick, reactive, shallowRef } from 'vue'
import { CONTROL } from '#interface/base/second-clicks.ts'

/** What is pressed next usually lies below. */
const SIDES = ['top', 'bottom', 'right', 'left'] as const
type Side = (typeof SIDES)[number]

/** So close that in a list the icons of the next row can still be seen. */
const GAP = 4
/** On no system does a tooltip reach into the band with the window's own buttons. */
const WINDOW_EDGES = { top: 40, left: 8, right: 8, bottom: 4 }
/** Finds the smallest buttons. */
const STEP = 12
/** What lies under less of an edge can still be seen and pressed. */
const EDGE = 3
/** Of a button nobody knows any more what it does; of a long text only a few lines are hidden. */
const BUTTON_WEIGHT = 3
/** Of an empty field only its hint. */
const EMPTY_FIELD_WEIGHT = 0.05
/** Beside its control a text reaches far into what it has nothing to do with. */
const BESIDE_WEIGHT = 2

interface Place {
  x: number
  y: number
  width: number
  height: number
}

/**
 * Where tooltips stand: on the side of their control where they cover least of what can be pressed. The kit tells of a
 * tooltip before anybody sees it, so none is seen moving.
 */
export function useTooltipPlace() {
  const side = shallowRef<Side>('top')
  const collisionPadding = shallowRef(WINDOW_EDGES)
  useEventListener(document, 'tooltip.open', async () => {
    await nextTick()
    const text = [...document.querySelectorAll('[role="tooltip"]')].at(-1)
    const tooltip = text?.parentElement
    const control = text && document.querySelector(`[aria-describedby="${text.id}"]`)
    if (!tooltip || !control) return
    collisionPadding.value = edgesAround(control)
    side.value = freestSide(control, tooltip, collisionPadding.value)
  })
  return reactive({ side, sideOffset: GAP, collisionPadding })
}

type Edges = typeof WINDOW_EDGES

/** What explains something on a page stays clear of the sidebar. */
function edgesAround(control: Element): Edges {
  const page = control.closest('main')
  return page ? { ...WINDOW_EDGES, left: page.getBoundingClientRect().left + GAP } : WINDOW_EDGES
}

function freestSide(
  control: Element,
  { offsetWidth: width, offsetHeight: height }: HTMLElement,
  edges: Edges,
): Side {
  const { left, right, top, bottom } = control.getBoundingClientRect()
  const x = within((left + right - width) / 2, edges.left, innerWidth - edges.right - width)
  const y = within((top + bottom - height) / 2, edges.top, innerHeight - edges.bottom - height)
  const places: Record<Side, Place> = {
    top: { x, y: top - GAP - height, width, height },
    bottom: { x, y: bottom + GAP, width, height },
    right: { x: right + GAP, y, width, height },
    left: { x: left - GAP - width, y, width, height },
  }
  let freest: Side = 'top'
  let least = Infinity
  for (const side of SIDES) {
    if (least === 0) break
    const weight = side === 'left' || side === 'right' ? BESIDE_WEIGHT : 1
    const covered = hasRoom(places[side], edges) ? weight * countCovered(places[side], control) : Infinity
    if (covered < least) [freest, least] = [side, covered]
  }
  return freest
}

function hasRoom({ x, y, width, height }: Place, { left, right, top, bottom }: Edges): boolean {
  const isBeside = x >= left && x + width <= innerWidth - right
  return isBeside && y >= top && y + height <= innerHeight - bottom
}

/** How much of other controls that can be used lies below it. */
function countCovered({ x, y, width, height }: Place, own: Element): number {
  let count = 0
  for (const down of pointsAlong(height)) {
    for (const along of pointsAlong(width)) {
      const control = document.elementFromPoint(x + along, y + down)?.closest(CONTROL)
      if (!control || control.contains(own) || control.matches(':disabled, [aria-disabled="true"]')) continue
      if (!(control instanceof HTMLTextAreaElement)) count += BUTTON_WEIGHT
      else count += control.value === '' ? EMPTY_FIELD_WEIGHT : 1
    }
  }
  return count
}

function pointsAlong(length: number): number[] {
  const steps = Math.ceil((length - 2 * EDGE) / STEP)
  return Array.from({ length: steps + 1 }, (_, step) => EDGE + (step / steps) * (length - 2 * EDGE))
}

function within(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most))
}
