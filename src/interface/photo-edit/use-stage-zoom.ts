/*
 * Keeps one view, made of zoom and pan, and derives the stage's rectangle from it, the area and
 * the fitted size. The plain wheel moves the view, the wheel with Ctrl or Meta zooms about the
 * pointer, and the buttons zoom about the middle. Moving by hand begins when the caller passes a
 * press to `startPan`; listeners on the window then follow that pointer until it is released or
 * cancelled.
 */
import { useEventListener } from '@vueuse/core'
import { computed, ref, type Ref, shallowRef, watch } from 'vue'
import {
  clampPan,
  MAX_ZOOM,
  type Point,
  type Size,
  stageRect,
  type StageView,
  zoomAbout,
} from './stage-geometry.ts'
import { useScreenKeys } from '#interface/base/use-screen-keys.ts'

const ZOOM_STEP = 1.5
const WHEEL_SPEED = 0.01
const WHOLE: StageView = { zoom: 1, pan: { x: 0, y: 0 } }

/** Zooming and moving the canvas: by buttons, by the wheel, and by hand while the space bar is held. */
export function useStageZoom(container: Ref<HTMLElement | null>, area: Ref<Size>, fitted: Ref<Size>) {
  const view = shallowRef(WHOLE)
  const stage = computed(() => stageRect(area.value, fitted.value, view.value))
  const spaceHeld = ref(false)

  // A pan that was within bounds may be outside them at the new size, so it is clamped again.
  watch([area, fitted], () => moveTo(view.value.pan))

  function moveTo(pan: Point): void {
    view.value = { zoom: view.value.zoom, pan: clampPan(area.value, stage.value, pan) }
  }

  function zoomTo(zoom: number, anchor?: Point): void {
    const middle = { x: area.value.width / 2, y: area.value.height / 2 }
    view.value = zoomAbout(area.value, fitted.value, view.value, zoom, anchor ?? middle)
  }

  useEventListener(
    container,
    'wheel',
    (event: WheelEvent) => {
      // Keeps the page from scrolling or zooming. It has an effect only because the listener is
      // registered with `passive: false`.
      event.preventDefault()
      const { pan, zoom } = view.value
      const box = container.value?.getBoundingClientRect()
      if (!box) return
      if (event.ctrlKey || event.metaKey) {
        const pointer = { x: event.clientX - box.left, y: event.clientY - box.top }
        // Exponential, so that equal turns back and forth cancel out: a delta of -100 multiplies
        // the zoom by about 2.72, and +100 divides it by as much.
        zoomTo(zoom * Math.exp(-event.deltaY * WHEEL_SPEED), pointer)
      } else moveTo({ x: pan.x - event.deltaX, y: pan.y - event.deltaY })
    },
    { passive: false },
  )

  useScreenKeys(
    (event) => {
      if (event.key !== ' ') return
      // Neither scrolls the page nor presses the button that was clicked last.
      event.preventDefault()
      spaceHeld.value = true
    },
    {
      release: (event) => {
        // An event without a `key` lets go too, or the bar could seem held for good.
        if (!('key' in event) || event.key === ' ') spaceHeld.value = false
      },
    },
  )

  let drag: { pointerId: number; from: Point; pan: Point } | null = null
  /** Answers whether the press moves the canvas: then it does nothing else. */
  function startPan(event: PointerEvent): boolean {
    const isPan = event.button === 1 || (spaceHeld.value && event.button === 0)
    if (!isPan) return false
    event.preventDefault()
    drag = { pointerId: event.pointerId, from: { x: event.clientX, y: event.clientY }, pan: view.value.pan }
    return true
  }
  useEventListener(window, 'pointermove', (event) => {
    if (drag?.pointerId !== event.pointerId) return
    const { from, pan } = drag
    // Counted from the press, not from the last move: a pan of 10, pressed at 200 and now at 230,
    // gives 40.
    moveTo({ x: pan.x + event.clientX - from.x, y: pan.y + event.clientY - from.y })
  })
  useEventListener(window, ['pointerup', 'pointercancel'], (event) => {
    if (drag?.pointerId === event.pointerId) drag = null
  })

  return {
    zoom: computed(() => view.value.zoom),
    stage,
    spaceHeld,
    startPan,
    reset: () => void (view.value = WHOLE),
    zoomIn: () => zoomTo(Math.min(view.value.zoom * ZOOM_STEP, MAX_ZOOM)),
    zoomOut: () => zoomTo(view.value.zoom / ZOOM_STEP),
  }
}
