import type { DigitKey, DigitPose, HandPose } from '#shared/poser/hand-pose.ts'
import { joinClauses, sentences } from './clauses.ts'

export interface HandFacts {
  side: HandPose['side']
  fingers: Partial<HandPose['fingers']>
  /** How much the palm is turned to the camera, from -1 to 1. */
  palmToCamera: number
  thumbEdgeToCamera: number
  /** Where the fingers point in the picture: x to the right, y up. */
  fingerAxisInFrame: { x: number; y: number }
  /** Between the tips of thumb and index finger, measured in index fingers. Infinite when unknown. */
  thumbIndexGap: number
}

const DIGIT_NAMES: Record<DigitKey, string> = {
  thumb: 'Thumb',
  index: 'Index finger',
  middle: 'Middle finger',
  ring: 'Ring finger',
  pinky: 'Little finger',
}

/** From here on a finger lies in the palm. */
const FOLDED_CURL = 0.88

/** The hand in English words, for the model that draws it. Each wording has been tried: change none in passing. */
export function describeHand(facts: HandFacts): string {
  const { side, fingers, thumbIndexGap } = facts
  const digits = (Object.keys(DIGIT_NAMES) as DigitKey[]).flatMap((key) => {
    const pose = fingers[key]
    return pose ? `${DIGIT_NAMES[key]}: ${key === 'thumb' ? thumb(pose) : finger(pose)}` : []
  })
  return [
    `This is the subject's own ${side === 'L' ? 'LEFT' : 'RIGHT'} hand.`,
    `Viewpoint: ${sentences(orientation(facts), fingerDirection(facts))}`,
    ...digits,
    ...pinch(thumbIndexGap, fingers.index),
  ].join('\n')
}

function orientation({ palmToCamera, thumbEdgeToCamera }: HandFacts): string {
  if (palmToCamera > 0.45) return 'the palm is turned toward the camera'
  if (palmToCamera < -0.45) {
    return 'the back of the hand is toward the camera and the palm is turned away'
  }
  return thumbEdgeToCamera > 0
    ? 'the hand is seen edge-on, thumb side toward the camera'
    : 'the hand is seen edge-on, little-finger edge toward the camera'
}

function fingerDirection({ fingerAxisInFrame: { x, y } }: HandFacts): string {
  if (y > 0.6) return 'the fingers point up in the frame'
  if (y < -0.6) return 'the fingers point down in the frame'
  if (Math.abs(x) > 0.45) return `the fingers point across the frame toward the ${x > 0 ? 'right' : 'left'}`
  return 'the fingers point roughly toward the camera, foreshortened'
}

function finger({ curl, spread }: DigitPose): string {
  return joinClauses(fingerCurl(curl), fingerSpread(spread))
}

function fingerCurl(curl: number): string {
  if (curl < -0.03) return 'straight, bent very slightly backwards'
  if (curl < 0.1) return 'straight and fully extended'
  if (curl < 0.28) return 'almost straight, with only a slight curve'
  if (curl < 0.5) return 'gently curved'
  if (curl < 0.72) return 'curled about halfway in toward the palm'
  if (curl < FOLDED_CURL) return 'strongly curled in toward the palm'
  return 'folded tight into the palm'
}

function fingerSpread(spread: number): string | undefined {
  if (spread > 0.4) return 'splayed away from its neighbours'
  return spread < -0.25 ? 'pressed in toward the middle finger' : undefined
}

function thumb({ curl, spread }: DigitPose): string {
  return joinClauses(thumbCurl(curl), thumbSpread(spread))
}

function thumbCurl(curl: number): string {
  if (curl < 0.05) return 'held straight out along the edge of the hand'
  if (curl < 0.3) return 'drawn slightly in across the palm'
  if (curl < 0.6) return 'folded partway across the palm'
  return 'folded across the palm toward the little finger'
}

function thumbSpread(spread: number): string | undefined {
  if (spread > 0.5) return 'lifted well clear of the palm, wide open'
  if (spread > 0.15) return 'lifted a little off the plane of the palm'
  return spread < -0.2 ? 'pressed flat against the side of the palm' : undefined
}

function pinch(gap: number, index?: DigitPose): string[] {
  if (gap < 0.12) return ['The thumb tip and the index fingertip touch.']
  // A fist has its tips together, and pinches nothing.
  if (gap >= 0.35 || (index && index.curl >= FOLDED_CURL)) return []
  return ['The thumb tip and the index fingertip are close, separated by a small visible gap: a pinch.']
}
