/*
 * Checks how a catalogue price is scaled to the wished resolution. Each step above the catalogue's
 * resolution multiplies the price by 1.5, and a step below it takes nothing off.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { picturePriceCents } from '#shared/generation/picture-price.ts'

test('a picture costs what its resolution costs, and never less than the catalogue says', () => {
  const all = ['1K', '2K', '4K']
  // From 8 cents at 1K, 2K costs 8 × 1.5 = 12 and 4K costs 12 × 1.5 = 18. Defaults replace only
  // undefined, so a catalogue of null reaches the function as null and is then priced like 1K.
  for (const { catalogue = '1K', offered = all, wished, cents } of [
    { wished: '2K', cents: 12 },
    { wished: '4K', cents: 18 },
    { wished: null, cents: 8 },
    { catalogue: '2K', wished: '1K', cents: 8 },
    { catalogue: '2K', wished: '4K', cents: 12 },
    // The catalogue doesn't say what its price is for.
    { catalogue: null, wished: '2K', cents: 12 },
    // The model isn't sent any.
    { offered: [], wished: '4K', cents: 8 },
  ]) {
    const supportedParameters = { resolution: { values: offered } }
    const model = { resolution: catalogue, estimatedPriceCents: 8, supportedParameters }
    assert.equal(picturePriceCents(model, wished), cents, `${catalogue}, ${wished}`)
  }
  assert.equal(picturePriceCents(null), null)
})
