/*
 * Checks two helpers by their results: the width of a drawer in percent, and a count of bytes as
 * text.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { clampWidth, dragWidth } from '#interface/base/drawer-width.ts'
import { formatBytes } from '#interface/base/format-bytes.ts'

test('a drawer keeps within its bounds, however far it is dragged', () => {
  const bounds = { min: 30, max: 80 }
  assert.equal(clampWidth(95, bounds), 80)
  // What isn't a number becomes the minimum; bounds that aren't numbers are replaced, and 10 then
  // ends at 30.
  assert.equal(clampWidth('wide', bounds), 30)
  assert.equal(clampWidth(10, { min: Number.NaN, max: Number.NaN }), 30)
  // 100 of 1000 pixels are 10 percent, so 50 becomes 60.
  assert.deepEqual(dragWidth(50, 100, 1000, bounds), { widthPct: 60, overshootPx: 0 })

  const beyond = dragWidth(50, 100_000, 1000, bounds)
  assert.equal(beyond.widthPct, 80)
  // The overshoot is damped: even 100,000 pixels leave it below 120.
  assert.ok(beyond.overshootPx > 100 && beyond.overshootPx < 120)
  assert.ok(dragWidth(50, -300, 1000, bounds).overshootPx < 0)
})

test('sizes read as people write them', () => {
  // 1536 / 1024 is 1.5. GB is the largest unit, so 5 * 1024 GB isn't shortened further.
  const cases: [bytes: number, text: string][] = [
    [0, '0 B'],
    [-1, '0 B'],
    [1023, '1023 B'],
    [1024, '1 KB'],
    [1536, '1.5 KB'],
    [1_048_576, '1 MB'],
    [5 * 1024 ** 4, '5120 GB'],
  ]
  for (const [bytes, text] of cases) assert.equal(formatBytes(bytes), text)
})
