import { type Camera, Plane, type Ray, Vector3 } from 'three'

/** Where the pointer is, as seen through the camera. */
export interface Aim {
  ray: Ray
  camera: Camera
  shiftKey: boolean
  /** In pixels of the screen. */
  x: number
  y: number
}

/** Moves what was grabbed to where the pointer is now. */
export type Pull = (aim: Aim) => void

const UP = new Vector3(0, 1, 0)
/** Seen flatter than this, a plane would run away from the pointer. */
const FLATTEST_VIEW = Math.sin(Math.PI / 9)

/**
 * The point that a pulled thing should go to. It keeps its distance from the camera or, with Shift, its height. What
 * moves `onCurve` changes that by itself. Null when the pointer shows beside the world.
 */
export function followPointer(
  start: Vector3,
  from: Aim,
  { onCurve = false } = {},
): ((aim: Aim, now: Vector3) => Vector3 | null) | null {
  let { shiftKey } = from
  let onPlane = pullPlane(start, from)
  const grabbed = onPlane(from)
  if (!grabbed) return null
  let offset = start.clone().sub(grabbed)

  return (aim, now) => {
    if (aim.shiftKey !== shiftKey) {
      shiftKey = aim.shiftKey
      onPlane = pullPlane(now, aim)
      offset = now.clone().sub(onPlane(aim) ?? now)
    } else if (onCurve) onPlane = pullPlane(now, aim)
    return onPlane(aim)?.add(offset) ?? null
  }
}

function pullPlane(through: Vector3, aim: Aim): (aim: Aim) => Vector3 | null {
  const normal = aim.shiftKey ? UP : aim.camera.getWorldDirection(new Vector3()).negate()
  return pointsOfPlane(normal, through, aim)
}

/** Finds what the pointer shows on a plane, which may also be seen from its edge. */
export function pointsOfPlane(
  normal: Vector3,
  through: Vector3,
  { camera }: Aim,
): (aim: Aim) => Vector3 | null {
  const plane = new Plane().setFromNormalAndCoplanarPoint(normal, through)
  const toCamera = camera.getWorldDirection(new Vector3()).negate()
  const facing = normal.dot(toCamera)
  if (Math.abs(facing) >= FLATTEST_VIEW) return ({ ray }) => ray.intersectPlane(plane, new Vector3())

  const tilted = normal.clone().multiplyScalar(facing < 0 ? -1 : 1)
  tilted.addScaledVector(toCamera.projectOnPlane(normal).normalize(), Math.tan(Math.PI / 9)).normalize()
  const readable = new Plane().setFromNormalAndCoplanarPoint(tilted, through)
  return ({ ray }) => {
    const point = ray.intersectPlane(readable, new Vector3())
    return point && plane.projectPoint(point, new Vector3())
  }
}
