import {
  BRAND_MIN_BALANCE_CENTS,
  INSUFFICIENT_BRAND_BALANCE,
  INSUFFICIENT_IMAGE_BALANCE,
} from '#shared/account/spend-limits.ts'
import { recordAccountBalance } from '#main/core/account/account-balance.ts'
import { fetchOpenRouterCreditsUsd } from '#main/core/openrouter/openrouter-account.ts'
import { getActiveOpenRouterKey } from '#main/core/account/openrouter-keys.ts'

/**
 * Refuses brand work that the account can't pay. With `imageCents` only pictures of that price are ordered. The pages
 * know the two codes and show their own words for them.
 */
export async function assertBrandBalance(imageCents?: number): Promise<void> {
  const key = getActiveOpenRouterKey()
  // Without an account the work itself says so.
  if (!key) return
  const usd = await fetchOpenRouterCreditsUsd(key).catch(() => null)
  if (usd === null) return
  recordAccountBalance(key, usd)
  const neededCents = imageCents === undefined ? BRAND_MIN_BALANCE_CENTS : Math.max(1, imageCents)
  if (usd >= neededCents / 100) return
  throw new Error(imageCents === undefined ? INSUFFICIENT_BRAND_BALANCE : INSUFFICIENT_IMAGE_BALANCE)
}

export const NO_API_KEY = 'No OpenRouter API key selected.'

/** Asked before anything is changed on a brand for work that couldn't be paid. */
export function requireApiKey(): void {
  if (!getActiveOpenRouterKey()) throw new Error(NO_API_KEY)
}
