import { type Object3D, Quaternion, Vector3 } from 'three'
import { BODY_PROPORTIONS } from '#shared/poser/person-pose.ts'

/** Two bones between a root that turns every way and a middle joint that bends about its own x axis alone. */
export interface Chain {
  upper: Object3D
  middle: Object3D
  upperLength: number
  lowerLength: number
  /** The sense in which the middle joint can bend. */
  bendSign: 1 | -1
  /** 1 for a chain that stands up when it is straight, -1 for one that hangs down. */
  restSign: 1 | -1
  /** How far it can fold, as a share of its full length. */
  minReach: number
}

/** No limb is ever quite straight, or it wouldn't know which way to bend. */
const MAX_REACH = 0.999
const HEAD_TURN_LIMIT = 1.05
/** Above its place on the ground, by this much, a foot no longer lies flat. */
const FOOT_LEVELLING = 0.22

const UP = new Vector3(0, 1, 0)
const AHEAD = new Vector3(0, 0, 1)

/**
 * Brings the end of the chain to a point of the world, or as near as it gets. The middle joint then points toward the
 * pole, a direction among what the chain hangs on; the swivel turns it further, about the line to the target.
 */
export function solveTwoBone(chain: Chain, target: Vector3, pole?: Vector3, swivel = 0): void {
  const { upper, middle, upperLength, lowerLength, bendSign, restSign } = chain
  const length = upperLength + lowerLength
  const way = toTarget(chain, target)
  const reach = Math.min(MAX_REACH * length, Math.max(chain.minReach * length, way.length()))
  const cosine = (reach ** 2 - upperLength ** 2 - lowerLength ** 2) / (2 * upperLength * lowerLength)
  const bend = Math.acos(withinOne(cosine)) * bendSign

  const end = new Vector3(
    0,
    restSign * (upperLength + lowerLength * Math.cos(bend)),
    restSign * lowerLength * Math.sin(bend),
  )
  const line = way.normalize()
  const turn = new Quaternion().setFromUnitVectors(end.normalize(), line)
  if (pole) {
    const bone = new Vector3(0, restSign * upperLength, 0).applyQuaternion(turn)
    const toPole = angleAround(line, bone, pole)
    turn.premultiply(new Quaternion().setFromAxisAngle(line, toPole ?? 0))
  }
  if (swivel !== 0) turn.premultiply(new Quaternion().setFromAxisAngle(line, swivel))
  upper.quaternion.copy(turn)
  middle.rotation.set(bend, 0, 0)
}

/** The swivel with which `solveTwoBone` leaves the chain as it is. Null when pole and target lie on one line. */
export function swivelOf(chain: Chain, target: Vector3, pole: Vector3): number | null {
  const { upper, bendSign, restSign } = chain
  const bendsToward = new Vector3(0, 0, -restSign * bendSign).applyQuaternion(upper.quaternion)
  return angleAround(toTarget(chain, target).normalize(), pole, bendsToward)
}

/** From the root of the chain, in the measure of what it hangs on. A target on the root itself gives no direction. */
export function toTarget({ upper, upperLength, lowerLength, restSign }: Chain, target: Vector3): Vector3 {
  const way = target.clone()
  upper.parent?.worldToLocal(way)
  way.sub(upper.position)
  return way.length() < 0.000_01 ? way.set(0, restSign * 0.9 * (upperLength + lowerLength), 0) : way
}

/** How far `from` must be turned about the axis to point toward `to`. Null when one of them lies on the axis. */
export function angleAround(axis: Vector3, from: Vector3, to: Vector3): number | null {
  const start = from.clone().projectOnPlane(axis)
  const end = to.clone().projectOnPlane(axis)
  if (start.lengthSq() <= 0.000_001 || end.lengthSq() <= 0.000_001) return null
  return Math.atan2(start.clone().cross(end).dot(axis), start.dot(end))
}

/** Turns the neck so that the face looks at a point of the world, as far as a neck can. The head never rolls. */
export function aimHead(neck: Object3D, target: Vector3, headRadius: number): void {
  const look = target.clone()
  neck.parent?.worldToLocal(look)
  look.sub(neck.position).sub(new Vector3(0, headRadius, 0))
  if (look.lengthSq() < 0.000_000_01) return
  look.normalize()
  if (look.angleTo(AHEAD) > HEAD_TURN_LIMIT) {
    const axis = AHEAD.clone().cross(look)
    if (axis.length() < 0.0001) axis.copy(UP)
    look.copy(AHEAD).applyAxisAngle(axis.normalize(), HEAD_TURN_LIMIT)
  }
  neck.quaternion.setFromUnitVectors(AHEAD, look)
}

/** Lays feet on the ground flat. The higher one is, the more it follows the shin. */
export function plantFeet(yaw: number, ankles: readonly Object3D[]): void {
  for (const ankle of ankles) {
    ankle.quaternion.identity()
    const shin = ankle.getWorldQuaternion(new Quaternion())
    const heading = AHEAD.clone().applyQuaternion(shin).setY(0)
    if (heading.lengthSq() < 0.000_001) heading.set(Math.sin(yaw), 0, Math.cos(yaw))
    const level = new Quaternion().setFromUnitVectors(AHEAD, heading.normalize())
    const lift = ankle.getWorldPosition(new Vector3()).y - BODY_PROPORTIONS.ankle
    const weight = Math.min(1, Math.max(0, 1 - lift / FOOT_LEVELLING))
    ankle.quaternion.slerp(shin.invert().multiply(level), weight)
  }
}

/** The heading of a point on the ground, seen from the root. */
export function groundTurnAngle(root: Object3D, pointOnGround: Vector3): number {
  return Math.atan2(pointOnGround.x - root.position.x, pointOnGround.z - root.position.z)
}

/** Within half a turn either way. */
export function wrapAngle(angle: number): number {
  return angle - 2 * Math.PI * Math.round(angle / (2 * Math.PI))
}

/** Where a point would be in a mirror between the figure's halves. */
export function mirrorAcrossBody(root: Object3D, point: Vector3): Vector3 {
  const mirrored = root.worldToLocal(point.clone())
  return root.localToWorld(mirrored.setX(-mirrored.x))
}

function withinOne(value: number): number {
  return Math.min(1, Math.max(-1, value))
}
