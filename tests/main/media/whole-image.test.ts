import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { isWholeImage } from '#main/media/whole-image.ts'

const layers = '<rect width="9" height="9" filter="url(#blur)"/>'.repeat(60)
const drawing = Buffer.from(
  `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600">
     <filter id="blur"><feGaussianBlur stdDeviation="40"/></filter>${layers}</svg>`,
)

test('a drawing is whole when it can be drawn, and not when its end is missing', async () => {
  const remark = Buffer.concat([drawing, Buffer.from('<!-- drawn by a model -->\n')])
  const half = drawing.subarray(0, drawing.length / 2)
  assert.deepEqual(await Promise.all([drawing, remark, half].map(isWholeImage)), [true, true, false])
})

test('a drawing that takes too long to draw is not taken for a torn one, which nobody keeps', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const answer = isWholeImage(drawing)
  await nextTurn()
  t.mock.timers.tick(30_000)
  assert.equal(await answer, true)
})
