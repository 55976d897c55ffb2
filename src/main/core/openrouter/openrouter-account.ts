/*
 * Asks OpenRouter about a key, the credits left and the cost of a single generation. All requests
 * go out through openRouterAuthedGet with the key as bearer token. Key and credits are read
 * through readOpenRouterResponse, which throws on a refused request, and an answer of the wrong
 * shape is an error too. The cost lookup reads its response itself and answers null in those
 * cases.
 */
import { isFiniteNumber, isRecord, parseJsonOrNull } from '#shared/records.ts'
import { fetchWithTimeout, parseJsonResponseBody } from '../fetch-with-timeout.ts'
import { openRouterRequestError } from './openrouter-request-error.ts'
import { openRouterApiUrl } from './openrouter-requests.ts'

const ACCOUNT_TIMEOUT_MS = 25_000

const UNEXPECTED_KEY = 'Unexpected key response from OpenRouter.'
const UNEXPECTED_CREDITS = 'Unexpected credits response from OpenRouter.'

/** Fails when the service doesn't accept the key. */
export async function validateOpenRouterKey(apiKey: string): Promise<void> {
  const { limit } = await readOpenRouterKey(apiKey)
  // A limit of null is accepted, and so is 0. A missing limit is undefined, not null, and is
  // refused as an unexpected answer.
  const accepted = limit === null || (isFiniteNumber(limit) && limit >= 0)
  if (!accepted) throw new Error(UNEXPECTED_KEY)
}

export async function readOpenRouterKey(apiKey: string): Promise<Record<string, unknown>> {
  const body = await readOpenRouterResponse(apiKey, await openRouterAuthedGet(apiKey, '/key'))
  const data = isRecord(body) ? body['data'] : null
  if (!isRecord(data)) throw new Error(UNEXPECTED_KEY)
  return data
}

/** What is left on the account. */
export async function fetchOpenRouterCreditsUsd(apiKey: string): Promise<number> {
  const body = await readOpenRouterResponse(apiKey, await openRouterAuthedGet(apiKey, '/credits'))
  const data = isRecord(body) && isRecord(body['data']) ? body['data'] : {}
  const { total_credits, total_usage } = data
  // Both numbers must be there: a missing one must not pass for 0 and show a wrong balance.
  if (!isFiniteNumber(total_credits) || !isFiniteNumber(total_usage)) throw new Error(UNEXPECTED_CREDITS)
  return openRouterRemainingUsd({ total_credits, total_usage })
}

export function openRouterRemainingUsd(credits: { total_credits: number; total_usage: number }): number {
  // Usage can exceed the credits, and the result then stops at 0: 10 bought and 4 used leave 6, 10
  // and 12.5 leave 0.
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
  // A refused request or a body that isn't JSON ends in an empty record, and so in null. Only a
  // failure of the request or of reading its body rejects.
  const data = response.ok && isRecord(body) && isRecord(body['data']) ? body['data'] : {}
  // The total cost is preferred and usage stands in for it. A cost of 0 is a finite number, so it
  // is returned as 0 and not as null.
  return [data['total_cost'], data['usage']].find(isFiniteNumber) ?? null
}

export function openRouterAuthedGet(apiKey: string, path: string): Promise<Response> {
  return fetchWithTimeout(openRouterApiUrl(path.startsWith('/') ? path : `/${path}`), {
    headers: { Authorization: `Bearer ${apiKey}`, Accept: 'application/json' },
    timeoutMs: ACCOUNT_TIMEOUT_MS,
  })
}

export async function readOpenRouterResponse(apiKey: string, response: Response): Promise<unknown> {
  if (response.ok) return parseJsonResponseBody(response, 'OpenRouter')
  // The error body may not be JSON; it is then passed on as null, and the status still reaches the
  // error.
  throw await openRouterRequestError(apiKey, response.status, parseJsonOrNull(await response.text()))
}
