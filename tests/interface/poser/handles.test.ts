/*
 * Checks which handle a pointer takes when several lie close together or behind each other. The
 * handles are placed in the world, a camera looks at them from z = 3, and rays through chosen
 * points stand for the pointer.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { Object3D, PerspectiveCamera, Raycaster, Vector2, Vector3 } from 'three'
import { createPoseHandles } from '#interface/poser/scene/pose-handles.ts'

test('where handles crowd, the pointer takes the one that people see there', () => {
  const camera = new PerspectiveCamera(45, 1, 0.1, 100)
  camera.position.z = 3
  // Projecting uses the inverse of the camera's world matrix, which does not follow a changed
  // position by itself.
  camera.updateMatrixWorld()
  const handle = (grip: string, x: number, z: number) => {
    const place = new Object3D()
    place.position.set(x, 0, z)
    return { grip, color: 0, size: 1, follows: () => place }
  }
  // The pointer is near them: their dots have a radius of 0.03 in this distance, and can be taken from 0.08.
  const { gripAt, update } = createPoseHandles([
    handle('behind', 0, 0),
    handle('before', 0.05, 0.3),
    handle('beside', 0.15, 0),
    handle('hidden', 0.15, -0.5),
  ])
  update(camera, null, () => 0)

  const gripSeenAt = (x: number) => {
    const { x: across } = new Vector3(x, 0, 0).project(camera)
    const caster = new Raycaster()
    caster.setFromCamera(new Vector2(across, 0), camera)
    return gripAt(caster.ray)
  }
  // Each x lies in the plane z = 0. The handle 'before' is nearer to the camera and appears there
  // at 0.05 * 3 / 2.7 = 0.056.
  for (const [x, grip] of [
    [0, 'behind'],
    [-0.06, 'behind'],
    // Both dots lie here.
    [0.028, 'before'],
    [0.055, 'before'],
    [0.15, 'beside'],
    [0.21, 'beside'],
    [0.3, null],
  ] as const) {
    assert.equal(gripSeenAt(x), grip, `at ${x}`)
  }
})
