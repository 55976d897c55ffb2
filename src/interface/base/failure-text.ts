import type { IpcFailure, PostInPack } from '#bridge/ipc-result.ts'
import { BRAND_MIN_BALANCE_CENTS, INSUFFICIENT_BRAND_BALANCE } from '#shared/account/spend-limits.ts'
import {
  classifyOpenRouterError,
  isAccountFailure,
  isInvalidKeyError,
  isKeyLimitError,
} from '#shared/account/openrouter-errors.ts'
import { type FailureKey, recogniseFailure } from '#shared/failures.ts'
import { messageExists, translate, type MessageKey } from '../messages.ts'

/** How others word their failures: the system, the network, the decoder of images, the AI service and its providers. */
const WORDS_OF_OTHERS: readonly [RegExp, MessageKey][] = [
  // All that a request says when nothing answered it.
  [/^fetch failed\b/, 'errors.noConnection'],
  [/^terminated\b|^socket hang up|^other side closed|\bECONNRESET\b/, 'errors.connectionLost'],
  // With the whole path behind it.
  [/^ENOENT: /, 'imageTile.missing'],
  [/^E[A-Z]{3,}: /, 'errors.disk.failing'],
  [/^Input \w+ exceeds pixel limit/, 'errors.file.tooManyPixels'],
  [/^(?:Input (?:file|buffer) (?:is|contains|has) |vips\w*: |(?:heif|webp): )/i, 'upload.unreadable'],
  // A model was asked for JSON and wrote something else.
  [/\bis not valid JSON$|^Unexpected end of JSON|\bJSON at position \d/, 'errors.refine.unreadable'],
  [/country, region|location is not supported|not available in your (?:country|region)/i, 'errors.country'],
  // Told by the service itself, with half an answer.
  [/\btimeout\b|timed out/i, 'generation.failure.timeout'],
  // A service that is down or overrun has nothing to say of the request.
  [
    /failed with status 5|rate.?limit|too many requests|overloaded|service unavailable|bad gateway|internal (?:server )?error|server had an error|provider returned error|no instances available|no available model provider|high demand|resource has been exhausted|quota exceeded for|exceeded your current quota|(?:try again|retry) (?:later|shortly)/i,
    'errors.busy',
  ],
]

/** The model that couldn't draw a picture stands before the reason. */
const OF_ONE_MODEL = /^[\w.-]+\/[\w.:-]+: /

type Failed = Omit<IpcFailure, 'ok'>

/**
 * What a failure says to the user: the studio's own sentence in the user's language, else the words of others, where
 * people understand them. A failed answer of the main process can be given whole; then the category of a failed call
 * counts before the service's words. `fallback` is for a failure without any.
 */
export function failureText(cause: unknown, fallback = translate('common.error')): string {
  const { post, ...failed } = readFailure(cause)
  if (post) {
    const what = post.layers
      ? translate('errors.tooManyLayers', post.layers)
      : ownWords(failed.error, failed.errorCategory)
    return `${placeInPack(post)} ${what}`
  }
  return toldOnce(failed.error, (error) => wholeText({ ...failed, error })) || fallback
}

/** Work of several parts tells of each that failed. What they say alike is said once. */
function toldOnce(error: string, tell: (part: string) => string): string {
  if (recogniseFailure(error)) return tell(error)
  const told = new Set(error.split('; ').map((part) => tell(part).trim()))
  return [...told].join('; ').replaceAll(/([.!?]); /g, '$1 ')
}

function wholeText({ error, errorCategory, reason }: Failed): string {
  const own = recogniseFailure(error)
  const isLate = errorCategory === 'timeout' && (!own || LOST_ANSWERS.has(own.key))
  if (isLate) return translate('generation.failure.timeout')
  if (own) return ownWords(error, errorCategory)
  if (isInvalidKeyError(error)) return translate('imageDetail.failureExplanationInvalidKey')
  if (isKeyLimitError(error)) return translate('generation.guard.key_limit')
  if (error === INSUFFICIENT_BRAND_BALANCE) {
    return translate('brands.errors.lowBalance', { min: BRAND_MIN_BALANCE_CENTS })
  }
  const refusal = `generation.guard.${reason}`
  if (messageExists(refusal)) return translate(refusal)
  // Of the others only the service's own words tell what to do.
  if (isAccountFailure(errorCategory)) return translate(`generation.failure.${errorCategory}`)
  const said = error.replace(OF_ONE_MODEL, '')
  const known = WORDS_OF_OTHERS.find(([words]) => words.test(said))
  return known ? translate(known[1]) : error
}

/** A paid call that ends so may have been billed all the same. */
const LOST_ANSWERS: ReadonlySet<FailureKey> = new Set(['errors.timeout', 'errors.connectionLost'])

/** The studio's own sentence in the user's language; the words of others as they are. */
function ownWords(sentence: string, errorCategory?: Failed['errorCategory']): string {
  const own = recogniseFailure(sentence)
  if (!own) return sentence
  const { reason } = own.values
  const told = reason && failureText({ error: reason, errorCategory })
  return translate(own.key, { ...own.values, ...(told && { reason: told }) })
}

/** Where to look for what is wrong. */
function placeInPack({ name: given, format }: PostInPack): string {
  const name = given.trim() || translate('social.untitled')
  if (!format) return translate('errors.inPost', { name })
  const key = `social.format.${format}`
  return translate('errors.inPostFormat', { name, format: messageExists(key) ? translate(key) : format })
}

/** The words of a failure as they came, for a record: `keptFailureText` says them in the language of the day. */
export function failureWords(cause: unknown): string {
  return readFailure(cause).error
}

/** The same for a record that has kept only the words of its failure. */
export function keptFailureText(error: string): string {
  return toldOnce(error, (part) =>
    failureText({ error: part, errorCategory: classifyOpenRouterError({ message: part }) }),
  )
}

function readFailure(cause: unknown): Failed {
  if (cause instanceof Error) return { error: cause.message }
  const isAnswer = typeof cause === 'object' && cause !== null && 'error' in cause
  return isAnswer ? (cause as IpcFailure) : { error: String(cause) }
}
