import { type Camera, type Object3D, Quaternion, Vector3 } from 'three'
import type { Digit, DigitPose } from '#shared/poser/hand-pose.ts'
import { clampFinite, type Xyz, xyz } from '#shared/poser/pose-values.ts'
import type { DigitNodes } from './hand-body.ts'

const DIGIT_SEARCH_STEPS = 28
const DIGIT_SEARCH_HALVINGS = 7
const WRIST_TURN_PER_PX = 0.009

/**
 * How far a digit curls and spreads to bring its tip nearest to a point of the world. The more it is folded, the more it
 * keeps the spread it had when it was grabbed: a tip behind its knuckle would turn every direction round.
 */
export function solveDigit(
  { axial, digit }: DigitNodes,
  grabbed: DigitPose,
  side: 1 | -1,
  target: Vector3,
): DigitPose {
  const { x, y, z } = axial.worldToLocal(target.clone())
  const [firstBone = 1] = digit.bones
  const folded = Math.min(0, y - firstBone / 2)
  const freedom = clampFinite((y - firstBone / 2) / firstBone, 0, 1)
  const angle = Math.atan2(-x, y - folded) * side
  const spread = clampFinite((angle - digit.restSpread) / digit.spreadRange, -1, 1)
  return {
    curl: nearestCurl(digit, Math.hypot(x, y - folded) + folded, z),
    spread: grabbed.spread + (spread - grabbed.spread) * freedom,
  }
}

/** `along` the digit and `up` from the palm. Of two curls that are as near, the straighter one counts. */
function nearestCurl(digit: Digit, along: number, up: number): number {
  const range = 1 - digit.curlMin
  const distance = (curl: number) => {
    const tip = digitTipAt(digit, curl)
    return (tip.along - along) ** 2 + (tip.up - up) ** 2
  }
  const nearest = (curls: number[]) =>
    curls.reduce((best, curl) => (distance(curl) < distance(best) ? curl : best))

  let step = range / DIGIT_SEARCH_STEPS
  let best = nearest(Array.from({ length: DIGIT_SEARCH_STEPS + 1 }, (_step, at) => digit.curlMin + step * at))
  for (let halving = 0; halving < DIGIT_SEARCH_HALVINGS; halving += 1) {
    step /= 2
    const nearby = [best - step, best + step].filter((curl) => curl >= digit.curlMin && curl <= 1)
    best = nearest([best, ...nearby])
  }
  return best
}

/** Where the tip is, in the plane in which the digit bends. */
export function digitTipAt({ bones, curl: weights }: Digit, curl: number): { along: number; up: number } {
  let bend = 0
  const tip = { along: 0, up: 0 }
  for (const [at, length] of bones.entries()) {
    bend += curl * (weights[at] ?? 0)
    tip.along += length * Math.cos(bend)
    tip.up += length * Math.sin(bend)
  }
  return tip
}

/** Turns a hand as the pointer moves over it, whichever way it is. Answers the angles to keep, as for a left hand. */
export function turnWrist(hand: Object3D, camera: Camera, dx: number, dy: number, side: 1 | -1): Xyz {
  const view = camera.getWorldQuaternion(new Quaternion())
  const about = (axis: Vector3, pixels: number) =>
    new Quaternion().setFromAxisAngle(axis.applyQuaternion(view), pixels * WRIST_TURN_PER_PX)
  const turn = about(new Vector3(0, 1, 0), dx).multiply(about(new Vector3(1, 0, 0), dy))
  hand.quaternion.premultiply(turn)
  const { x, y, z } = hand.rotation
  return xyz(x, y * side, z * side)
}
