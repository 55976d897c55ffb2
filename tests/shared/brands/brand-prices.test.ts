/*
 * Checks the prices in cents of drawing pictures again and of a whole build, from a small
 * catalogue with one disabled model. Expected sums are written as their parts, so a failing number
 * can be traced to a step. The model prices differ from each other, so a mix-up of models shows in
 * the sum.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { brandPrices, firstBuildRange } from '#shared/brands/brand-prices.ts'
import { moodImage } from '../../support/brands.ts'

const model = (id: string, estimatedPriceCents: number, isEnabled = true) => ({
  id,
  estimatedPriceCents,
  isEnabled,
  resolution: null,
  supportedParameters: null,
})
const models = {
  catalogue: [model('best', 17), model('quick', 7), model('off', 3, false)],
  logoModel: model('vector', 8),
  batchModelIds: ['best', 'best', 'quick', 'quick'],
  patternShotModelId: 'best',
}
const prices = brandPrices(models)
/**
 * The four batch models cost 48 together and count three times, 144, plus 20: 164.
 */
const BOARD = 3 * (17 + 17 + 7 + 7) + 20

test('pictures drawn again cost what their models do, the brand in words, and their references once', () => {
  const plain = { useLogo: false }
  const moodImages = [
    moodImage('plain', { model: 'quick', ...plain }),
    moodImage('logo', { model: 'quick', useLogo: true }),
    moodImage('chair', {
      model: 'quick',
      referenceFileNames: ['chair.png'],
      logoReferenceFileName: null,
      ...plain,
    }),
    moodImage('off', { model: 'off', ...plain }),
  ]
  const redo = (...wanted: { id: string; modelId?: string }[]) =>
    prices.redo({ logoFileName: 'logo.png', moodImages }, wanted)
  assert.equal(redo({ id: 'plain' }), 7 + 2)
  assert.equal(redo({ id: 'plain', modelId: 'best' }), 17 + 2)
  assert.equal(redo({ id: 'logo' }), 7 + 2 + 5)
  // Both pictures send a reference, yet 2 and 5 are added once for the whole order: 21.
  assert.equal(redo({ id: 'logo' }, { id: 'chair' }), 7 + 7 + 2 + 5)
  // Billed at the 17 of best, not at the 3 of the disabled model.
  assert.equal(redo({ id: 'off' }), 17 + 2, 'another model takes over from one that was switched off')
  assert.equal(redo({ id: 'gone' }), null)
})

test('a new build costs what its steps do: a logo stays, patterns are shown when there will be some', () => {
  // The four cases come to 170, 197, 211 and 217. Defaults replace only undefined, so the null of
  // the case without a logo survives.
  for (const { logoFileName = 'logo.png', patternMode = null, patternSelection = null, cents } of [
    { cents: 6 + BOARD },
    { logoFileName: null, cents: 6 + 3 * 8 + 3 + BOARD },
    { patternSelection: ['waves'], cents: 6 + BOARD + 41 },
    { patternMode: 'suggest' as const, cents: 6 + 6 + BOARD + 41 },
  ]) {
    assert.equal(prices.newBuild({ logoFileName, patternMode, patternSelection }), cents)
  }
})

test('a first build costs between photographs around a logo and drawings with a logo and patterns', () => {
  // 170 is 6 plus the board of 164, and the upper end of 304 is rounded up to 310.
  assert.deepEqual(firstBuildRange(models), { min: 170, max: 310 }, 'for 170 and 304')
  assert.equal(firstBuildRange({ ...models, catalogue: [] }), null)
})
