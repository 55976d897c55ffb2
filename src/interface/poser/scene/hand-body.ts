/*
 * Builds the hand as a tree of three.js nodes: a wrist that carries forearm and palm, and for each
 * digit a chain of holder, axial, pivot and joints down to the tip. The shape is laid out once;
 * posing later means turning the pivots and joints that are handed back. Solid meshes are labelled
 * with what they move and gathered in one list, which buildDigit extends while the digits are
 * built.
 */
import { type Mesh, Object3D } from 'three'
import {
  type Digit,
  type DigitKey,
  FINGER_COLORS,
  HAND_DIGITS,
  HAND_DIMENSIONS,
} from '#shared/poser/hand-pose.ts'
import { MANNEQUIN_COLORS } from '#shared/poser/person-pose.ts'
import { addMesh, ball, ballShell, capsule, setGrip, shellMaterial, skin, tubeShell } from './shapes.ts'

/** Palm and forearm turn the hand. */
export const WRIST_GRIP = 'wrist'

const HAND = HAND_DIMENSIONS

/** A digit from the palm outward. */
export interface DigitNodes {
  digit: Digit
  /** Holds the pivot, and has the digit's own directions: y along it, z toward the palm. */
  axial: Object3D
  /** Turns the digit sideways. */
  pivot: Object3D
  /**
   * One for each bone, each hanging from the end of the one before, so turning one carries along
   * all that follow.
   */
  joints: Object3D[]
  tip: Object3D
}

export interface HandBody {
  object: Object3D
  digits: Record<DigitKey, DigitNodes>
  /**
   * The solid meshes only; the shells around the palm are left out.
   */
  grips: Mesh[]
}

/** A hand with its back to -z and its fingers up. `side` is 1 for a right one, -1 for its mirror image. */
export function buildHand(side: 1 | -1): HandBody {
  const object = new Object3D()
  const wrist = new Object3D()
  wrist.position.y = HAND.wristY
  object.add(wrist)
  // Squeezes width and depth but leaves y at 1, so the palm keeps its length.
  const flat = [HAND.palmWide, 1, HAND.palmFlat] as const
  const grey = skin(MANNEQUIN_COLORS.body)
  const tube = (radius: number, length: number) => capsule(radius, Math.max(length, 0.01), 8, 16)
  const grips = [
    addMesh(wrist, tube(HAND.forearmR, HAND.forearm), grey, [0, -HAND.forearm / 2 - 0.04, 0], [1, 1, 0.82]),
    addMesh(wrist, tube(HAND.palmR, HAND.palmLen), grey, [0, HAND.palmY, 0], flat),
    // The ball of the thumb.
    addMesh(wrist, ball(0.62 * HAND.palmR), grey, [-0.13 * side, HAND.palmY - 0.13, 0.03], [1, 1.25, 0.7]),
  ].map((mesh) => setGrip(mesh, WRIST_GRIP))

  const shell = shellMaterial()
  // Slightly larger than the palm, so that the shell lies outside it.
  const radius = 1.024 * HAND.palmR
  addMesh(wrist, tubeShell(radius, HAND.palmLen), shell, [0, HAND.palmY, 0], flat)
  for (const end of [-0.5, 0.5]) {
    addMesh(wrist, ballShell(radius), shell, [0, HAND.palmY + end * HAND.palmLen, 0], flat)
  }

  const digits = HAND_DIGITS.map((digit) => [digit.key, buildDigit(digit, side, wrist, grips)])
  return { object, digits: Object.fromEntries(digits) as HandBody['digits'], grips }
}

function buildDigit(digit: Digit, side: 1 | -1, wrist: Object3D, grips: Mesh[]): DigitNodes {
  const { origin, base, bones, key } = digit
  const material = skin(FINGER_COLORS[key], 0.58)
  const put = (...mesh: Parameters<typeof addMesh>) => grips.push(setGrip(addMesh(...mesh), key))

  // Mirroring across x flips the x position and the turns about y and z; a turn about x stays the
  // same.
  const holder = new Object3D()
  holder.position.set(origin.x * side, origin.y, origin.z)
  holder.rotation.set(base.x, base.y * side, base.z * side)
  const axial = new Object3D()
  axial.rotation.y = side * digit.axial
  const pivot = new Object3D()
  // In three.js, add returns the parent, so this nests pivot in axial, axial in holder and holder
  // in wrist.
  wrist.add(holder.add(axial.add(pivot)))

  // Moves outward with each bone: the next joint hangs from it, and after the last bone it is the
  // tip.
  let end = pivot
  const joints = bones.map((length, at) => {
    const joint = new Object3D()
    end.add(joint)
    // Each bone is thinner by a tenth of the first radius: 1, 0.9, 0.8.
    const radius = digit.radius * (1 - 0.1 * at)
    put(joint, ball((at === 0 ? 1.12 : 1.02) * radius), material)
    put(joint, capsule(radius, Math.max(length - radius, 0.01), 8, 16), material, [0, length / 2, 0])
    end = new Object3D()
    end.position.y = length
    joint.add(end)
    if (at === bones.length - 1) put(end, ball(0.95 * radius), material)
    return joint
  })
  return { digit, axial, pivot, joints, tip: end }
}
