import { presetPose } from '#shared/poser/person-pose.ts'
import { defaultReposerData } from '#shared/poser/reposer-data.ts'
import { withCamera } from '#interface/poser/pose-camera.ts'
import { createPosingStage } from '#interface/poser/scene/posing-stage.ts'

/** Where a standing figure has its left hand, as a share of the stage. */
const LEFT_HAND = { x: 0.605, y: 0.56 }

/** Milliseconds of one step of pulling a hand, and of drawing and copying the same scene as it is. */
export function timePulling(side: number, rounds: number): Record<'step' | 'still', number[]> {
  const canvas = document.createElement('canvas')
  canvas.style.cssText = `display: block; width: ${side}px; height: ${side}px`
  document.body.replaceChildren(canvas)
  const data = withCamera({ ...defaultReposerData(), person: presetPose('stand') })
  const stage = createPosingStage(canvas, data, {
    look: () => {},
    draw: (failure) => {
      if (failure) throw failure
    },
  })
  const at = (share: { x: number; y: number }) => {
    const { left, top } = canvas.getBoundingClientRect()
    return { x: left + share.x * side, y: top + share.y * side }
  }

  /** Until its pixels are there: the browser draws later than it is told to. */
  const time = (change: () => void): number => {
    const startedAt = performance.now()
    change()
    stage.resize(side, side)
    canvas.getContext('2d')?.getImageData(0, 0, 1, 1)
    return performance.now() - startedAt
  }

  time(() => {})
  const held = stage.grab(at(LEFT_HAND), { shiftKey: false, mirror: false })
  if (!held) throw new Error('There is no hand.')
  const times = { step: [] as number[], still: [] as number[] }
  for (let round = 0; round < rounds; round += 1) {
    const to = at({ x: LEFT_HAND.x + 0.005 * round, y: LEFT_HAND.y - 0.01 * round })
    times.step.push(time(() => stage.apply({ ...data, ...held.move(to, false) })))
    times.still.push(time(() => {}))
  }
  stage.dispose()
  return times
}
