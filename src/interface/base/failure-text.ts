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
import { messageExists, translate, type MessageKey } from '../messages.ts'

/** Sentences of the main process that the catalogues have too. */
const KNOWN_SENTENCES: Record<string, MessageKey> = {
  'Brand not found.': 'errors.missing.brand',
  'Style not found.': 'errors.missing.style',
  'Character not found.': 'errors.missing.character',
  'Source image not found.': 'errors.missing.image',
  'Orchestration not found.': 'errors.missing.orchestration',
  'Recipe not found.': 'errors.missing.recipe',
  'There is no space left on the disk. Make some room, then try again.': 'errors.disk.full',
  'The disk is read-only: nothing can be saved on it.': 'errors.disk.readOnly',
  'There is no permission to write or read in that place.': 'errors.disk.forbidden',
  'The disk could not be read or written. Check that it is connected and has free space.':
    'errors.disk.failing',
  'That is already the current folder.': 'settings.general.outputFolder.isCurrent',
  'Choose an ordinary folder for your images.': 'settings.general.outputFolder.notOrdinary',
  'That file is not a readable zip archive.': 'errors.pack.unreadable',
  'This pack was made by a newer version of the app.': 'errors.pack.newer',
  'Not a brand pack.': 'errors.pack.notBrand',
  'Not a style pack.': 'errors.pack.notStyle',
  'Not a character pack.': 'errors.pack.notCharacter',
  'Not a post pack.': 'errors.pack.notPosts',
}

/**
 * What a failure says to the user: its own sentence, where it has one that people understand. A failed answer of the
 * main process can be given whole; then the category of a failed call decides, not its words. `fallback` is for a
 * failure without any.
 */
export function failureText(cause: unknown, fallback = translate('common.error')): string {
  const { error, errorCategory, reason, post } = readFailure(cause)
  if (post)
    return `${placeInPack(post)} ${post.layers ? translate('errors.tooManyLayers', post.layers) : error}`
  // All that a request says when nothing answered it.
  if (/^fetch failed\b/.test(error)) return translate('errors.noConnection')
  const [, missingFile] = /^Reference file not found: (.+)/.exec(error) ?? []
  if (missingFile) return translate('errors.referenceMissing', { name: missingFile })
  // The second are the system's own words, with the whole path.
  if (error === 'File not found.' || error.startsWith('ENOENT: ')) return translate('imageTile.missing')
  const known = KNOWN_SENTENCES[error.replace(' (no manifest.json).', '.')]
  if (known) return translate(known)
  const [, folder] = /^The folder (.+) could not be reached\.$/.exec(error) ?? []
  if (folder) return translate('errors.folderUnreachable', { folder })
  const [, host] = /^The model for .+ could not be fetched: (.+) cannot be reached/.exec(error) ?? []
  if (host) return translate('errors.modelUnreachable', { host })
  // A service that is down or overrun has nothing to say of the request.
  if (/^OpenRouter request failed with status 5|^rate limit/i.test(error)) return translate('errors.busy')
  if (error.startsWith('The analyzer did not return')) return translate('errors.unusableReply')
  if (error.startsWith('The brand changed while refining')) return translate('brands.refine.changedMeanwhile')
  if (error === 'The image content does not match its file extension.') {
    return translate('photoEdit.rasterOnly')
  }
  // The decoder's own words.
  if (error.endsWith('unsupported image format')) return translate('upload.unreadable')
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
