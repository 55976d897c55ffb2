import { type FailureKey, isFailure, recogniseFailure } from '../failures.ts'
import { isFiniteNumber, isRecord, roundedOrNull } from '../records.ts'

/** Every way in which a paid AI call can fail, in the order in which the interface lists them. */
export const OPENROUTER_ERROR_CATEGORIES = [
  'no_key',
  'no_credits',
  'model_unavailable',
  'timeout',
  'content_rejected',
  'provider_error',
  'write_error',
  'offline',
] as const

export type ErrorCategory = (typeof OPENROUTER_ERROR_CATEGORIES)[number]

export function isErrorCategory(value: unknown): value is ErrorCategory {
  return OPENROUTER_ERROR_CATEGORIES.some((category) => category === value)
}

/** Failures that another model or another attempt can't cure. */
export const ACCOUNT_FAILURES: ReadonlySet<ErrorCategory> = new Set(['no_key', 'no_credits', 'offline'])

export function isAccountFailure(
  category: ErrorCategory | null | undefined,
): category is 'no_key' | 'no_credits' | 'offline' {
  return category != null && ACCOUNT_FAILURES.has(category)
}

/** The studio's own sentences that tell of more than a provider. A disk's failures are told by their keys. */
const OWN_CATEGORIES: Partial<Record<FailureKey, ErrorCategory>> = {
  'generation.guard.no_key': 'no_key',
  'errors.key.noneSelected': 'no_key',
  'errors.key.locked': 'no_key',
  'errors.missing.model': 'model_unavailable',
  'errors.picture.format': 'model_unavailable',
  'errors.picture.none': 'content_rejected',
  'errors.picture.noneReturned': 'content_rejected',
  'errors.emptyReply': 'content_rejected',
  'errors.picture.waitedTooLong': 'timeout',
  'errors.connectionLost': 'timeout',
  'errors.timeout': 'timeout',
  'errors.render.tooLong': 'timeout',
  'errors.render.symbolTooLong': 'timeout',
  'errors.pack.unwritable': 'write_error',
  'errors.pack.characterSheetGone': 'write_error',
  'errors.pack.styleSheetGone': 'write_error',
}

/** What others say. The first pattern that matches decides, so the order is part of the rule. */
const MESSAGE_PATTERNS: readonly [RegExp, ErrorCategory][] = [
  // A computer that slept during a call finds its connection dead with one of these codes.
  [/(?:read|write) (?:etimedout|enetdown|enetunreach|ehostunreach)/i, 'timeout'],
  [/no api key|user not found|invalid api key|unauthorized/i, 'no_key'],
  [
    /enospc|eacces|eperm|erofs|emfile|no space left|read-only|media folder|failed to write|failed to save/i,
    'write_error',
  ],
  // Where no connection came about, nothing was sent and nothing can have been billed.
  [
    /enotfound|econnrefused|eai_again|enetunreach|ehostunreach|etimedout|und_err_connect_timeout|network error|network request failed|offline|dns/i,
    'offline',
  ],
  [/timed out|timeout|\babort/i, 'timeout'],
  [
    /econnreset|epipe|socket hang up|other side closed|\bterminated\b|und_err_socket|und_err_closed|connection reset|connection closed|connection lost|^fetch failed$/i,
    'timeout',
  ],
  // The service speaks HTTP/2, where a lost connection has these names. What it refused it hasn't begun.
  [/http\/2:|err_http2_(?!.*refused_stream)/i, 'timeout'],
  // What a provider allows the service in a minute is no matter of the user's account.
  [/quota exceeded for/i, 'provider_error'],
  [
    /insufficient credits|insufficient funds|insufficient balance|not enough credits|requires more credits|can only afford|payment required|quota exceeded|key limit exceeded|\b402\b/i,
    'no_credits',
  ],
  [
    /model not found|model unavailable|model is disabled|model no longer|no endpoints found|unknown model|not a valid model|does not support|country, region|location is not supported|not available in your (?:country|region)/i,
    'model_unavailable',
  ],
  [
    /content policy|safety|moderation|flagged|prohibited|blocked by|\bviolat|returned no image|no image data|no image returned|empty response/i,
    'content_rejected',
  ],
]

const STATUS_CATEGORIES: Partial<Record<number, ErrorCategory>> = {
  401: 'no_key',
  402: 'no_credits',
  403: 'no_key',
  404: 'model_unavailable',
  408: 'timeout',
  504: 'timeout',
  524: 'timeout',
}

const DISK_FAILURES = /^errors\.(?:disk|folder)|\.media_folder_unwritable$/

/** What the message says counts before the status. */
export function classifyOpenRouterError(failure: { message?: string; status?: number }): ErrorCategory {
  const message = failure.message?.trim() ?? ''
  const own = recogniseFailure(message)
  if (own && DISK_FAILURES.test(own.key)) return 'write_error'
  // Beside what was said stands a path or a name, and that may say anything.
  if (own?.values['reason']) return classifyOpenRouterError({ ...failure, message: own.values['reason'] })
  const told = own
    ? OWN_CATEGORIES[own.key]
    : MESSAGE_PATTERNS.find(([pattern]) => pattern.test(message))?.[1]
  return told ?? STATUS_CATEGORIES[failure.status ?? 0] ?? 'provider_error'
}

/** What the service answers to a key that it doesn't know. */
export function isInvalidKeyError(error: string | null | undefined): boolean {
  return /user not found/i.test(error ?? '')
}

/** The key has an own limit, which is used up, whatever the account holds. */
export function isKeyLimitError(error: string | null | undefined): boolean {
  return isFailure(error, 'generation.guard.key_limit') || /key limit exceeded/i.test(error ?? '')
}

export interface OpenRouterUsage {
  generationId: string | null
  costUsd: number | null
  promptTokens: number | null
  completionTokens: number | null
}

/** What a successful answer says of its own cost. */
export function parseOpenRouterUsage(body: unknown): OpenRouterUsage {
  const answer = isRecord(body) ? body : {}
  const usage = isRecord(answer['usage']) ? answer['usage'] : {}
  return {
    generationId: typeof answer['id'] === 'string' && answer['id'] !== '' ? answer['id'] : null,
    costUsd: isFiniteNumber(usage['cost']) ? usage['cost'] : null,
    promptTokens: roundedOrNull(usage['prompt_tokens']),
    completionTokens: roundedOrNull(usage['completion_tokens']),
  }
}
