import { fetchWithTimeout, parseJsonResponseBody } from '#main/core/fetch-with-timeout.ts'
import { failureSentence } from '#shared/failures.ts'
import { isFiniteNumber, isRecord, parseJsonOrNull } from '#shared/records.ts'
import { openRouterRequestError } from './openrouter-request-error.ts'
import { failureInside, openRouterApiUrl } from './openrouter-requests.ts'

const ACCOUNT_TIMEOUT_MS = 25_000

const UNEXPECTED_KEY = failureSentence('errors.account.key')
const UNEXPECTED_CREDITS = failureSentence('errors.account.credits')

/** Fails when the service doesn't accept the key. */
export async function validateOpenRouterKey(apiKey: string): Promise<void> {
  const { limit } = await readOpenRouterKey(apiKey)
  const accepted = limit === null || (isFiniteNumber(limit) && limit >= 0)
  if (!accepted) throw new Error(UNEXPECTED_KEY)
}

export async function readOpenRouterKey(apiKey: string): Promise<Record<string, unknown>> {
  const body = await readOpenRouterResponse(apiKey, await openRouterAuthedGet(apiKey, '/key'))
  const data = isRecord(body) ? body['data'] : null
  if (!isRecord(data)) throw new Error(UNEXPECTED_KEY)
  return data
}

/** What may still be spent, and whose limit that is: the money of the account, or what the key was allowed. */
export interface SpendableUsd {
  usd: number
  of: 'account' | 'key'
}

/** Null when nobody knows: the service tells the account's balance only to management keys. */
export async function fetchSpendableUsd(apiKey: string): Promise<SpendableUsd | null> {
  const credits = await fetchOpenRouterCredits(apiKey)
  if (credits && !isNothingOfNothing(credits)) return { usd: openRouterRemainingUsd(credits), of: 'account' }
  const { is_management_key, limit_remaining } = await readOpenRouterKey(apiKey)
  if (credits && is_management_key === true) return { usd: 0, of: 'account' }
  return isFiniteNumber(limit_remaining) ? { usd: Math.max(0, limit_remaining), of: 'key' } : null
}

interface Credits {
  total_credits: number
  total_usage: number
}

/** Null when the service keeps them from this key. */
async function fetchOpenRouterCredits(apiKey: string): Promise<Credits | null> {
  const response = await openRouterAuthedGet(apiKey, '/credits')
  // A key that isn't known at all is refused once more when it is asked about itself.
  if (response.status === 401 || response.status === 403) return null
  const body = await readOpenRouterResponse(apiKey, response)
  const data = isRecord(body) && isRecord(body['data']) ? body['data'] : {}
  const { total_credits, total_usage } = data
  if (!isFiniteNumber(total_credits) || !isFiniteNumber(total_usage)) throw new Error(UNEXPECTED_CREDITS)
  return { total_credits, total_usage }
}

/** What ordinary keys are told of an account that may well have money. */
function isNothingOfNothing({ total_credits, total_usage }: Credits): boolean {
  return total_credits === 0 && total_usage === 0
}

export function openRouterRemainingUsd(credits: Credits): number {
  return Math.max(0, credits.total_credits - credits.total_usage)
}

/** The final cost of an earlier call; null when the service doesn't know it (yet). */
export async function fetchOpenRouterGenerationCostUsd(
  apiKey: string,
  generationId: string,
): Promise<number | null> {
  const id = generationId.trim()
  if (!id) return null
  const response = await openRouterAuthedGet(apiKey, `/generation?id=${encodeURIComponent(id)}`)
  const body = parseJsonOrNull(await response.text())
  const data = response.ok && isRecord(body) && isRecord(body['data']) ? body['data'] : {}
  return [data['total_cost'], data['usage']].find(isFiniteNumber) ?? null
}

export function openRouterAuthedGet(apiKey: string, path: string): Promise<Response> {
  return fetchWithTimeout(openRouterApiUrl(path.startsWith('/') ? path : `/${path}`), {
    headers: { Authorization: `Bearer ${apiKey}`, Accept: 'application/json' },
    timeoutMs: ACCOUNT_TIMEOUT_MS,
  })
}

export async function readOpenRouterResponse(apiKey: string, response: Response): Promise<unknown> {
  const body = response.ok
    ? await parseJsonResponseBody(response, 'OpenRouter')
    : parseJsonOrNull(await response.text())
  const failure = failureInside(body)
  if (response.ok && !failure) return body
  throw await openRouterRequestError(apiKey, (response.ok && failure?.status) || response.status, body)
}
