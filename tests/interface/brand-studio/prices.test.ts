/*
 * Checks that newBuildCents adds up just the steps a new build will run.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'

Object.assign(globalThis, { window: { appBridge: {} } })
const { newBuildCents } = await import('#interface/brand-studio/use-brand-prices.ts')

test('a new build costs what its steps do: a logo stays, patterns are shown when there will be some', () => {
  const prices = { board: 135, logos: 24, patternShots: 34 }
  // By default a logo exists and patterns are off: 6 + 135 = 141. Suggested patterns add 6 and
  // their shots 34, which makes 181.
  for (const { logoFileName = 'logo.png', patternMode = null, patternSelection = null, cents } of [
    { cents: 6 + 135 },
    { logoFileName: null, cents: 6 + 24 + 135 },
    { patternSelection: ['waves'], cents: 6 + 135 + 34 },
    { patternMode: 'suggest' as const, cents: 6 + 6 + 135 + 34 },
  ]) {
    assert.equal(newBuildCents({ logoFileName, patternMode, patternSelection }, prices), cents)
  }
})
