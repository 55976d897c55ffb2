/*
 * Turns measured points and angles of a figure into English text, with a labelled line each for
 * viewpoint, stance, torso, arms and head. Each part works out a few angles or distances from the
 * same facts and picks its wording by comparing them with fixed limits, so the order of the tests
 * matters as much as the numbers. The phrases are put together by joinClauses or sentences, which
 * drop empty clauses and add the full stop. Nothing is kept between calls: the same facts give the
 * same text.
 */
import { BODY_PROPORTIONS } from '#shared/poser/person-pose.ts'
import { type Xyz, xyz } from '#shared/poser/pose-values.ts'
import { joinClauses, sentences } from './clauses.ts'

/** Points of the figure as it sees itself: from the ground below its hips, y up, z ahead, x to its own left. */
export interface PoseFacts {
  /** The camera's angle around the figure in radians: 0 in front, positive toward the figure's left. */
  viewAzimuth: number
  /**
   * In radians too, positive when the camera is above the figure.
   */
  viewElevation: number
  hips: Xyz
  chest: Xyz
  /** In front of the face. */
  head: Xyz
  /** Where the face points, with a length of 1. */
  headDir: Xyz
  shoulderL: Xyz
  shoulderR: Xyz
  handL: Xyz
  handR: Xyz
  hipJointL: Xyz
  hipJointR: Xyz
  kneeL: Xyz
  kneeR: Xyz
  footL: Xyz
  footR: Xyz
}

/**
 * The distance from shoulder to hand is divided by this, so a fully stretched arm comes out at
 * about 1.
 */
const ARM_REACH = BODY_PROPORTIONS.upperArm + BODY_PROPORTIONS.foreArm
/** An ankle above this takes no weight. */
const FOOT_LIFT_HEIGHT = BODY_PROPORTIONS.ankle + 0.09
/** How far one foot is before the other in a stride. */
const STRIDE_DEPTH = 0.34
/** A knee on the ground: with upright thighs, the hips are as high as in a deep crouch. */
const KNEE_DOWN_HEIGHT = 0.12

const DEGREES = 180 / Math.PI

/** The pose in English words, for the model that draws it. Each wording has been tried: change none in passing. */
export function describePose(facts: PoseFacts): string {
  return [
    "Left and right below are the figure's own, as the figure would name them, not the viewer's.",
    `Viewpoint: ${viewpoint(facts)}`,
    `Stance: ${stance(facts)}`,
    `Torso: ${torso(facts)}`,
    `Arms: ${arm('left', facts.handL, facts.shoulderL, facts)} ${arm('right', facts.handR, facts.shoulderR, facts)}`,
    `Head: ${head(facts)}`,
  ].join('\n')
}

/**
 * The size of the azimuth alone picks the band, and its sign only the side. It has to lie between
 * -π and π: 6.2 would be 355 degrees and read as a view from behind, though the camera is almost
 * in front. An azimuth of 0.8 is about 46 degrees, a three-quarter front view from the left.
 */
function viewpoint({ viewAzimuth, viewElevation }: PoseFacts): string {
  const away = Math.abs(viewAzimuth) * DEGREES
  const side = leftIf(viewAzimuth > 0)
  // The exact opposite of the test above, so the two sides differ even at 0.
  const other = leftIf(viewAzimuth <= 0)
  const height = cameraHeight(viewElevation * DEGREES)
  if (away < 22) {
    return sentences(
      'the camera is straight in front of the figure, which faces the lens head-on',
      height,
      "the figure's own right side is on the left of the frame",
    )
  }
  if (away < 68) {
    return sentences(
      `the camera is in front of the figure and round toward its own ${side} side, a three-quarter front view with the face visible`,
      height,
      `the figure's own ${other} side is the far side, partly hidden behind the torso`,
    )
  }
  if (away < 112) {
    return sentences(`the camera is level with the figure's own ${side} side, a full side profile`, height)
  }
  if (away < 158) {
    return sentences(
      `the camera is behind the figure and round toward its own ${side} side, a three-quarter view from behind; the back of the head is toward the lens and the face is hidden`,
      height,
      `the figure's own ${side} shoulder is the near one`,
    )
  }
  return sentences(
    'the camera is directly behind the figure, which faces away from the lens',
    height,
    "the figure's own right side is on the right of the frame",
  )
}

/**
 * Takes degrees. The outer limit in each direction is tested before the inner one, or 30 would
 * already stop at "a little above". The limits are not symmetrical: 10 still counts as chest
 * height, -10 is a little below.
 */
function cameraHeight(elevation: number): string {
  if (elevation > 26) return 'the camera is well above the figure, looking down'
  if (elevation > 12) return 'the camera is a little above the figure'
  if (elevation < -22) return 'the camera is below the figure, looking up'
  if (elevation < -8) return 'the camera is a little below the figure'
  return 'the camera is at about chest height'
}

function stance(facts: PoseFacts): string {
  const { hips, kneeL, kneeR, footL, footR } = facts
  const thighL = thighAngle(facts.hipJointL, kneeL)
  const thighR = thighAngle(facts.hipJointR, kneeR)
  // Foot height is measured from the ground, so bending a knee does not count as lifting while the
  // ankle stays low.
  const liftedL = footL.y > FOOT_LIFT_HEIGHT
  const liftedR = footR.y > FOOT_LIFT_HEIGHT
  // Positive when the left foot is ahead, as z points forward.
  const depth = footL.z - footR.z
  const isStride = Math.abs(depth) > STRIDE_DEPTH
  const width = Math.abs(footL.x - footR.x)

  // Clauses that are undefined vanish from the sentence. Only the main stance is certain to be
  // there; the details after it appear when their own limit is passed, whatever the main stance
  // is.
  return joinClauses(
    `The figure is ${mainStance()}`,
    isStride
      ? `the figure's own ${leftIf(depth > 0)} foot is forward and its ${leftIf(depth <= 0)} foot is back`
      : undefined,
    liftedL !== liftedR
      ? `the figure's own ${leftIf(liftedL)} foot is lifted clear of the ground, taking no weight`
      : undefined,
    width > 0.46 ? 'the feet are set wide apart' : width < 0.12 ? 'the feet are close together' : undefined,
    Math.abs(thighL - thighR) > 22
      ? `the figure's own ${leftIf(thighL > thighR)} knee is drawn up further than the other`
      : undefined,
  )

  // The first match wins, from the most particular to the plainest. It reads the constants of
  // stance, so it may be called only after they are set.
  function mainStance(): string {
    // The mean of both thighs, while one bent knee is enough for isBent. Straight legs set 20
    // degrees apart from the vertical give a mean of 20 but a knee bend of 0, and so still count
    // as standing upright.
    const thigh = (thighL + thighR) / 2
    // Legs that are only set apart are as far from hanging down.
    const isBent =
      Math.max(kneeBend(facts.hipJointL, kneeL, footL), kneeBend(facts.hipJointR, kneeR, footR)) > 14
    // Comes first because a jump with the knees tucked would otherwise pass for sitting or
    // crouching.
    if (liftedL && liftedR) return 'in mid-air with both feet off the ground'
    if (hips.y < 0.46 || Math.min(kneeL.y, kneeR.y) < KNEE_DOWN_HEIGHT)
      return 'very low to the ground, kneeling or sitting down'
    // No bent knee is asked for here, so legs stretched out ahead count as seated too. It must
    // precede the crouch, whose limit of 40 it also exceeds.
    if (thigh > 68) return 'seated, hips low and thighs roughly horizontal, knees bent in front'
    if (thigh > 40 && isBent) return 'crouching, hips dropped low over deeply bent knees'
    if (isStride) return 'mid-stride, one leg swinging past the other'
    if (thigh > 14 && isBent) return 'standing with the knees noticeably bent'
    return 'standing upright on both feet'
  }
}

/** In degrees, from hanging straight down. */
function thighAngle(hip: Xyz, knee: Xyz): number {
  return angleBetween(xyz(0, -1, 0), between(hip, knee))
}

/** In degrees, from a straight leg. */
function kneeBend(hip: Xyz, knee: Xyz, foot: Xyz): number {
  // Thigh and shin are both taken downward, so they point the same way in a straight leg and the
  // angle is 0.
  return angleBetween(between(hip, knee), between(knee, foot))
}

function angleBetween(one: Xyz, other: Xyz): number {
  // Two points in the same place have no direction. The tiny divisor then avoids 0 / 0, and the
  // angle comes out as 90 degrees instead of NaN.
  const length = Math.hypot(one.x, one.y, one.z) * Math.hypot(other.x, other.y, other.z) || 0.000_001
  return Math.acos(withinOne((one.x * other.x + one.y * other.y + one.z * other.z) / length)) * DEGREES
}

function between(from: Xyz, to: Xyz): Xyz {
  return xyz(to.x - from.x, to.y - from.y, to.z - from.z)
}

function torso({ hips, chest }: PoseFacts): string {
  // Kept above zero so that a chest at or below the hips reads as a lean of up to 90 degrees, not
  // beyond. With the chest 0.5 higher and 0.15 further ahead, the lean is about 17 degrees:
  // leaning forward.
  const height = Math.max(chest.y - hips.y, 0.0001)
  const lean = Math.atan2(chest.z - hips.z, height) * DEGREES
  const tilt = Math.atan2(chest.x - hips.x, height) * DEGREES
  const phrases: string[] = []
  if (lean > 13) phrases.push('leaning forward from the hips')
  else if (lean < -13) phrases.push('leaning back')
  if (Math.abs(tilt) > 11) phrases.push(`tipped toward the figure's own ${leftIf(tilt > 0)}`)
  return phrases.length > 0 ? joinClauses(`The torso is ${phrases.join(' and ')}`) : 'The torso is upright.'
}

function arm(side: 'left' | 'right', hand: Xyz, shoulder: Xyz, facts: PoseFacts): string {
  const rise = hand.y - shoulder.y
  const reach = Math.hypot(hand.x - shoulder.x, rise, hand.z - shoulder.z) / ARM_REACH
  // Mirrored for the right arm, so that positive is away from the body on either side.
  const out = side === 'left' ? hand.x - shoulder.x : shoulder.x - hand.x
  const ahead = hand.z - shoulder.z

  const placement: string[] = []
  if (ahead > 0.2) placement.push('reaching forward in front of the body')
  else if (ahead < -0.15) placement.push('swung back behind the body')
  if (out > 0.28) placement.push('held out wide, clear of the torso')
  else if (out < -0.07) placement.push('brought in across the front of the body')

  const elbow = `with ${elbowPhrase(reach)}`
  // Only an arm with nothing else to say of it hangs straight down. The limit equals the lowest
  // one in handHeight, so the last wording there is left for low hands that are also ahead,
  // behind, out wide or across.
  if (rise <= -0.44 && placement.length === 0) {
    return joinClauses(`The figure's own ${side} arm hangs straight down beside the body`, elbow)
  }
  return joinClauses(
    `The figure's own ${side} arm is ${handHeight(hand, rise, facts.head)}`,
    placement.join(' and ') || 'close to the torso',
    elbow,
  )
}

function handHeight(hand: Xyz, rise: number, headPoint: Xyz): string {
  // Measured against the head, the others against the shoulder. It goes first, since a hand above
  // the head is usually above the shoulder as well.
  if (hand.y > headPoint.y + 0.04) return 'raised above the head'
  if (rise > 0.14) return 'raised above shoulder level'
  if (rise > -0.08) return 'held out at shoulder height'
  if (rise > -0.28) return 'held at chest height'
  if (rise > -0.44) return 'held low, around waist height'
  return 'held down low beside the body'
}

/**
 * Reach is a share of the full arm. Two equal halves at a right angle give about 0.71, which falls
 * in the band from 0.52 to 0.78.
 */
function elbowPhrase(reach: number): string {
  if (reach > 0.95) return 'the elbow straight'
  if (reach > 0.78) return 'the elbow only slightly bent'
  if (reach > 0.52) return 'the elbow bent to roughly a right angle'
  return 'the elbow folded tight'
}

function head({ headDir }: PoseFacts): string {
  // 0 is straight ahead, positive toward the figure's left: x 0.5 and z 0.87 make 30 degrees, a
  // plain turn. The pitch below needs headDir to have a length of 1.
  const yaw = Math.atan2(headDir.x, headDir.z) * DEGREES
  const pitch = Math.asin(withinOne(headDir.y)) * DEGREES
  const side = leftIf(yaw > 0)
  const phrases: string[] = []
  if (Math.abs(yaw) > 55) phrases.push(`turned sharply toward the figure's own ${side}`)
  else if (Math.abs(yaw) > 18) phrases.push(`turned toward the figure's own ${side}`)
  if (pitch > 17) phrases.push('chin lifted, looking upward')
  else if (pitch < -17) phrases.push('lowered, looking down')
  return phrases.length > 0
    ? joinClauses(`The head is ${phrases.join(' and ')}`)
    : 'The head faces straight along the direction the body faces.'
}

function leftIf(isLeft: boolean): 'left' | 'right' {
  return isLeft ? 'left' : 'right'
}

/**
 * Rounding can push a cosine or sine slightly past 1, where acos and asin give NaN.
 */
function withinOne(value: number): number {
  return Math.min(1, Math.max(-1, value))
}
