import type { CreditsResult } from '#bridge/credits.ts'
import { broadcast } from '#main/core/broadcast.ts'
import { fetchSpendableUsd, type SpendableUsd } from '#main/spending/openrouter/openrouter-account.ts'
import { OpenRouterRequestError } from '#main/spending/openrouter/openrouter-request-error.ts'
import { failure } from '#shared/failures.ts'
import { clearCreditsGauge, recordCreditsSample } from './credits-gauge.ts'
import { getActiveOpenRouterKey, hasUnreadKey, noteKeyAnswer } from './openrouter-keys.ts'
import { recordKnownBalance, type SendCheck } from './spend-guard.ts'

/** An order that lacks credit waits so long for a new reading. */
const PATIENCE_MS = 5000
/** Calls that end together are followed by one reading. */
const FOLLOW_MS = 1000

/**
 * Reads what the active key may still spend and remembers it for the spend guard and the balance ring. Every window
 * shows what was read, whoever asked.
 */
export async function refreshAccountCredits(): Promise<CreditsResult> {
  const key = getActiveOpenRouterKey()
  const credits = key ? await readCredits(key) : disconnected()
  broadcast('app:runtime-refreshed', { credits })
  return credits
}

function disconnected(): CreditsResult {
  recordKnownBalance(null)
  return { ok: true, kind: 'disconnected', ...(hasUnreadKey() && { isLocked: true }) }
}

/** Somebody has asked for its balance. Null when the service keeps that to itself, as it does for most keys. */
let followedKey: string | null = null

async function readCredits(key: string): Promise<CreditsResult> {
  followedKey = key
  const spendable = await fetchSpendableUsd(key).catch((error: unknown) => {
    if (isUnknownKey(error)) noteKeyAnswer(key, true)
    throw error
  })
  // The user may have switched accounts while the balance was on its way.
  if (getActiveOpenRouterKey() !== key) throw failure('errors.key.changed')
  if (!spendable) followedKey = null
  return recordSpendable(spendable)
}

/** Other failures say nothing about the key. */
export function isUnknownKey(error: unknown): boolean {
  return error instanceof OpenRouterRequestError && error.verdict === 401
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

/**
 * What the spend guard says. It refuses for lack of credit only after the balance was read anew: the user may have topped
 * up, or the key's limit may have begun anew.
 */
export async function checkWithNewBalance(check: () => SendCheck): Promise<SendCheck> {
  const first = check()
  if (!lacksCredit(first)) return first
  await Promise.race([readAnew(), new Promise((resolve) => setTimeout(resolve, PATIENCE_MS).unref())])
  const second = check()
  if (lacksCredit(second)) noteKeyAnswer(getActiveOpenRouterKey(), true)
  return second
}

export function lacksCredit(check: SendCheck): boolean {
  return !check.ok && check.category === 'no_credits'
}

let reading: Promise<unknown> | null = null

/** Orders that wait at the same time share one reading. */
function readAnew(): Promise<unknown> {
  reading ??= refreshAccountCredits()
    .catch(() => {})
    .finally(() => {
      reading = null
    })
  return reading
}

let isFollowing = false

/** Brings the balance up to date once a paid call has ended. */
export function followSpending(): void {
  if (isFollowing || followedKey === null || getActiveOpenRouterKey() !== followedKey) return
  isFollowing = true
  setTimeout(() => {
    isFollowing = false
    refreshAccountCredits().catch(() => {})
  }, FOLLOW_MS).unref()
}
