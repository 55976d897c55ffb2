import { type CreditsGauge, recordCreditsSample } from './credits-gauge.ts'
import { getActiveOpenRouterKey } from './openrouter-keys.ts'
import { recordKnownBalanceUsd } from './spend-guard.ts'

/** Remembers for the spend guard and the balance ring what the service said of the account with this key. */
export function recordAccountBalance(key: string, usd: number): CreditsGauge {
  // The user may have switched accounts while the balance was on its way.
  if (getActiveOpenRouterKey() !== key) throw new Error('The active account changed during refresh.')
  recordKnownBalanceUsd(usd)
  return recordCreditsSample(usd)
}
