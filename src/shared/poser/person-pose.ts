import { isRecord } from '../records.ts'
import { finiteOr, readXyz, type Xyz, xyz } from './pose-values.ts'

/** The figure's parts in its own measure: its hips are `hipY` above the ground. */
export const BODY_PROPORTIONS = {
  hipY: 0.95,
  spine: 0.19,
  chest: 0.19,
  neck: 0.1,
  headR: 0.115,
  /** Half the width of the shoulders. */
  shoulderX: 0.185,
  upperArm: 0.28,
  foreArm: 0.26,
  /** Half the width of the hips. */
  hipX: 0.095,
  thigh: 0.42,
  shin: 0.4,
  ankle: 0.09,
} as const

/** Prompts name these colours: `pose-prompt.ts`. */
export const MANNEQUIN_COLORS = {
  body: 0xb9bec7,
  arm: 0xa8c0a6,
  leg: 0xa5b3cd,
  back: 0xd8a0b0,
  face: 0x7c828d,
} as const

export const SAVED_JOINTS = [
  'hips',
  'spine',
  'chest',
  'neck',
  'shoulderL',
  'shoulderR',
  'elbowL',
  'elbowR',
  'hipL',
  'hipR',
  'kneeL',
  'kneeR',
  'ankleL',
  'ankleR',
] as const
export type JointName = (typeof SAVED_JOINTS)[number]

export const LIMBS = ['armL', 'armR', 'legL', 'legR'] as const
export type LimbName = (typeof LIMBS)[number]

/** Left and right are the figure's own. */
export interface PersonPose {
  /** Joints that aren't named are straight. */
  rot: Partial<Record<JointName, Xyz>>
  /** How far the hips are from where they are in a standing figure. */
  root: Xyz
  /** Where the figure faces, within half a turn. */
  yaw: number
  /** How far elbow or knee are turned out of their natural direction. */
  swivel: Record<LimbName, number>
}

export type PosePresetId = 'stand' | 'walk' | 'run' | 'sit' | 'crouch' | 'reach'

export const POSE_PRESETS: Record<PosePresetId, Pick<PersonPose, 'rot' | 'root'> & { icon: string }> = {
  stand: {
    icon: 'i-ph-person-simple',
    rot: {
      shoulderL: xyz(0, 0, 0.16),
      shoulderR: xyz(0, 0, -0.16),
      elbowL: xyz(-0.2, 0, 0),
      elbowR: xyz(-0.2, 0, 0),
    },
    root: xyz(0, 0, 0),
  },
  walk: {
    icon: 'i-ph-person-simple-walk',
    rot: {
      chest: xyz(0, 0.07, 0),
      shoulderL: xyz(-0.32, 0, 0.14),
      shoulderR: xyz(0.26, 0, -0.14),
      elbowL: xyz(-0.45, 0, 0),
      elbowR: xyz(-0.3, 0, 0),
      hipR: xyz(-0.36, 0, 0),
      kneeR: xyz(0.14, 0, 0),
      hipL: xyz(0.3, 0, 0),
      kneeL: xyz(0.06, 0, 0),
    },
    root: xyz(0, -0.04, 0),
  },
  run: {
    icon: 'i-ph-person-simple-run',
    rot: {
      spine: xyz(-0.13, 0, 0),
      chest: xyz(-0.05, 0.1, 0),
      shoulderL: xyz(-0.85, 0, 0.12),
      shoulderR: xyz(0.7, 0, -0.12),
      elbowL: xyz(-1.5, 0, 0),
      elbowR: xyz(-1.45, 0, 0),
      hipR: xyz(-0.78, 0, 0),
      kneeR: xyz(0.55, 0, 0),
      hipL: xyz(0.48, 0, 0),
      kneeL: xyz(1.3, 0, 0),
    },
    root: xyz(0, 0.04, 0),
  },
  sit: {
    icon: 'i-ph-armchair',
    rot: {
      hipL: xyz(-1.5, 0, 0.04),
      hipR: xyz(-1.5, 0, -0.04),
      kneeL: xyz(1.5, 0, 0),
      kneeR: xyz(1.5, 0, 0),
      shoulderL: xyz(-0.2, 0, 0.16),
      shoulderR: xyz(-0.2, 0, -0.16),
      elbowL: xyz(-0.75, 0, 0),
      elbowR: xyz(-0.75, 0, 0),
    },
    root: xyz(0, -0.39, 0),
  },
  crouch: {
    icon: 'i-ph-arrow-line-down',
    rot: {
      spine: xyz(-0.16, 0, 0),
      hipL: xyz(-0.95, 0, 0.06),
      hipR: xyz(-0.95, 0, -0.06),
      kneeL: xyz(1.55, 0, 0),
      kneeR: xyz(1.55, 0, 0),
      shoulderL: xyz(-0.55, 0, 0.2),
      shoulderR: xyz(-0.55, 0, -0.2),
      elbowL: xyz(-0.95, 0, 0),
      elbowR: xyz(-0.95, 0, 0),
    },
    root: xyz(0, -0.245, 0),
  },
  reach: {
    icon: 'i-ph-hand-waving',
    rot: {
      chest: xyz(0, 0.12, 0),
      shoulderR: xyz(-1.2, 0, -0.62),
      elbowR: xyz(-0.2, 0, 0),
      shoulderL: xyz(0.1, 0, 0.18),
      elbowL: xyz(-0.3, 0, 0),
      hipR: xyz(-0.12, 0, 0),
      hipL: xyz(0.12, 0, 0),
      kneeL: xyz(0.16, 0, 0),
    },
    root: xyz(0, 0, 0),
  },
}

/** A preset never turns the figure. */
export function presetPose(id: PosePresetId, yaw = 0): PersonPose {
  const { rot, root } = POSE_PRESETS[id]
  return { rot, root, yaw, swivel: { armL: 0, armR: 0, legL: 0, legR: 0 } }
}

export function readPersonPose(stored: unknown): PersonPose | null {
  if (!isRecord(stored)) return null
  const rot = isRecord(stored['rot']) ? stored['rot'] : {}
  const swivel = isRecord(stored['swivel']) ? stored['swivel'] : {}
  return {
    rot: Object.fromEntries(
      SAVED_JOINTS.flatMap((name) => (isRecord(rot[name]) ? [[name, readXyz(rot[name])]] : [])),
    ),
    root: readXyz(stored['root']),
    yaw: finiteOr(stored['yaw'], 0),
    swivel: Object.fromEntries(
      LIMBS.map((limb) => [limb, finiteOr(swivel[limb], 0)]),
    ) as PersonPose['swivel'],
  }
}
