/*
 * Joins the rig, the body around it and the pulls into the one object that the stage works with.
 * All its functions close over the same rig, so a pose that is applied or pulled is what `read`
 * and `describe` find next. Saved poses go in and out through the rig, while handles and facts are
 * taken from where its parts are at that moment.
 */
import { type Camera, Object3D, Quaternion, Vector3 } from 'three'
import { presetPose } from '#shared/poser/person-pose.ts'
import { describePose, type PoseFacts } from '../describe-pose.ts'
import { dressPerson } from './person-body.ts'
import { grabPerson, type PersonGrip } from './person-pulls.ts'
import {
  applyPersonPose,
  createPersonRig,
  type PartName,
  type PersonRig,
  placeOf,
  readPersonRig,
} from './person-rig.ts'
import type { HandleSpec, PoseFigure } from './pose-figure.ts'
import { createTurnRing } from './turn-ring.ts'

/** A mannequin whose limbs can be told apart by their colours. */
export function createPersonFigure(): PoseFigure {
  const rig = createPersonRig()
  const grips = dressPerson(rig)
  return {
    object: rig.root,
    read: () => ({ person: readPersonRig(rig) }),
    // Data without a person puts the figure into the standing preset instead of leaving the last
    // pose.
    apply: ({ person }) => applyPersonPose(rig, person ?? presetPose('stand')),
    createTurnRing: () => createTurnRing(rig.root),
    grips: () => grips,
    handles: handlesOf(rig),
    grab: (grip, aim, mirror) => grabPerson(rig, grip, aim, mirror),
    describe: (camera) => describePose(personFacts(rig, camera)),
  }
}

const HANDLE_LOOKS: [grip: PersonGrip, color: number, size: number][] = [
  ['head', 0x6366f1, 1],
  ['chest', 0x6366f1, 1],
  ['hips', 0xf59e0b, 1],
  ['handL', 0x16a34a, 1],
  ['handR', 0x16a34a, 1],
  ['footL', 0x2563eb, 1],
  ['footR', 0x2563eb, 1],
  ['elbowL', 0x86efac, 0.8],
  ['elbowR', 0x86efac, 0.8],
  ['kneeL', 0x93c5fd, 0.8],
  ['kneeR', 0x93c5fd, 0.8],
]

function handlesOf({ parts }: PersonRig): HandleSpec[] {
  // Each grip in the table is also the name of a part, so the handle can look up its joint
  // directly.
  return HANDLE_LOOKS.map(([grip, color, size]) => ({ grip, color, size, follows: () => parts[grip] }))
}

/** Everything as the figure sees it: from the ground below its hips, facing ahead. */
function personFacts(rig: PersonRig, camera: Camera): PoseFacts {
  // This frame is never added to the scene. It only converts places: its origin is on the ground
  // below the hips and its z axis points along the yaw, so the facts don't depend on where the
  // figure stands or faces.
  const frame = new Object3D()
  frame.position.set(rig.root.position.x, 0, rig.root.position.z)
  frame.rotation.y = rig.yaw
  const seen = (name: PartName) => frame.worldToLocal(placeOf(rig, name))

  const hips = seen('hips')
  const eye = frame.worldToLocal(camera.getWorldPosition(new Vector3())).sub(hips)
  // A direction must only be turned, not moved. That is why it goes through the inverse rotation
  // of the frame below and not through `worldToLocal`.
  const face = new Vector3(0, 0, 1).applyQuaternion(rig.parts.neck.getWorldQuaternion(new Quaternion()))
  // An azimuth of 0 means a camera straight ahead, and an eye as far to +x as ahead gives a
  // quarter of π. The elevation is 0 for an eye 0.4 above the hips.
  return {
    viewAzimuth: Math.atan2(eye.x, eye.z),
    viewElevation: Math.atan2(eye.y - 0.4, Math.hypot(eye.x, eye.z)),
    hips,
    chest: seen('chest'),
    head: seen('head'),
    headDir: face.applyQuaternion(frame.quaternion.clone().invert()),
    shoulderL: seen('shoulderL'),
    shoulderR: seen('shoulderR'),
    handL: seen('handL'),
    handR: seen('handR'),
    hipJointL: seen('hipL'),
    hipJointR: seen('hipR'),
    kneeL: seen('kneeL'),
    kneeR: seen('kneeR'),
    footL: seen('footL'),
    footR: seen('footR'),
  }
}
