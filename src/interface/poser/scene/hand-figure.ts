/*
 * Keeps one hand's pose together with the nodes that show it, and offers both as a PoseFigure.
 * Pulls on a digit or the wrist compute a new pose, and it goes through apply like a pose from
 * outside, so pose and nodes stay in step. The description is measured from the nodes in the
 * world, not only read from the pose.
 */
import { type Camera, Object3D, Quaternion, Vector3 } from 'three'
import {
  defaultHandPose,
  type DigitKey,
  FINGER_COLORS,
  HAND_DIGITS,
  type HandPose,
} from '#shared/poser/hand-pose.ts'
import { describeHand, type HandFacts } from '../describe-hand.ts'
import { CAMERA_TARGET } from '../pose-camera.ts'
import { buildHand, type HandBody, WRIST_GRIP } from './hand-body.ts'
import { solveDigit, turnWrist } from './hand-solvers.ts'
import type { PoseFigure } from './pose-figure.ts'
import { type Aim, followPointer, type Pull } from './pulling.ts'
import { disposeOf } from './shapes.ts'

/** A single hand whose fingers can be told apart by their colours. */
export function createHandFigure(): PoseFigure {
  // The wrist turn is set on this outer node, which stays when the body inside it is replaced.
  const object = new Object3D()
  object.position.set(CAMERA_TARGET.x, CAMERA_TARGET.y, CAMERA_TARGET.z)
  let pose = defaultHandPose()
  let body = buildHand(sideSign(pose))
  object.add(body.object)

  /** The other hand is built anew: it is a mirror image, not the same one turned round. */
  function apply(changed: HandPose): void {
    // Has to come before pose is overwritten, as it compares the old side with the new one.
    if (changed.side !== pose.side) {
      disposeOf(body.object)
      body = buildHand(sideSign(changed))
      object.add(body.object)
    }
    pose = changed
    applyHandPose(object, body, pose)
  }

  function grabDigit(key: DigitKey, aim: Aim): Pull | null {
    const nodes = body.digits[key]
    const follow = followPointer(placeOf(nodes.tip), aim, { onCurve: true })
    if (!follow) return null
    // The digit as it was when grabbed. Each move is solved from it, not from the previous result.
    const grabbed = pose.fingers[key]
    return (now) => {
      const target = follow(now, placeOf(nodes.tip))
      // Without a target the pose stays as it was, and the pull goes on.
      if (!target) return
      const solved = solveDigit(nodes, grabbed, sideSign(pose), target)
      apply({ ...pose, fingers: { ...pose.fingers, [key]: solved } })
    }
  }

  function grabWrist({ x, y }: Aim): Pull {
    // The wrist turns by steps: pointer positions 10, 14 and 15 give 4, then 1. Without the update
    // below, earlier movement would be counted again.
    let last = { x, y }
    return (now) => {
      const wrist = turnWrist(object, now.camera, now.x - last.x, now.y - last.y, sideSign(pose))
      last = { x: now.x, y: now.y }
      apply({ ...pose, wrist })
    }
  }

  return {
    object,
    read: () => ({ hand: pose }),
    apply: ({ hand }) => apply(hand ?? defaultHandPose()),
    // Asked for anew on each call, because a change of side replaces the body. The same goes for
    // the tips that the handles follow.
    grips: () => body.grips,
    handles: HAND_DIGITS.map(({ key }) => ({
      grip: key,
      color: FINGER_COLORS[key],
      size: 1,
      follows: () => body.digits[key].tip,
    })),
    // The body labels its grips with the wrist or a digit key, so whatever is not the wrist can be
    // taken as a digit.
    grab: (grip, aim) => (grip === WRIST_GRIP ? grabWrist(aim) : grabDigit(grip as DigitKey, aim)),
    describe: (camera) => describeHand(handFacts(object, body, pose, camera)),
  }
}

/** The measures are those of a left hand: palm to the front, fingers up, thumb on the left. A right one mirrors them. */
function sideSign({ side }: HandPose): 1 | -1 {
  return side === 'L' ? 1 : -1
}

function applyHandPose(object: Object3D, { digits }: HandBody, pose: HandPose): void {
  const side = sideSign(pose)
  const { x, y, z } = pose.wrist
  object.rotation.set(x, y * side, z * side)
  for (const { digit, pivot, joints } of Object.values(digits)) {
    const { curl, spread } = pose.fingers[digit.key]
    // With a rest of 0.1, a range of 0.4 and a spread of 0.5 the pivot turns by 0.3, or -0.3 on
    // the mirrored hand. Curl needs no sign, as it turns about x.
    pivot.rotation.z = side * (digit.restSpread + spread * digit.spreadRange)
    for (const [at, joint] of joints.entries()) joint.rotation.x = curl * (digit.curl[at] ?? 0)
  }
}

function handFacts(object: Object3D, { digits }: HandBody, pose: HandPose, camera: Camera): HandFacts {
  const turn = object.getWorldQuaternion(new Quaternion())
  const pointing = (x: number, y: number, z: number) => new Vector3(x, y, z).applyQuaternion(turn)
  // Of length 1, like the directions it is compared with, so the results run from -1 to 1, with 0
  // for edge-on.
  const toCamera = camera.getWorldPosition(new Vector3()).sub(placeOf(object)).normalize()
  // Brings a direction into the camera's own axes. Fingers pointing at the lens leave x and y near
  // 0.
  const view = camera.getWorldQuaternion(new Quaternion()).invert()
  // The unit of the gap: tips 0.03 apart with an index finger of 0.1 give 0.3, close enough for a
  // pinch.
  const indexLength = digits.index.digit.bones.reduce((sum, bone) => sum + bone, 0)
  return {
    side: pose.side,
    fingers: pose.fingers,
    palmToCamera: pointing(0, 0, 1).dot(toCamera),
    thumbEdgeToCamera: pointing(-sideSign(pose), 0, 0).dot(toCamera),
    fingerAxisInFrame: pointing(0, 1, 0).applyQuaternion(view),
    thumbIndexGap: placeOf(digits.thumb.tip).distanceTo(placeOf(digits.index.tip)) / indexLength,
  }
}

/**
 * getWorldPosition brings the matrices of the part and its parents up to date first, so a pose
 * just applied counts before anything is drawn.
 */
function placeOf(part: Object3D): Vector3 {
  return part.getWorldPosition(new Vector3())
}
