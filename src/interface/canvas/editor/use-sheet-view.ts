import { getTransformForBounds, useVueFlow, type ViewportTransform } from '@vue-flow/core'
import { useEventListener, useTimeoutFn } from '@vueuse/core'
import type { Size } from '#shared/canvas/canvas-nodes.ts'
import { drawnBox } from '../rules/free-spot.ts'
import { useCanvas } from '../use-canvas.ts'
import { useSheetMoves } from './use-sheet-moves.ts'

export const MIN_ZOOM = 0.2
export const MAX_ZOOM = 4
/** Larger documents open where the user has begun them. */
const MAX_FITTED_NODES = 24
/** Small ones are seen whole, however far apart their nodes lie. Nobody can make them that small by hand. */
const MIN_FITTED_ZOOM = 0.02
const FIT_MS = 200
const OPENING_MS = 3000
/** A turn of a mouse's wheel is a large leap, that of two fingers a small one. */
const MAX_WHEEL_STEP = 12
const WHEEL_SPEED = 0.02

/** What is seen of the sheet. Call it around the graph. */
export function useSheetView() {
  const canvas = useCanvas()
  const graph = useVueFlow()
  const { isSeen } = useSheetMoves()

  // In a text field too, which keeps the wheel to itself. The browser would zoom the whole window.
  useEventListener(
    window,
    'wheel',
    (event) => {
      if (!event.ctrlKey) return
      event.preventDefault()
      event.stopPropagation()
      if (event.target instanceof Node && graph.vueFlowRef.value?.contains(event.target)) zoomAtPointer(event)
    },
    { capture: true, passive: false },
  )

  function zoomAtPointer({ deltaY, deltaMode, clientX, clientY }: WheelEvent): void {
    const turned = deltaMode === WheelEvent.DOM_DELTA_PIXEL ? deltaY : Math.sign(deltaY) * MAX_WHEEL_STEP
    const step = Math.min(MAX_WHEEL_STEP, Math.max(-MAX_WHEEL_STEP, turned))
    const { x, y, zoom } = graph.viewport.value
    const smallest = Math.min(MIN_ZOOM, zoom)
    const wanted = Math.min(MAX_ZOOM, Math.max(smallest, zoom * 2 ** (-step * WHEEL_SPEED)))
    const box = graph.vueFlowRef.value!.getBoundingClientRect()
    const pointer = { x: clientX - box.x, y: clientY - box.y }
    void graph.setViewport({
      zoom: wanted,
      x: pointer.x - ((pointer.x - x) * wanted) / zoom,
      y: pointer.y - ((pointer.y - y) * wanted) / zoom,
    })
  }

  /** The browser scrolls to what gets the focus. Left alone, the graph would no longer know where its nodes are. */
  function panInsteadOfScroll({ target }: Event): void {
    if (!(target instanceof Element) || !target.matches('.vue-flow, .vue-flow__container')) return
    const { scrollLeft, scrollTop } = target
    if (scrollLeft === 0 && scrollTop === 0) return
    target.scrollTo({ left: 0, top: 0, behavior: 'instant' })
    graph.panBy({ x: -scrollLeft, y: -scrollTop })
  }

  /** How large cards and pictures are is known only once they are there: until somebody does something, all stay in sight. */
  let isOpening = canvas.nodes.length <= MAX_FITTED_NODES
  useTimeoutFn(() => (isOpening = false), OPENING_MS)
  useEventListener(window, ['pointerdown', 'keydown', 'wheel'], () => (isOpening = false), {
    capture: true,
    passive: true,
  })
  graph.onNodesChange((changes) => {
    if (!isOpening || changes.every(({ type }) => type !== 'dimensions')) return
    if (!canvas.nodes.every(isSeen)) void graph.setViewport(firstView(graph.dimensions.value))
  })

  function firstView(room: Size): ViewportTransform {
    const isBegunHere = canvas.nodes
      .map(drawnBox)
      .some(
        (box) => box.x < room.width && box.y < room.height && box.x + box.width > 0 && box.y + box.height > 0,
      )
    return canvas.nodes.length > MAX_FITTED_NODES && isBegunHere ? { x: 0, y: 0, zoom: 1 } : wholeView(room)
  }

  function wholeView({ width, height }: Size): ViewportTransform {
    const boxes = canvas.nodes.map(drawnBox)
    const left = Math.min(...boxes.map((box) => box.x))
    const top = Math.min(...boxes.map((box) => box.y))
    const right = Math.max(...boxes.map((box) => box.x + box.width))
    const bottom = Math.max(...boxes.map((box) => box.y + box.height))
    const bounds = { x: left, y: top, width: right - left, height: bottom - top }
    const minZoom = boxes.length > MAX_FITTED_NODES ? MIN_ZOOM : MIN_FITTED_ZOOM
    return getTransformForBounds(bounds, width, height, minZoom, 1)
  }

  function showWhole(): void {
    if (canvas.nodes.length > 0)
      void graph.setViewport(wholeView(graph.dimensions.value), { duration: FIT_MS })
  }

  return { firstView, showWhole, panInsteadOfScroll }
}
