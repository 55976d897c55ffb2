import { computed, onMounted, ref, shallowRef } from 'vue'
import { defaultHandPose } from '#shared/poser/hand-pose.ts'
import { presetPose } from '#shared/poser/person-pose.ts'
import type { PoseCapture, PoseMode } from '#shared/poser/pose-prompt.ts'
import type { ReposerData } from '#shared/poser/reposer-data.ts'
import { createEditHistory } from '#interface/base/edit-history.ts'
import { type SeenData, withCamera } from './pose-camera.ts'
import type { PoseOnly } from './scene/pose-figure.ts'

const POSE_HISTORY_LIMIT = 50
/** A slider that rests so long has made a step. */
const POSE_HISTORY_SETTLE_MS = 400

type Pose = ReposerData['person'] | ReposerData['hand']

/** The data of a figure while it is posed. `tell` hears everything that must be stored. */
export function usePosedFigure(mode: PoseMode, initial: ReposerData, tell: (data: ReposerData) => void) {
  const isNew = initial[mode] === null
  const data = shallowRef<SeenData>(
    withCamera({
      ...initial,
      mode,
      ...(isNew && (mode === 'person' ? { person: presetPose('stand') } : { hand: defaultHandPose() })),
    }),
  )
  const isHintShown = ref(isNew)
  // The pose that is shown counts too.
  const history = createEditHistory<Pose>({
    maxSteps: POSE_HISTORY_LIMIT - 1,
    pauseMs: POSE_HISTORY_SETTLE_MS,
  })
  onMounted(() => {
    if (isNew || initial.mode !== mode) tell(data.value)
  })

  function change(changes: Partial<SeenData>): void {
    data.value = { ...data.value, ...changes }
    tell(data.value)
  }

  /** `slider` names the control that is moved step by step. */
  function changePose(changes: PoseOnly, slider?: string): void {
    history.record(data.value[mode], slider)
    isHintShown.value = false
    change(changes)
  }

  /** Until it ends, a pull is only shown. */
  function startPull() {
    const before = data.value
    isHintShown.value = false
    return {
      show: (changes: PoseOnly) => void (data.value = { ...data.value, ...changes }),
      finish() {
        if (JSON.stringify(before[mode]) !== JSON.stringify(data.value[mode])) history.record(before[mode])
        tell(data.value)
      },
      cancel: () => void (data.value = before),
    }
  }

  function restore(pose: Pose | undefined): void {
    if (pose !== undefined) change({ [mode]: pose })
  }

  return {
    /** What a run gets: the figure as it is seen now. */
    async capture(nodeId: string): Promise<PoseCapture> {
      const { capturePose } = await import('./scene/capture-pose.ts')
      return capturePose(nodeId, data.value)
    },
    data,
    isHintShown,
    change,
    changePose,
    startPull,
    canUndo: computed(history.canUndo),
    canRedo: computed(history.canRedo),
    undo: () => restore(history.undo(data.value[mode])),
    redo: () => restore(history.redo(data.value[mode])),
  }
}

export type PosedFigure = ReturnType<typeof usePosedFigure>
