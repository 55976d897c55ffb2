import { useToast } from '@nuxt/ui/composables'
import { computed, type Ref, ref, shallowRef, watch } from 'vue'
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
const MIN_REGION_PX = 8
/** What a lasso may stray from the hand's line. */
const LASSO_TOLERANCE_PX = 1.5

type Gesture = { pointerId: number; from: LassoPoint; moved: boolean } & (
  | { kind: 'draw'; isLasso: boolean }
  | { kind: 'region'; index: number; held: PhotoEditRegion; handle: Handle | null }
  | { kind: 'photo'; held: PhotoEditFrame }
)

interface GestureTargets {
  stageElement: Ref<HTMLElement | null>
  stage: Ref<StageRect>
  regions: Ref<PhotoEditRegion[]>
  frame: Ref<PhotoEditFrame | null>
  selected: Ref<number | null>
  tool: Ref<PhotoEditTool>
  blocked: Ref<boolean>
}

/** Drawing regions, and moving what lies on the canvas. What is cancelled leaves no trace. */
export function useRegionGestures(targets: GestureTargets) {
  const { stageElement, stage, regions, frame, selected, tool, blocked } = targets
  const toast = useToast()
  const gesture = shallowRef<Gesture | null>(null)
  /** The outline that is just being drawn. */
  const draft = shallowRef<PhotoEditRegion | null>(null)
  const freshIndex = ref<number | null>(null)
  watch(selected, (index) => {
    if (index !== freshIndex.value) freshIndex.value = null
  })

  watch(blocked, (isBlocked) => {
    if (isBlocked) drop()
  })

  function drop(): void {
    gesture.value = null
    draft.value = null
  }

  function positionOf(event: PointerEvent): LassoPoint {
    const box = stageElement.value?.getBoundingClientRect()
    if (!box?.width || !box.height) return [0, 0]
    return [
      clamp((event.clientX - box.left) / box.width, 0, 1),
      clamp((event.clientY - box.top) / box.height, 0, 1),
    ]
  }

  function mayStart(event: PointerEvent): boolean {
    return !blocked.value && event.button === 0 && gesture.value === null
  }

  function begin(event: PointerEvent, started: Gesture): void {
    gesture.value = started
    stageElement.value?.setPointerCapture(event.pointerId)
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
    const from = positionOf(event)
    const isLasso = tool.value === 'lasso'
    if (isLasso) draft.value = outline([from])
    begin(event, { kind: 'draw', isLasso, pointerId: event.pointerId, from, moved: false })
  }

  function startRegion(event: PointerEvent, index: number, handle: Handle | null): void {
    const held = regions.value[index]
    if (!mayStart(event) || !held) return
    freshIndex.value = null
    selected.value = index
    begin(event, {
      kind: 'region',
      index,
      held,
      handle,
      pointerId: event.pointerId,
      from: positionOf(event),
      moved: false,
    })
  }

  function startPhotoMove(event: PointerEvent): void {
    if (!mayStart(event) || !frame.value) return
    selected.value = null
    begin(event, {
      kind: 'photo',
      held: frame.value,
      pointerId: event.pointerId,
      from: positionOf(event),
      moved: false,
    })
  }

  function move(event: PointerEvent): void {
    const current = gesture.value
    if (!current || current.pointerId !== event.pointerId || blocked.value) return
    const at = positionOf(event)
    const [dx, dy] = [at[0] - current.from[0], at[1] - current.from[1]]
    const { width, height } = stage.value
    current.moved ||= Math.abs(dx * width) > MOVED_PX || Math.abs(dy * height) > MOVED_PX
    switch (current.kind) {
      case 'draw':
        draft.value = current.isLasso ? extendedLasso(at) : outline([current.from, at], false)
        break
      case 'region':
        regions.value = regions.value.with(
          current.index,
          moveResizeRegion(current.held, dx, dy, current.handle),
        )
        break
      case 'photo':
        frame.value = moveFrame(current.held, dx, dy)
        break
    }
  }

  function extendedLasso(at: LassoPoint): PhotoEditRegion | null {
    const points = draft.value?.points ?? []
    const last = points.at(-1)
    const { width, height } = stage.value
    const isNear =
      last && Math.abs(at[0] - last[0]) * width <= MOVED_PX && Math.abs(at[1] - last[1]) * height <= MOVED_PX
    return isNear ? draft.value : outline([...points, at])
  }

  function end(event: PointerEvent): void {
    const ended = gesture.value
    if (!ended || ended.pointerId !== event.pointerId) return
    const drawn = draft.value
    drop()
    if (ended.kind === 'region') selected.value = ended.index
    if (ended.kind === 'draw' && ended.moved && drawn) addRegion(drawn)
  }

  function addRegion(drawn: PhotoEditRegion): void {
    const { width, height } = stage.value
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
    selected.value = freshIndex.value
    regions.value = [...regions.value, { ...finished, instruction: '', group }]
  }

  function cancel(event: PointerEvent): void {
    const canceled = gesture.value
    if (!canceled || canceled.pointerId !== event.pointerId) return
    drop()
    if (canceled.kind === 'region') regions.value = regions.value.with(canceled.index, canceled.held)
    if (canceled.kind === 'photo') frame.value = canceled.held
  }

  return {
    draft,
    isActive: computed(() => gesture.value !== null),
    /** The selected region was drawn just now, and waits for its words. */
    isFresh: computed(() => freshIndex.value !== null),
    startDrawing,
    startRegion,
    startPhotoMove,
    move,
    end,
    cancel,
    drop,
  }
}

function outline(points: LassoPoint[], isLasso = true): PhotoEditRegion {
  return { ...photoEditBounds(points), ...(isLasso && { points }), instruction: '', group: 0 }
}
