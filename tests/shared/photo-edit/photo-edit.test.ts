/*
 * Checks how a photo edit request is validated before it reaches a model. The canvas is normalized
 * first, because the regions are then read against it: it can supply an instruction they lack or
 * make an empty list acceptable. Coordinates are fractions of the whole, from 0 to 1. Bad geometry
 * is clamped where a sensible value exists and otherwise refused with an exact message. The number
 * of images finally decides which models qualify.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import {
  normalizePhotoEditFrame,
  normalizePhotoEditRegions,
  photoEditImageCount,
  photoEditModelAllowed,
  photoEditReferences,
} from '#shared/photo-edit/photo-edit.ts'

const box = { x: 0.1, y: 0.1, w: 0.2, h: 0.2 }
/**
 * Half as wide as the whole and at full height. It leaves fill off, which matters for the empty
 * list further down.
 */
const frame = normalizePhotoEditFrame({ x: 0.25, y: 0, w: 0.5, h: 1 })

test('a canvas keeps the photo inside it, and one of the same size is none', () => {
  assert.equal(normalizePhotoEditFrame({ x: 0, y: 0, w: 1, h: 1 }), null)
  // The height is raised to the minimum of 0.1, and x is pulled back to 1 - 0.5 = 0.5 so that the
  // right edge stays inside.
  assert.deepEqual(normalizePhotoEditFrame({ x: 0.95, y: 0, w: 0.5, h: 0.05 }), {
    x: 0.5,
    y: 0,
    w: 0.5,
    h: 0.1,
    fill: false,
  })
  assert.equal(normalizePhotoEditFrame({ ...box, instruction: 'a'.repeat(2500) })?.instruction?.length, 2000)
})

test('regions of one group share what its first one says', () => {
  const regions = normalizePhotoEditRegions(
    [
      { ...box, group: 2, instruction: ' a red door ', reference: 'door.png' },
      { ...box, group: 2, instruction: 'something else', invert: true },
      {
        points: [
          [1.2, -0.1],
          [0.5, 0.5],
          [0.4, 0],
        ],
        reference: 'door.png',
      },
    ],
    null,
  )
  // The second region loses its own words and its invert flag to the first. The third names
  // neither a group nor words, yet ends up in group 2, whose reference it shares.
  assert.deepEqual(
    regions.map(({ instruction, group, reference, invert }) => [instruction, group, reference, invert]),
    [
      ['a red door', 2, 'door.png', undefined],
      ['a red door', 2, 'door.png', undefined],
      ['a red door', 2, 'door.png', undefined],
    ],
  )
  // The point (1.2, -0.1) is clamped to (1, 0) before the bounds are taken, so x runs from 0.4 to
  // 1 and the width is 0.6.
  assert.deepEqual([regions[2]?.points?.[0], regions[2]?.x, regions[2]?.w], [[1, 0], 0.4, 0.6])
  assert.deepEqual(photoEditReferences(regions), [{ fileName: 'door.png', groups: [2] }])
  assert.equal(photoEditImageCount(regions), 3)
})

test('a region without words says what it is for, or is refused', () => {
  // The default canvas applies only to undefined, so passing null really tests a request without
  // one.
  const instructionOf = (region: object, canvas = frame) =>
    normalizePhotoEditRegions([{ ...box, ...region }], canvas)[0]?.instruction
  assert.match(instructionOf({ reference: 'a.png' }, null) ?? '', /reference shows/)
  assert.match(instructionOf({}) ?? '', /empty canvas/)

  // A bare box is refused only without a canvas, since a canvas would give it words. A lasso needs
  // more than two points, a numeric string is no coordinate, and a blank reference is an error
  // instead of counting as absent.
  const refused: [what: unknown[], canvas: typeof frame, message: string][] = [
    [[], null, 'Invalid region count.'],
    [[], frame, 'Select the empty space to fill.'],
    [[box], null, 'Invalid region instruction.'],
    [[{ ...box, w: 0.004, instruction: 'x' }], null, 'Region is too small.'],
    [[{ ...box, group: 5, instruction: 'x' }], null, 'Invalid region colour.'],
    [
      [
        {
          points: [
            [0, 0],
            [1, 1],
          ],
          instruction: 'x',
        },
      ],
      null,
      'Invalid lasso.',
    ],
    [[{ ...box, x: '0', instruction: 'x' }], null, 'Invalid region coordinates.'],
    [[{ ...box, reference: ' ', instruction: 'x' }], null, 'Invalid region reference.'],
  ]
  for (const [regions, canvas, message] of refused) {
    assert.throws(() => normalizePhotoEditRegions(regions, canvas), { message })
  }
  // With fill on, the canvas itself is the task, so no region is needed.
  assert.deepEqual(normalizePhotoEditRegions([], frame && { ...frame, fill: true }), [])
})

test('a model edits only when it takes all the images', () => {
  const model = (references?: object) => ({
    isEnabled: true,
    supportedParameters: references ? { input_references: { type: 'range', ...references } } : {},
  })
  // Three images don't fit a maximum of 2. A parameter without a maximum sets no limit, but a
  // model that doesn't list the parameter takes no images.
  const allowed = [model({ max: 2 }), model({ max: 3 }), model({}), model()].map((one) =>
    photoEditModelAllowed(one, 3),
  )
  assert.deepEqual(allowed, [false, true, true, false])
})
