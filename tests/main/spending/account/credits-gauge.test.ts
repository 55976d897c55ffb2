/*
 * Checks how the credits gauge sets its full scale from successive balances, and that clearing it
 * forgets both values.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import {
  clearCreditsGauge,
  readCreditsGauge,
  recordCreditsSample,
} from '#main/spending/account/credits-gauge.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
migrateAppSettings()

test("the gauge's full scale is the balance after the last top-up", () => {
  // A falling balance keeps the scale: 7 and 4 stay on 10. Any rise counts as a top-up, so 6 after
  // 4 resets the scale to 6, although 6 is below the old one.
  const samples: [balance: number, scale: number][] = [
    [10, 10],
    [7, 10],
    [4, 10],
    [6, 6],
    [30, 30],
  ]
  for (const [balance, scale] of samples) assert.equal(recordCreditsSample(balance).maxUsd, scale)
  assert.equal(readCreditsGauge()?.balanceUsd, 30)
  clearCreditsGauge()
  assert.equal(readCreditsGauge(), null)
  assert.equal(recordCreditsSample(5).maxUsd, 5)
})
