import { Group, Object3D, Quaternion, Vector3 } from 'three'
import {
  BODY_PROPORTIONS,
  type JointName,
  type LimbName,
  type PersonPose,
  SAVED_JOINTS,
} from '#shared/poser/person-pose.ts'
import { clampFinite, type Xyz, xyz } from '#shared/poser/pose-values.ts'
import { type Chain, plantFeet, solveTwoBone, swivelOf, toTarget } from './solvers.ts'

const BODY = BODY_PROPORTIONS
/** How far from the middle of the stage hips can go, and how high. */
const HIPS_RANGE = 1.4
const HIPS_LOWEST = 0.3
const HIPS_HIGHEST = BODY.hipY + 0.5

/** Joints, and points that handles and measurements follow. */
export type PartName = JointName | 'head' | 'handL' | 'handR' | 'footL' | 'footR'

/** Each part with what it hangs on, and where. */
const PARTS: Record<PartName, [parent: JointName | null, x: number, y: number, z: number]> = {
  hips: [null, 0, 0, 0],
  spine: ['hips', 0, BODY.spine, 0],
  chest: ['spine', 0, BODY.chest, 0],
  neck: ['chest', 0, BODY.neck, 0],
  head: ['neck', 0, BODY.headR, 1.5 * BODY.headR],
  shoulderL: ['chest', BODY.shoulderX, 0.02, 0],
  shoulderR: ['chest', -BODY.shoulderX, 0.02, 0],
  elbowL: ['shoulderL', 0, -BODY.upperArm, 0],
  elbowR: ['shoulderR', 0, -BODY.upperArm, 0],
  handL: ['elbowL', 0, -BODY.foreArm, 0],
  handR: ['elbowR', 0, -BODY.foreArm, 0],
  hipL: ['hips', BODY.hipX, -0.04, 0],
  hipR: ['hips', -BODY.hipX, -0.04, 0],
  kneeL: ['hipL', 0, -BODY.thigh, 0],
  kneeR: ['hipR', 0, -BODY.thigh, 0],
  ankleL: ['kneeL', 0, -BODY.shin, 0],
  ankleR: ['kneeR', 0, -BODY.shin, 0],
  footL: ['ankleL', 0, 0, 0],
  footR: ['ankleR', 0, 0, 0],
}

/** The bones of a figure, without a picture. */
export interface PersonRig {
  /** Carries where the figure stands and faces. */
  root: Group
  parts: Record<PartName, Object3D>
  yaw: number
  swivel: PersonPose['swivel']
}

export function createPersonRig(): PersonRig {
  const names = Object.keys(PARTS) as PartName[]
  const parts = Object.fromEntries(names.map((name) => [name, new Object3D()])) as PersonRig['parts']
  const root = new Group()
  for (const name of names) {
    const [parent, x, y, z] = PARTS[name]
    parts[name].position.set(x, y, z)
    const holder = parent ? parts[parent] : root
    holder.add(parts[name])
  }
  return { root, parts, yaw: 0, swivel: { armL: 0, armR: 0, legL: 0, legR: 0 } }
}

export function applyPersonPose(rig: PersonRig, pose: PersonPose): void {
  for (const name of SAVED_JOINTS) {
    const { x, y, z } = pose.rot[name] ?? xyz(0, 0, 0)
    rig.parts[name].rotation.set(x, y, z)
  }
  const { x, y, z } = pose.root
  placeHips(rig, xyz(x, BODY.hipY + y, z))
  rig.swivel = { ...pose.swivel }
  turnPerson(rig, pose.yaw)
}

/** Whatever is asked for, the figure stays in view. */
export function placeHips({ root }: PersonRig, { x, y, z }: Xyz): void {
  root.position.set(
    clampFinite(x, -HIPS_RANGE, HIPS_RANGE),
    clampFinite(y, HIPS_LOWEST, HIPS_HIGHEST),
    clampFinite(z, -HIPS_RANGE, HIPS_RANGE),
  )
}

export function readPersonRig({ root, parts, yaw, swivel }: PersonRig): PersonPose {
  const turned = SAVED_JOINTS.flatMap((name) => {
    const { x, y, z } = parts[name].rotation
    return x || y || z ? [[name, xyz(x, y, z)]] : []
  })
  return {
    rot: Object.fromEntries(turned),
    root: xyz(root.position.x, root.position.y - BODY.hipY, root.position.z),
    yaw,
    swivel: { ...swivel },
  }
}

export function turnPerson(rig: PersonRig, yaw: number): void {
  rig.yaw = yaw
  rig.root.rotation.set(0, yaw, 0)
  levelFeet(rig)
}

export function levelFeet({ yaw, parts }: PersonRig): void {
  plantFeet(yaw, [parts.ankleL, parts.ankleR])
}

/** Where a part is in the world. */
export function placeOf({ parts }: PersonRig, name: PartName): Vector3 {
  return parts[name].getWorldPosition(new Vector3())
}

interface LimbRule {
  bones: readonly [upper: JointName, middle: JointName, end: PartName]
  lengths: readonly [upper: number, lower: number]
  bendSign: 1 | -1
  /**
   * While the left limb reaches this way, its middle joint points to the pole. The pole turns along with the limb: a
   * fixed one would make it flip where both directions meet, such as with a hand before the face.
   */
  reach: Vector3
  pole: Vector3
}

const ARM: Omit<LimbRule, 'bones'> = {
  lengths: [BODY.upperArm, BODY.foreArm],
  bendSign: -1,
  reach: new Vector3(0.3, -0.3, 0.9).normalize(),
  pole: new Vector3(0.58, -0.7, -0.42),
}
const LEG: Omit<LimbRule, 'bones'> = {
  lengths: [BODY.thigh, BODY.shin],
  bendSign: 1,
  reach: new Vector3(0, -0.95, 0.3).normalize(),
  pole: new Vector3(0.12, 0.3, 0.95),
}
const LIMB_RULES: Record<LimbName, LimbRule> = {
  armL: { ...ARM, bones: ['shoulderL', 'elbowL', 'handL'] },
  armR: { ...ARM, bones: ['shoulderR', 'elbowR', 'handR'] },
  legL: { ...LEG, bones: ['hipL', 'kneeL', 'ankleL'] },
  legR: { ...LEG, bones: ['hipR', 'kneeR', 'ankleR'] },
}

export function limbPlaces(rig: PersonRig, limb: LimbName): [root: Vector3, middle: Vector3, end: Vector3] {
  const [upper, middle, end] = LIMB_RULES[limb].bones
  return [placeOf(rig, upper), placeOf(rig, middle), placeOf(rig, end)]
}

/** Brings hand or ankle to a point of the world, as near as it gets. */
export function reachFor(rig: PersonRig, limb: LimbName, target: Vector3): void {
  const chain = limbChain(rig, limb)
  solveTwoBone(chain, target, naturalPole(limb, toTarget(chain, target)), rig.swivel[limb])
}

/** A limb that a preset has bent in a way of its own goes on from there when it is pulled. */
export function keepBend(rig: PersonRig, limb: LimbName): void {
  const chain = limbChain(rig, limb)
  const [, , end] = limbPlaces(rig, limb)
  rig.swivel[limb] = swivelOf(chain, end, naturalPole(limb, toTarget(chain, end))) ?? rig.swivel[limb]
}

function limbChain({ parts }: PersonRig, limb: LimbName): Chain {
  const { bones, lengths, bendSign } = LIMB_RULES[limb]
  return {
    upper: parts[bones[0]],
    middle: parts[bones[1]],
    upperLength: lengths[0],
    lowerLength: lengths[1],
    bendSign,
    restSign: -1,
    minReach: 0.35,
  }
}

/** Where elbow or knee point when the limb reaches that way. */
function naturalPole(limb: LimbName, way: Vector3): Vector3 {
  const { reach, pole } = LIMB_RULES[limb]
  const side = limb.endsWith('L') ? 1 : -1
  const mirrored = (vector: Vector3) => vector.clone().setX(vector.x * side)
  const turn = new Quaternion().setFromUnitVectors(mirrored(reach), way.clone().normalize())
  return mirrored(pole).applyQuaternion(turn)
}

/** How far before or behind the hips the chest must be for the back to bend fully, and how far that is, in radians. */
const FULL_BEND_DEPTH = 0.12
const FULL_BEND = 2 * Math.acos(0.8)

/** Brings the top of the chest to a point of the world. Straight above the hips the back can't fold. */
export function bendTorso({ root, parts }: PersonRig, target: Vector3): void {
  const depth = root.worldToLocal(target.clone()).z
  const bend = FULL_BEND * Math.min(1, Math.abs(depth) / FULL_BEND_DEPTH)
  const chain: Chain = {
    upper: parts.hips,
    middle: parts.spine,
    upperLength: BODY.spine,
    lowerLength: BODY.chest,
    bendSign: depth >= 0 ? 1 : -1,
    restSign: 1,
    minReach: Math.cos(bend / 2),
  }
  solveTwoBone(chain, target)
}
