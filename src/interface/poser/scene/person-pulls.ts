/*
 * Turns the movement of a pointer into changes of the rig. `grabPerson` chooses the kind of pull
 * once and returns a function to be called with each new aim. What must hold still during a pull,
 * such as the standing feet, the first hip height or the starting swivel, is recorded when it is
 * grabbed. Later calls work from those records, so that small errors don't add up. An aim that
 * yields no point leaves the figure as it is.
 */
import { Vector3 } from 'three'
import { BODY_PROPORTIONS, type LimbName } from '#shared/poser/person-pose.ts'
import {
  bendTorso,
  keepBend,
  levelFeet,
  limbPlaces,
  type PartName,
  type PersonRig,
  placeHips,
  placeOf,
  reachFor,
  turnPerson,
} from './person-rig.ts'
import { type Aim, followPointer, type Pull, pointsOfPlane } from './pulling.ts'
import { aimHead, angleAround, groundTurnAngle, mirrorAcrossBody, wrapAngle } from './solvers.ts'

/** What of the figure can be taken hold of. */
export const TWISTS = { elbowL: 'armL', elbowR: 'armR', kneeL: 'legL', kneeR: 'legR' } as const
export const REACHES = { handL: 'armL', handR: 'armR', footL: 'legL', footR: 'legR' } as const
export const TURN_RING = 'turn'
export type PersonGrip = keyof typeof TWISTS | keyof typeof REACHES | 'head' | 'chest' | 'hips'

const OPPOSITE: Record<LimbName, LimbName> = { armL: 'armR', armR: 'armL', legL: 'legR', legR: 'legL' }
const FOOT_LOWEST = 0.02
/**
 * Slightly less than the full length of the leg, so that a leg at this limit is not stretched out
 * completely.
 */
const LEG_REACH = 0.999 * (BODY_PROPORTIONS.thigh + BODY_PROPORTIONS.shin)

/** Takes hold of a part of the figure. Null when the pointer shows beside the world. */
export function grabPerson(rig: PersonRig, grip: string, aim: Aim, mirror: boolean): Pull | null {
  if (grip === TURN_RING) return turnByRing(rig, aim)
  if (grip in TWISTS) return twistLimb(rig, TWISTS[grip as keyof typeof TWISTS], aim, mirror)
  const follow = followPointer(placeOf(rig, grip as PartName), aim)
  if (!follow) return null
  // Made only once the pointer is known to hit something, because preparing a limb already writes
  // its swivel into the rig.
  const move = mover(rig, grip as PersonGrip, mirror)
  return (now) => {
    const target = follow(now, placeOf(rig, grip as PartName))
    if (!target) return
    move(target)
    levelFeet(rig)
  }
}

function mover(rig: PersonRig, grip: PersonGrip, mirror: boolean): (target: Vector3) => void {
  if (grip === 'head') return (target) => aimHead(rig.parts.neck, target, BODY_PROPORTIONS.headR)
  if (grip === 'chest') return withStandingFeet(rig, leanOver(rig))
  if (grip === 'hips') return withStandingFeet(rig, (target) => placeHips(rig, target))

  const limb = REACHES[grip as keyof typeof REACHES]
  const other = mirror ? OPPOSITE[limb] : null
  // Must come before the first `reachFor`, which reads the swivel: otherwise the limb would jump
  // to its natural bend when it is touched.
  keepBend(rig, limb)
  if (other) keepBend(rig, other)
  return (target) => {
    // Changes the target itself, so the mirrored leg below gets the raised height too. A target at
    // -0.1 becomes 0.02.
    if (limb === 'legL' || limb === 'legR') target.setY(Math.max(FOOT_LOWEST, target.y))
    reachFor(rig, limb, target)
    if (other) reachFor(rig, other, mirrorAcrossBody(rig.root, target))
  }
}

/** The legs hang on the hips: whatever moves those would take the feet along. */
function withStandingFeet(
  rig: PersonRig,
  move: (target: Vector3, feet: readonly StandingFoot[]) => void,
): (target: Vector3) => void {
  // The ankles' places in the world at the moment of grabbing. Each move brings the legs back to
  // these same points after the hips have moved.
  const feet = (['legL', 'legR'] as const).map((leg) => {
    keepBend(rig, leg)
    return { leg, place: limbPlaces(rig, leg)[2] }
  })
  return (target) => {
    move(target, feet)
    for (const { leg, place } of feet) reachFor(rig, leg, place)
  }
}

interface StandingFoot {
  leg: LimbName
  place: Vector3
}

/** Who leans to a side on straight legs must lower the hips, or one foot would hang in the air. */
function leanOver(rig: PersonRig): (target: Vector3, feet: readonly StandingFoot[]) => void {
  const { y } = rig.root.position
  return (target, feet) => {
    // Every move starts from the height at the grab. Without this the lowering below would add up,
    // and the hips would not rise again when the figure straightens.
    rig.root.position.y = y
    bendTorso(rig, target)
    const missing = feet.map(({ leg, place }) => heightAboveReach(limbPlaces(rig, leg)[0], place))
    rig.root.position.y -= Math.max(0, ...missing)
    // Lowering the hips took the chest along, so the back is bent once more to meet the target.
    bendTorso(rig, target)
  }
}

/**
 * Negative while the foot is within reach. With a reach of 0.8 and a foot 0.48 to the side, the
 * hip may be 0.64 above it; at 0.7 it is 0.06 too high. A foot further across than the reach
 * counts with the whole difference in height.
 */
function heightAboveReach(hip: Vector3, foot: Vector3): number {
  const across = Math.hypot(hip.x - foot.x, hip.z - foot.z)
  return hip.y - foot.y - Math.sqrt(Math.max(0, LEG_REACH ** 2 - across ** 2))
}

function turnByRing(rig: PersonRig, aim: Aim): Pull | null {
  const pointOn = pointsOfPlane(new Vector3(0, 1, 0), new Vector3(), aim)
  const start = pointOn(aim)
  if (!start) return null
  // Keeps the figure from jumping to the pointer: with yaw 0.5 and the pointer at 0.2 the offset
  // is 0.3, so a pointer at 0.6 gives yaw 0.9.
  const offset = rig.yaw - groundTurnAngle(rig.root, start)
  return (now) => {
    const point = pointOn(now)
    if (point) turnPerson(rig, wrapAngle(groundTurnAngle(rig.root, point) + offset))
  }
}

/** Elbow and knee turn about the line between the ends of their limb, which stay where they are. */
function twistLimb(rig: PersonRig, limb: LimbName, aim: Aim, mirror: boolean): Pull | null {
  const [start, middle, end] = limbPlaces(rig, limb)
  const axis = end.clone().sub(start)
  // With both ends less than 0.0001 apart there is no line to turn about.
  if (axis.lengthSq() < 0.000_000_01) return null
  axis.normalize()
  const pointOn = pointsOfPlane(axis, middle, aim)
  const grabbed = pointOn(aim)
  if (!grabbed) return null
  const from = grabbed.sub(start)

  const other = OPPOSITE[limb]
  keepBend(rig, limb)
  const startSwivel = rig.swivel[limb]
  return (now) => {
    const point = pointOn(now)
    if (!point) return
    // The angle counts from the grabbed point, so it is added to the swivel at the start and not
    // to the current one. Where no angle can be told, the limb returns to that start.
    rig.swivel[limb] = startSwivel + (angleAround(axis, from, point.sub(start)) ?? 0)
    reachFor(rig, limb, end)
    if (mirror) {
      rig.swivel[other] = -rig.swivel[limb]
      reachFor(rig, other, limbPlaces(rig, other)[2])
    }
    levelFeet(rig)
  }
}
