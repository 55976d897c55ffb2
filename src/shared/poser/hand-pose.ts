import { isRecord } from '../records.ts'
import { clampFinite, finiteOr, readXyz, type Xyz, xyz } from './pose-values.ts'

export const HAND_DIMENSIONS = {
  /** Height of the wrist below the palm's origin. */
  wristY: -0.42,
  forearm: 0.3,
  forearmR: 0.115,
  palmY: 0.3,
  palmR: 0.185,
  palmLen: 0.3,
  palmFlat: 0.52,
  palmWide: 1.42,
} as const

export type DigitKey = 'thumb' | 'index' | 'middle' | 'ring' | 'pinky'

/** Lengths in the hand's own measure, angles in radians, as for a left hand. */
export interface Digit {
  key: DigitKey
  origin: Xyz
  base: Xyz
  /** Lengths, from the palm outward. */
  bones: readonly number[]
  radius: number
  /** Sideways angle at spread 0. */
  restSpread: number
  /** Sideways angle that a full spread adds; its sign gives the direction. */
  spreadRange: number
  /** How far each joint bends when the digit is fully curled. */
  curl: readonly number[]
  /** Turn about its own length. */
  axial: number
  curlMin: number
}

export const HAND_DIGITS: readonly Digit[] = [
  {
    key: 'index',
    origin: xyz(-0.185, 0.58, 0),
    base: xyz(0, 0, 0),
    bones: [0.28, 0.19, 0.145],
    radius: 0.07,
    restSpread: 0.05,
    spreadRange: 0.22,
    curl: [1.55, 1.75, 0.95],
    axial: 0,
    curlMin: 0,
  },
  {
    key: 'middle',
    origin: xyz(-0.062, 0.61, 0),
    base: xyz(0, 0, 0),
    bones: [0.31, 0.21, 0.155],
    radius: 0.074,
    restSpread: 0,
    spreadRange: 0.1,
    curl: [1.55, 1.75, 0.95],
    axial: 0,
    curlMin: 0,
  },
  {
    key: 'ring',
    origin: xyz(0.062, 0.59, -0.008),
    base: xyz(0, 0, 0),
    bones: [0.29, 0.2, 0.145],
    radius: 0.068,
    restSpread: -0.05,
    spreadRange: -0.18,
    curl: [1.55, 1.75, 0.95],
    axial: 0,
    curlMin: 0,
  },
  {
    key: 'pinky',
    origin: xyz(0.185, 0.53, -0.016),
    base: xyz(0, 0, 0),
    bones: [0.22, 0.15, 0.115],
    radius: 0.058,
    restSpread: -0.13,
    spreadRange: -0.26,
    curl: [1.55, 1.75, 0.95],
    axial: 0,
    curlMin: 0,
  },
  {
    key: 'thumb',
    origin: xyz(-0.245, 0.28, 0.12),
    base: xyz(0.7, -0.3, 0.55),
    bones: [0.225, 0.175],
    radius: 0.072,
    restSpread: 0,
    spreadRange: 0.8,
    curl: [1.05, 1.4],
    axial: Math.PI / 2,
    curlMin: -0.14,
  },
]

/** Each digit can be told apart. The back of the hand has the colour of the figure's. */
export const FINGER_COLORS: Record<DigitKey, number> = {
  thumb: 0xc9bda0,
  index: 0xa8c0a6,
  middle: 0xa5b3cd,
  ring: 0xbdaec9,
  pinky: 0xa2c0c0,
}

export interface DigitPose {
  /** From straight (0) to fully bent (1). */
  curl: number
  /** From pressed to its neighbour (-1) to splayed away (1). */
  spread: number
}

export interface HandPose {
  fingers: Record<DigitKey, DigitPose>
  /** As for a left hand; a right one is its mirror image. */
  wrist: Xyz
  side: 'L' | 'R'
}

export type HandPresetId = 'open' | 'relaxed' | 'point' | 'hold' | 'pinch' | 'grip'

export const HAND_PRESETS: Record<HandPresetId, Pick<HandPose, 'fingers' | 'wrist'> & { icon: string }> = {
  open: {
    icon: 'i-ph-hand-waving',
    fingers: {
      thumb: { curl: -0.05, spread: 0.75 },
      index: { curl: 0.04, spread: 0.5 },
      middle: { curl: 0.04, spread: 0.2 },
      ring: { curl: 0.06, spread: 0.4 },
      pinky: { curl: 0.08, spread: 0.6 },
    },
    wrist: xyz(-0.12, -0.45, 0.1),
  },
  relaxed: {
    icon: 'i-ph-hand',
    fingers: {
      thumb: { curl: 0.12, spread: 0.25 },
      index: { curl: 0.28, spread: 0 },
      middle: { curl: 0.34, spread: 0 },
      ring: { curl: 0.42, spread: 0 },
      pinky: { curl: 0.5, spread: 0.1 },
    },
    wrist: xyz(-0.35, -0.7, 0.12),
  },
  point: {
    icon: 'i-ph-hand-pointing',
    fingers: {
      thumb: { curl: 0.35, spread: 0.1 },
      index: { curl: 0.02, spread: 0 },
      middle: { curl: 0.92, spread: 0 },
      ring: { curl: 0.94, spread: 0 },
      pinky: { curl: 0.92, spread: 0 },
    },
    wrist: xyz(-0.18, 0.62, 0.14),
  },
  hold: {
    icon: 'i-ph-hand-palm',
    fingers: {
      thumb: { curl: 0, spread: 0.6 },
      index: { curl: 0.14, spread: 0.35 },
      middle: { curl: 0.14, spread: 0.15 },
      ring: { curl: 0.16, spread: 0.3 },
      pinky: { curl: 0.2, spread: 0.5 },
    },
    wrist: xyz(-1.05, -0.4, 0.55),
  },
  pinch: {
    icon: 'i-ph-hand-grabbing',
    fingers: {
      thumb: { curl: 0.47, spread: 0.43 },
      index: { curl: 0.66, spread: -0.2 },
      middle: { curl: 0.72, spread: 0 },
      ring: { curl: 0.82, spread: 0 },
      pinky: { curl: 0.86, spread: 0.2 },
    },
    wrist: xyz(-0.4, 0.75, 0.1),
  },
  grip: {
    icon: 'i-ph-hand-fist',
    fingers: {
      thumb: { curl: 0.55, spread: 0.25 },
      index: { curl: 0.66, spread: 0 },
      middle: { curl: 0.68, spread: 0 },
      ring: { curl: 0.7, spread: 0 },
      pinky: { curl: 0.72, spread: 0 },
    },
    wrist: xyz(-0.28, 0.6, 0.12),
  },
}

export function handPresetPose(id: HandPresetId, side: HandPose['side']): HandPose {
  const { fingers, wrist } = HAND_PRESETS[id]
  return { fingers, wrist, side }
}

export function defaultHandPose(): HandPose {
  return handPresetPose('relaxed', 'R')
}

/** What is missing is relaxed, and no joint bends further than it can. */
export function readHandPose(stored: unknown): HandPose | null {
  if (!isRecord(stored)) return null
  const fingers = isRecord(stored['fingers']) ? stored['fingers'] : {}
  return {
    fingers: Object.fromEntries(
      HAND_DIGITS.map((digit) => [digit.key, readDigitPose(fingers[digit.key], digit)]),
    ) as HandPose['fingers'],
    wrist: readXyz(stored['wrist']),
    side: stored['side'] === 'L' ? 'L' : 'R',
  }
}

function readDigitPose(stored: unknown, { key, curlMin }: Digit): DigitPose {
  const { curl, spread } = isRecord(stored) ? stored : {}
  const relaxed = HAND_PRESETS.relaxed.fingers[key]
  return {
    curl: clampFinite(finiteOr(curl, relaxed.curl), curlMin, 1),
    spread: clampFinite(finiteOr(spread, relaxed.spread), -1, 1),
  }
}
