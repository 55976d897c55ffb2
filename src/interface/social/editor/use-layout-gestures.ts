import { computed, type Ref, shallowRef } from 'vue'
import { socialCanvasOf } from '#shared/social/social-canvas.ts'
import { gridGeometry, sanitizeLayoutGrid } from '#shared/social/social-grid.ts'
import type { SocialFrame, SocialLayer, SocialPoint, SocialTemplate } from '#shared/social/social-template.ts'
import {
  arrowKeyDelta,
  draggedLayer,
  drawnPictureSize,
  type Handle,
  type HeldLayer,
  moveLayer,
  type Size,
  zoomPicture,
} from './layer-gestures.ts'
import { commitLayer, replaceLayer } from './template-edits.ts'
import type { DrawnLayer } from './use-drawn-layers.ts'

/** A hand that presses shakes this much. */
const STILL_PX = 3
/** A wheel that rests this long has finished. */
const WHEEL_PAUSE_MS = 160
const WHEEL_LINE_PX = 16

interface Drag {
  pointerId: number
  grasped: Element
  held: HeldLayer
  from: SocialPoint
  center: SocialPoint
}

interface GestureTargets {
  editor: Ref<HTMLElement | null>
  template: Ref<SocialTemplate>
  drawn: Ref<ReadonlyMap<string, DrawnLayer>>
}

/** While a gesture lasts, only `shown` follows it. At its end the layout changes, once. */
export function useLayoutGestures({ editor, template, drawn }: GestureTargets) {
  const drag = shallowRef<Drag | null>(null)
  const preview = shallowRef<SocialLayer | null>(null)
  let zoomed: { before: SocialLayer; timer: ReturnType<typeof setTimeout> } | null = null

  const ratio = computed(() => socialCanvasOf(template.value).ratio)
  const grid = computed(() => sanitizeLayoutGrid(template.value.layoutGrid))
  const shown = computed(() => (preview.value ? replaceLayer(template.value, preview.value) : template.value))

  /** With the height that the layer shows. */
  function frameOf({ id, frame }: SocialLayer): Required<SocialFrame> {
    const h = frame.h ?? drawn.value.get(id)?.height ?? gridGeometry(grid.value, ratio.value).y
    return { ...frame, h }
  }

  /** As large as the picture is drawn at the moment. */
  function pictureSize(layer: SocialLayer, canvas: Size): Size | undefined {
    const natural = drawn.value.get(layer.id)?.picture
    if (layer.type !== 'image' || !natural) return undefined
    const { w, h } = frameOf(layer)
    const frame = { width: w * canvas.width, height: h * canvas.height }
    return drawnPictureSize(layer, frame, natural) ?? undefined
  }

  /** `pansPicture` moves the picture inside its frame instead. */
  function start(event: PointerEvent, layer: SocialLayer, handle: Handle | null, pansPicture: boolean): void {
    const canvas = editor.value?.getBoundingClientRect()
    if (!canvas?.width || !canvas.height) return
    const { width, height } = canvas
    const picture = pansPicture ? pictureSize(layer, canvas) : undefined
    if (pansPicture && !picture) return
    const frame = frameOf(layer)
    const grasped = event.currentTarget as Element
    grasped.setPointerCapture(event.pointerId)
    const stage = { width, height, ratio: ratio.value, grid: grid.value }
    drag.value = {
      pointerId: event.pointerId,
      grasped,
      held: { layer, frame, handle, stage, picture, textSize: drawn.value.get(layer.id)?.textSize },
      from: { x: event.clientX, y: event.clientY },
      center: {
        x: canvas.left + (frame.x + frame.w / 2) * width,
        y: canvas.top + (frame.y + frame.h / 2) * height,
      },
    }
  }

  function move(event: PointerEvent): void {
    const { pointerId, held, from, center } = drag.value ?? {}
    if (pointerId !== event.pointerId || !held || !from || !center) return
    const to = { x: event.clientX, y: event.clientY }
    if (!preview.value && Math.hypot(to.x - from.x, to.y - from.y) < STILL_PX) return
    const layer = draggedLayer(held, { from, to, center, inSteps: event.shiftKey })
    // Between two cells nothing changes, and nothing is drawn.
    if (JSON.stringify(layer) !== JSON.stringify(preview.value ?? held.layer)) preview.value = layer
  }

  /** Answers whether the layer has moved. */
  function end(event: PointerEvent): boolean {
    if (drag.value?.pointerId !== event.pointerId) return false
    const { layer } = drag.value.held
    const changed = preview.value
    drop()
    if (changed) template.value = commitLayer(template.value, layer, changed)
    return changed !== null
  }

  /** The pointer was taken away. */
  function cancel(event: PointerEvent): void {
    if (drag.value?.pointerId === event.pointerId) drop()
  }

  /** Ends a drag as if it had never begun. */
  function drop(): void {
    const { grasped, pointerId } = drag.value ?? {}
    drag.value = null
    if (!zoomed) preview.value = null
    if (pointerId !== undefined && grasped?.hasPointerCapture(pointerId)) {
      grasped.releasePointerCapture(pointerId)
    }
  }

  function zoom(event: WheelEvent, layer: SocialLayer): void {
    const current = preview.value?.id === layer.id ? preview.value : layer
    if (current.type !== 'image') return
    const unit = [1, WHEEL_LINE_PX, editor.value?.clientHeight ?? 1][event.deltaMode] ?? 1
    const closer = zoomPicture(current, event.deltaY * unit)
    if (closer !== current) preview.value = closer
    clearTimeout(zoomed?.timer)
    zoomed = { before: zoomed?.before ?? layer, timer: setTimeout(commitZoom, WHEEL_PAUSE_MS) }
  }

  function commitZoom(): void {
    if (!zoomed) return
    const { before, timer } = zoomed
    clearTimeout(timer)
    zoomed = null
    const changed = preview.value
    preview.value = null
    if (changed) template.value = commitLayer(template.value, before, changed)
  }

  /** Answers whether the key was that of an arrow. */
  function nudge(key: string, layer: SocialLayer): boolean {
    const on = { grid: grid.value, ratio: ratio.value }
    const delta = arrowKeyDelta(key, on)
    if (!delta) return false
    template.value = commitLayer(template.value, layer, moveLayer(layer, frameOf(layer), delta, on))
    return true
  }

  /** Forgets everything that isn't finished. */
  function forget(): void {
    clearTimeout(zoomed?.timer)
    zoomed = null
    drop()
  }

  return {
    shown,
    preview,
    ratio,
    grid,
    drag,
    frameOf,
    pictureSize,
    start,
    move,
    end,
    cancel,
    drop,
    zoom,
    commitZoom,
    nudge,
    forget,
  }
}
