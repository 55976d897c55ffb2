/*
 * Feeds stored figure data in older, partial and damaged shapes to the normalizer, which should
 * return complete data instead of throwing. The last test takes the other end of the path, the
 * prompt text made from a pose.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { posePromptBlock } from '#shared/poser/pose-prompt.ts'
import { defaultReposerData, normalizeReposerData } from '#shared/poser/reposer-data.ts'

test('stored figures of every age and state can be opened', () => {
  const pose = { rot: { elbowL: { x: -1 } }, yaw: '0.5' }
  const read = normalizeReposerData({
    mode: 'HAND',
    simple: pose,
    fov: '50',
    zoom: 'near',
    camera: { x: 1, y: 1, z: 1 },
    light: { azimuth: 20 },
  })
  // The old 'simple' pose is read as the person, numeric strings become numbers, and 'near' gives
  // way to the zoom default of 1. Missing axes are filled with 0.
  assert.deepEqual(
    [read.mode, read.person?.rot, read.person?.yaw, read.fov, read.zoom, read.light],
    ['person', { elbowL: { x: -1, y: 0, z: 0 } }, 0.5, 50, 1, { azimuth: 20, elevation: 55 }],
  )
  assert.deepEqual(read.camera, { x: 1, y: 1, z: 1 })
  for (const damaged of [null, 'sit', [], { person: 'sit', hand: 3, camera: { x: 1 }, light: null }]) {
    assert.deepEqual(normalizeReposerData(damaged), defaultReposerData())
  }
})

test('a damaged hand is relaxed where nothing is known, and bends no joint too far', () => {
  const { hand } = normalizeReposerData({
    hand: { side: 'L', fingers: { thumb: { curl: -9 }, index: { curl: 7, spread: NaN } } },
  })
  // A curl of -9 stops at -0.14 and one of 7 at 1. The missing thumb spread becomes 0.25, the NaN
  // one 0.
  assert.deepEqual(hand?.fingers.thumb, { curl: -0.14, spread: 0.25 })
  assert.deepEqual(hand?.fingers.index, { curl: 1, spread: 0 })
  assert.deepEqual([hand?.fingers.ring.curl, hand?.side, hand?.wrist], [0.42, 'L', { x: 0, y: 0, z: 0 }])
})

test('a pose without a picture still says what to draw', () => {
  const [first, description, last] = posePromptBlock({
    mode: 'hand',
    referenceIndex: null,
    description: '',
  }).split('\n')
  assert.deepEqual([first, description], ['HAND POSE. Place the subject in exactly this pose.', ''])
  assert.match(last ?? '', /^Render a real human hand/)
})
