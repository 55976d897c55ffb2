/*
 * Checks that `isWholeImage` judges a drawing by its end without drawing it: complete, followed by
 * a comment, and cut in half.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isWholeImage } from '#main/media/whole-image.ts'

/** So blurred that a computer draws it for minutes. */
const layers = '<rect width="9" height="9" filter="url(#blur)"/>'.repeat(60)
const drawing = Buffer.from(
  `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600">
     <filter id="blur"><feGaussianBlur stdDeviation="40"/></filter>${layers}</svg>`,
)

test('a drawing is whole when its end is there, however long it would take to draw', async () => {
  const remark = Buffer.concat([drawing, Buffer.from('<!-- drawn by a model -->\n')])
  // The first half has lost the closing `</svg>`, so it alone must come out as false.
  const half = drawing.subarray(0, drawing.length / 2)
  assert.deepEqual(await Promise.all([drawing, remark, half].map(isWholeImage)), [true, true, false])
})
