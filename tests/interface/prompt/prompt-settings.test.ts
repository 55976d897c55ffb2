/*
 * Checks how wished settings are fitted to what a model offers, and how loose values are brought
 * into range.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { normalizeAspectRatio, normalizeRunCount } from '#shared/prompt/prompt-settings.ts'
import { promptCapabilities } from '#interface/prompt/prompt-capabilities.ts'

const model = (offered: Record<string, string[]>) =>
  ({
    supportedParameters: Object.fromEntries(
      Object.entries(offered).map(([name, values]) => [name, { values }]),
    ),
  }) as unknown as AdminModel

test('a wish that the model cannot honour stays a wish, and the model gets what it offers', () => {
  // The wish is 2K and high throughout. A resolution that is missing is replaced by one on offer,
  // 4K or 1K, whereas high against low and medium gives null, not a neighbour.
  const cases: [offered: Record<string, string[]>, resolution: string | null, quality: string | null][] = [
    [{}, null, null],
    [{ resolution: ['4K'], quality: ['low', 'medium'] }, '4K', null],
    [{ resolution: ['4K', '1K'], quality: ['auto', 'high'] }, '1K', 'high'],
  ]
  for (const [offered, resolution, quality] of cases) {
    const sent = promptCapabilities(model(offered), { resolution: '2K', quality: 'high' })
    assert.deepEqual([sent.resolution, sent.quality], [resolution, quality])
  }
})

test('settings from a menu or a stored canvas always end up in range', () => {
  // Fractions are cut, 9 comes down to 4, and both -1 and a word end at 1; a menu option is read
  // by its value.
  const counts = [
    ['2.7', 2],
    [9, 4],
    ['many', 1],
    [{ value: 3 }, 3],
    [-1, 1],
  ] as const
  for (const [value, count] of counts) assert.equal(normalizeRunCount(value), count)
  assert.equal(normalizeAspectRatio({ label: 'Wide', value: '16:9' }), '16:9')
  assert.equal(normalizeAspectRatio('21:9'), '1:1')
})
