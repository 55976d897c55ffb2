/*
 * Turns presses on the stage into three kinds of drag: drawing a region, moving or resizing one,
 * and moving the photo's frame. A drag works out a preview and writes to `regions` or `frame` only
 * when it finishes, so the caller shows `draft`, `shownRegions` and `movedFrame` meanwhile.
 * Positions are shares of the stage from 0 to 1, whatever its zoom. One drag runs at a time, and
 * it is cancelled when the canvas is blocked or the regions or frame are replaced.
 */
import { useToast } from '@nuxt/ui/composables'
import { computed, type Ref, ref, watch } from 'vue'
import { type DragPoint, useDrag } from '#interface/base/use-drag.ts'
import {
  type LassoPoint,
  PHOTO_EDIT_MAX_REGIONS,
  PHOTO_EDIT_MIN_REGION,
  type PhotoEditFrame,
  type PhotoEditRegion,
  photoEditBounds,
} from '#shared/photo-edit/photo-edit.ts'
import { translate } from '../messages.ts'
import { moveFrame } from './canvas-frame.ts'
import { clamp, type Handle, moveResizeRegion, nextFreeGroup, simplifyLasso } from './region-geometry.ts'
import type { PhotoEditTool } from './photo-edit-recipes.ts'
import type { StageRect } from './stage-geometry.ts'

/** A hand that presses shakes this much. */
const MOVED_PX = 4
/**
 * Measured on the stage as it is shown, on top of the share in PHOTO_EDIT_MIN_REGION. On a stage
 * 400 px wide it means at least 0.02 of the width.
 */
const MIN_REGION_PX = 8
/** What a lasso may stray from the hand's line. */
const LASSO_TOLERANCE_PX = 1.5

interface GestureTargets {
  stageElement: Ref<HTMLElement | null>
  stage: Ref<StageRect>
  regions: Ref<PhotoEditRegion[]>
  frame: Ref<PhotoEditFrame | null>
  selected: Ref<number | null>
  tool: Ref<PhotoEditTool>
  blocked: Ref<boolean>
}

/** Drawing regions, and moving what lies on the canvas. Until a drag ends, the marks stay as they were. */
export function useRegionGestures(targets: GestureTargets) {
  const { stageElement, stage, regions, frame, selected, tool, blocked } = targets
  const toast = useToast()
  const drawing = useDrag<PhotoEditRegion>()
  const regionMove = useDrag<PhotoEditRegion[]>()
  const photoMove = useDrag<PhotoEditFrame>()
  const drags = [drawing, regionMove, photoMove]
  const isActive = computed(() => drags.some((drag) => drag.isActive.value))
  const freshIndex = ref<number | null>(null)
  watch(selected, (index) => {
    if (index !== freshIndex.value) freshIndex.value = null
  })

  watch(blocked, (isBlocked) => {
    if (isBlocked) drop()
  })
  // What is held may be gone: the user can delete it meanwhile.
  watch([regions, frame], drop)

  function drop(): void {
    for (const drag of drags) drag.cancel()
  }

  function positionOf({ x, y }: DragPoint): LassoPoint {
    const box = stageElement.value?.getBoundingClientRect()
    // A stage without a size would mean dividing by zero, so the corner is answered.
    if (!box?.width || !box.height) return [0, 0]
    // With the box at 100 and 400 px wide, x = 300 gives 0.5, and x = 600 gives 1.25, which
    // becomes 1: a drag beyond the edge stays on it.
    return [clamp((x - box.left) / box.width, 0, 1), clamp((y - box.top) / box.height, 0, 1)]
  }

  /** The way since the press. The canvas can be zoomed and moved meanwhile. */
  function wayFrom({ clientX, clientY }: PointerEvent): (to: DragPoint) => LassoPoint {
    const [fromX, fromY] = positionOf({ x: clientX, y: clientY })
    return (to) => {
      const [x, y] = positionOf(to)
      return [x - fromX, y - fromY]
    }
  }

  function mayStart(event: PointerEvent): boolean {
    return !blocked.value && event.button === 0 && !isActive.value
  }

  function startDrawing(event: PointerEvent): void {
    if (!mayStart(event) || tool.value === 'crop') return
    if (regions.value.length >= PHOTO_EDIT_MAX_REGIONS) {
      toast.add({
        id: 'photo-edit-limit',
        title: translate('photoEdit.maxRegions'),
        icon: 'i-ph-info',
        color: 'neutral',
      })
      return
    }
    selected.value = null
    const from = positionOf({ x: event.clientX, y: event.clientY })
    const isLasso = tool.value === 'lasso'
    drawing.start(event, {
      holder: stageElement.value,
      clickPx: MOVED_PX,
      // A lasso grows out of what was drawn so far, beginning with the pressed point. A rectangle
      // is made anew each time from its first corner and the present one.
      change: ({ to }, drawn) =>
        isLasso
          ? extendLasso(drawn ?? outline([from]), positionOf(to))
          : outline([from, positionOf(to)], false),
      finish: addRegion,
    })
  }

  function startRegion(event: PointerEvent, index: number, handle: Handle | null): void {
    const held = regions.value[index]
    if (!mayStart(event) || !held) return
    // Pressing the region that is already selected doesn't trigger the watcher above, so it is
    // cleared here.
    freshIndex.value = null
    selected.value = index
    const wayTo = wayFrom(event)
    regionMove.start(event, {
      holder: stageElement.value,
      // `held` is the region as it was at the press and the way counts from there, so changes
      // don't add up. `with` copies the list, which leaves the real one alone until the end.
      change: ({ to }) => regions.value.with(index, moveResizeRegion(held, ...wayTo(to), handle)),
      finish: (moved) => (regions.value = moved),
    })
  }

  function startPhotoMove(event: PointerEvent): void {
    const held = frame.value
    if (!mayStart(event) || !held) return
    selected.value = null
    const wayTo = wayFrom(event)
    photoMove.start(event, {
      holder: stageElement.value,
      change: ({ to }) => moveFrame(held, ...wayTo(to)),
      finish: (moved) => (frame.value = moved),
    })
  }

  function extendLasso(drawn: PhotoEditRegion, at: LassoPoint): PhotoEditRegion {
    const points = drawn.points ?? []
    const last = points.at(-1)
    const { width, height } = stage.value
    // Compared in pixels of the stage, on each axis: with a width of 500, a step of 0.006 is 3 px
    // and too small. Both axes must be near for the point to be skipped.
    const isNear =
      last && Math.abs(at[0] - last[0]) * width <= MOVED_PX && Math.abs(at[1] - last[1]) * height <= MOVED_PX
    return isNear ? drawn : outline([...points, at])
  }

  function addRegion(drawn: PhotoEditRegion): void {
    const { width, height } = stage.value
    // The tolerance becomes a share of the longer side: 1.5 px on 1000 px is 0.0015.
    const finished = drawn.points
      ? simplifyLasso(drawn.points, LASSO_TOLERANCE_PX / Math.max(width, height))
      : drawn
    if (!finished) return
    const { w, h } = finished
    const isLargeEnough =
      Math.min(w, h) >= PHOTO_EDIT_MIN_REGION && w * width >= MIN_REGION_PX && h * height >= MIN_REGION_PX
    if (!isLargeEnough) return
    const group = nextFreeGroup(regions.value) ?? 0
    // The owner of the list takes the change over a moment later.
    freshIndex.value = regions.value.length
    // The length before appending is the new region's index: after two regions it is 2.
    selected.value = freshIndex.value
    regions.value = [...regions.value, { ...finished, instruction: '', group }]
  }

  return {
    /** The outline that is just being drawn. */
    draft: drawing.shown,
    /** As they are while one of them is moved. */
    shownRegions: computed(() => regionMove.shown.value ?? regions.value),
    /** The photo's place on its canvas while it is moved. */
    movedFrame: photoMove.shown,
    isActive,
    /** The selected region was drawn just now, and waits for its words. */
    isFresh: computed(() => freshIndex.value !== null),
    startDrawing,
    startRegion,
    startPhotoMove,
    drop,
  }
}

/**
 * A rectangle carries no `points`, and that is how `addRegion` tells it from a lasso. `addRegion`
 * also sets the final group.
 */
function outline(points: LassoPoint[], isLasso = true): PhotoEditRegion {
  return { ...photoEditBounds(points), ...(isLasso && { points }), instruction: '', group: 0 }
}
