import type { CreditsResult } from '#bridge/credits.ts'
import { fetchSpendableUsd, type SpendableUsd } from '#main/spending/openrouter/openrouter-account.ts'
import { failure } from '#shared/failures.ts'
import { clearCreditsGauge, recordCreditsSample } from './credits-gauge.ts'
import { getActiveOpenRouterKey } from './openrouter-keys.ts'
import { recordKnownBalance } from './spend-guard.ts'

/** Reads what the active key may still spend and remembers it for the spend guard and the balance ring. */
export async function refreshAccountCredits(): Promise<CreditsResult> {
  const key = getActiveOpenRouterKey()
  if (!key) {
    recordKnownBalance(null)
    return { ok: true, kind: 'disconnected' }
  }
  const spendable = await fetchSpendableUsd(key)
  // The user may have switched accounts while the balance was on its way.
  if (getActiveOpenRouterKey() !== key) throw failure('errors.key.changed')
  return recordSpendable(spendable)
}

function recordSpendable(spendable: SpendableUsd | null): CreditsResult {
  recordKnownBalance(spendable)
  if (!spendable) {
    clearCreditsGauge()
    return { ok: true, kind: 'unknown' }
  }
  const { usd, of } = spendable
  const { maxUsd } = recordCreditsSample(usd)
  return { ok: true, kind: 'balance', usd, maxUsd, ...(of === 'key' && { keyLimit: true }) }
}
