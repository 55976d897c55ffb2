import type { IpcFailure, PostInPack } from '#bridge/ipc-result.ts'
import {
  BRAND_MIN_BALANCE_CENTS,
  INSUFFICIENT_BRAND_BALANCE,
  INSUFFICIENT_IMAGE_BALANCE,
  INSUFFICIENT_KEY_LIMIT,
} from '#shared/account/spend-limits.ts'
import {
  classifyOpenRouterError,
  isAccountFailure,
  isInvalidKeyError,
  isKeyLimitError,
} from '#shared/account/openrouter-errors.ts'
import { recogniseFailure } from '#shared/failures.ts'
import { messageExists, translate, type MessageKey } from '../messages.ts'

/** How others word their failures: the system, the network, the decoder of images, the AI service. */
const WORDS_OF_OTHERS: readonly [RegExp, MessageKey][] = [
  // All that a request says when nothing answered it.
  [/^fetch failed\b/, 'errors.noConnection'],
  // With the whole path behind it.
  [/^ENOENT: /, 'imageTile.missing'],
  [/unsupported image format$/, 'upload.unreadable'],
  // A service that is down or overrun has nothing to say of the request.
  [/^OpenRouter request failed with status 5|^rate limit/i, 'errors.busy'],
]

/**
 * What a failure says to the user: its own sentence, where it has one that people understand. A failed answer of the
 * main process can be given whole; then the category of a failed call decides, not its words. `fallback` is for a
 * failure without any.
 */
export function failureText(cause: unknown, fallback = translate('common.error')): string {
  const { error, errorCategory, reason, post } = readFailure(cause)
  if (post)
    return `${placeInPack(post)} ${post.layers ? translate('errors.tooManyLayers', post.layers) : error}`
  const own = recogniseFailure(error)
  if (own) return translate(own.key, own.values)
  const foreign = WORDS_OF_OTHERS.find(([words]) => words.test(error))
  if (foreign) return translate(foreign[1])
  const [, missingFile] = /^Reference file not found: (.+)/.exec(error) ?? []
  if (missingFile) return translate('errors.referenceMissing', { name: missingFile })
  if (error === 'File not found.') return translate('imageTile.missing')
  const [, host] = /^The model for .+ could not be fetched: (.+) cannot be reached/.exec(error) ?? []
  if (host) return translate('errors.modelUnreachable', { host })
  if (error.startsWith('The analyzer did not return')) return translate('errors.unusableReply')
  if (error.startsWith('The brand changed while refining')) return translate('brands.refine.changedMeanwhile')
  if (error === 'The image content does not match its file extension.') {
    return translate('photoEdit.rasterOnly')
  }
  if (isInvalidKeyError(error)) return translate('imageDetail.failureExplanationInvalidKey')
  if (isKeyLimitError(error) || error === INSUFFICIENT_KEY_LIMIT) {
    return translate('generation.guard.key_limit')
  }
  if (error === INSUFFICIENT_BRAND_BALANCE) {
    return translate('brands.errors.lowBalance', { min: BRAND_MIN_BALANCE_CENTS })
  }
  if (error === INSUFFICIENT_IMAGE_BALANCE) return translate('brands.errors.lowBalanceImage')
  const refusal = `generation.guard.${reason}`
  if (messageExists(refusal)) return translate(refusal)
  // Of the others only the service's own words tell what to do.
  const account = `generation.failure.${errorCategory}`
  if (isAccountFailure(errorCategory) && messageExists(account)) return translate(account)
  return error.trim() || fallback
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
  const errorCategory = classifyOpenRouterError({ message: error })
  const hasTooLittle = errorCategory === 'no_credits' && !isKeyLimitError(error)
  if (hasTooLittle) return translate('generation.guard.insufficient_balance')
  return failureText({ error, errorCategory })
}

function readFailure(cause: unknown): Omit<IpcFailure, 'ok'> {
  if (cause instanceof Error) return { error: cause.message }
  const isAnswer = typeof cause === 'object' && cause !== null && 'error' in cause
  return isAnswer ? (cause as IpcFailure) : { error: String(cause) }
}
