import { refreshAccountCredits } from '#main/spending/account/account-balance.ts'
import { requireApiKey } from '#main/spending/account/openrouter-keys.ts'
import {
  BRAND_MIN_BALANCE_CENTS,
  INSUFFICIENT_BRAND_BALANCE,
  INSUFFICIENT_IMAGE_BALANCE,
  INSUFFICIENT_KEY_LIMIT,
} from '#shared/account/spend-limits.ts'
import { failureSentence } from '#shared/failures.ts'

/**
 * Refuses brand work that can't be paid. With `imageCents` only pictures of that price are ordered. The pages know the
 * codes and show their own words for them.
 */
export async function assertBrandBalance(imageCents?: number): Promise<void> {
  if (imageCents === undefined) await requireBalance(BRAND_MIN_BALANCE_CENTS, INSUFFICIENT_BRAND_BALANCE)
  else await requireBalance(Math.max(1, imageCents), INSUFFICIENT_IMAGE_BALANCE)
}

/** Whoever has begun a build goes on with it as long as the next step can be paid. */
export async function assertStepBalance(cents: number): Promise<void> {
  const count = Math.ceil(cents)
  await requireBalance(count, failureSentence('errors.brand.stepBalance', { count }))
}

async function requireBalance(neededCents: number, refusal: string): Promise<void> {
  // Without an account the work itself says so. A balance that nobody knows refuses nothing: the service will.
  const credits = await refreshAccountCredits().catch(() => null)
  if (credits?.kind !== 'balance') return
  if (credits.usd >= neededCents / 100) return
  if (credits.keyLimit) throw new Error(INSUFFICIENT_KEY_LIMIT)
  throw new Error(refusal)
}

/** `requireApiKey` in the words that a brand's pages and records have for it. */
export function requireBrandKey(): void {
  requireApiKey('errors.key.noneSelected')
}
