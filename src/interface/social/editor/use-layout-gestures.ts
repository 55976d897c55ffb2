import { computed, type Ref, shallowRef } from 'vue'
import { useDrag } from '#interface/base/use-drag.ts'
import { socialCanvasOf } from '#shared/social/social-canvas.ts'
import { gridGeometry, sanitizeLayoutGrid } from '#shared/social/social-grid.ts'
import type { SocialFrame, SocialLayer, SocialTemplate } from '#shared/social/social-template.ts'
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

interface Grasp {
  /** Null moves the layer as a whole. */
  handle: Handle | null
  /** Moves the picture inside its frame instead. */
  pansPicture: boolean
  /** The layer was only pressed. */
  click: () => void
}

interface GestureTargets {
  editor: Ref<HTMLElement | null>
  template: Ref<SocialTemplate>
  drawn: Ref<ReadonlyMap<string, DrawnLayer>>
}

/** While a gesture lasts, only `shown` follows it. At its end the layout changes, once. */
export function useLayoutGestures({ editor, template, drawn }: GestureTargets) {
  const drag = useDrag<SocialLayer>()
  const heldHandle = shallowRef<Handle | null>(null)
  const zoomed = shallowRef<{ before: SocialLayer; after: SocialLayer } | null>(null)
  let zoomTimer: ReturnType<typeof setTimeout> | undefined

  const ratio = computed(() => socialCanvasOf(template.value).ratio)
  const grid = computed(() => sanitizeLayoutGrid(template.value.layoutGrid))
  const preview = computed(() => drag.shown.value ?? zoomed.value?.after ?? null)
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

  function start(event: PointerEvent, layer: SocialLayer, { handle, pansPicture, click }: Grasp): void {
    const canvas = editor.value?.getBoundingClientRect()
    if (!canvas?.width || !canvas.height) return
    const { width, height } = canvas
    const picture = pansPicture ? pictureSize(layer, canvas) : undefined
    if (pansPicture && !picture) return
    const frame = frameOf(layer)
    const stage = { width, height, ratio: ratio.value, grid: grid.value }
    const held: HeldLayer = {
      layer,
      frame,
      handle,
      stage,
      picture,
      textSize: drawn.value.get(layer.id)?.textSize,
    }
    const center = {
      x: canvas.left + (frame.x + frame.w / 2) * width,
      y: canvas.top + (frame.y + frame.h / 2) * height,
    }
    heldHandle.value = handle
    drag.start(event, {
      clickPx: STILL_PX,
      change({ from, to, shiftKey }, before) {
        const changed = draggedLayer(held, { from, to, center, inSteps: shiftKey })
        // Between two cells nothing changes, and nothing is drawn.
        return before && JSON.stringify(changed) === JSON.stringify(before) ? before : changed
      },
      finish: (changed) => (template.value = commitLayer(template.value, layer, changed)),
      click,
    })
  }

  function zoom(event: WheelEvent, layer: SocialLayer): void {
    const { before, after } = zoomed.value ?? { before: layer, after: layer }
    if (after.type !== 'image') return
    const unit = [1, WHEEL_LINE_PX, editor.value?.clientHeight ?? 1][event.deltaMode] ?? 1
    zoomed.value = { before, after: zoomPicture(after, event.deltaY * unit) }
    clearTimeout(zoomTimer)
    zoomTimer = setTimeout(commitZoom, WHEEL_PAUSE_MS)
  }

  function commitZoom(): void {
    clearTimeout(zoomTimer)
    if (!zoomed.value) return
    const { before, after } = zoomed.value
    zoomed.value = null
    template.value = commitLayer(template.value, before, after)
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
    clearTimeout(zoomTimer)
    zoomed.value = null
    drag.cancel()
  }

  return {
    shown,
    preview,
    ratio,
    grid,
    isDragging: drag.isActive,
    /** The selected layer is on its way as a whole. */
    isMoving: computed(() => drag.shown.value !== null && heldHandle.value === null),
    frameOf,
    pictureSize,
    start,
    drop: drag.cancel,
    zoom,
    commitZoom,
    nudge,
    forget,
  }
}
