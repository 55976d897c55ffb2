/*
 * Checks how lens, zoom and camera distance depend on each other, and how many pixels a picture
 * gets. The distance is measured from the point the camera looks at.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { defaultReposerData } from '#shared/poser/reposer-data.ts'
import { CAMERA_TARGET, type SeenData, withCamera, withFov, withZoom } from '#interface/poser/pose-camera.ts'
import { pictureSize } from '#interface/poser/picture-size.ts'

const distance = ({ camera: { x, y, z } }: SeenData) => Math.hypot(x, y - CAMERA_TARGET.y, z)
const near = (actual: number, expected: number) =>
  assert.ok(Math.abs(actual - expected) < 0.005, `${actual} instead of ${expected}`)

test('another lens shows the figure as large as before', () => {
  const seen = withCamera(defaultReposerData())
  near(distance(seen), 3.4)
  const wide = withFov(seen, 90)
  // The distance follows the tangent of half the angle: tan 22.5° / tan 45° = 0.414.
  near(distance(wide) / distance(seen), 0.414)
  // The zoom is read from where the camera was left.
  near(withCamera(wide).zoom, 1)
  near(distance(withZoom(wide, 2)), distance(wide) / 2)
})

test('lens and zoom that make no sense are replaced by the usual ones', () => {
  const read = (changes: object) => {
    const { fov, zoom } = withCamera({ ...defaultReposerData(), ...changes })
    return [fov, zoom]
  }
  assert.deepEqual(read({ fov: 200, zoom: -1 }), [140, 1])
  assert.deepEqual(read({ fov: 0, zoom: 0 }), [45, 1])
  // A camera in its own target has no direction and no distance, yet a usable view must come out,
  // with the zoom held at 2.5.
  assert.deepEqual(read({ camera: CAMERA_TARGET, zoom: 9 }), [45, 2.5])
})

test('pictures are sharp on fine screens, as long as they are small enough to be drawn quickly', () => {
  // A ratio of 3 is drawn at twice the size only, a large canvas is not enlarged, and an empty one
  // keeps one pixel.
  const sizes = [
    [400, 400, 3],
    [3840, 2160, 2],
    [0, 0, 0],
  ].map(([width = 0, height = 0, ratio = 0]) => Object.values(pictureSize({ width, height }, ratio)))
  assert.deepEqual(sizes, [
    [800, 800],
    [3840, 2160],
    [1, 1],
  ])
})
