import { access } from 'node:fs/promises'
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import { modelSupportsNativeTransparency } from '#main/core/maker/admin-models.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { checkRemovalPossible } from '#main/media/worker-client.ts'
import { checkWithNewBalance } from '#main/spending/account/account-balance.ts'
import { checkBalance } from '#main/spending/account/spend-guard.ts'
import { CUTOUT_QUALITY } from '#shared/media/cutout-recipe.ts'
import { normalizeGenerationSource } from '#shared/generation/generation-records.ts'
import { AUTO_KEY_COLOR } from '#shared/generation/key-colors.ts'
import { trimmedText } from '#shared/records.ts'
import { canStartBatch, type PreparedBatchRequest } from './generation-batch.ts'
import { keyColorForOrder } from './key-color-choice.ts'
import { sceneNotesForGeneration } from './scene-check.ts'

/**
 * What a request from a page or an assistant goes through before its batch starts: its references are checked
 * against the prompt, and a transparent background gets its way of coming about. A full prompt that costs something
 * is written by `writeFullPrompt`, once the batch can start.
 */
export async function prepareGenerationRequest(
  given: GenerationBatchRequest,
  writeFullPrompt?: () => Promise<string | null>,
): Promise<PreparedBatchRequest> {
  // A sleeping or distant disk is woken here, where nothing but this request waits for it.
  await access(getMediaDirectory()).catch(() => {})
  // The batch itself can't wait for a new reading.
  await checkWithNewBalance(() => checkBalance(null))
  const wantsTransparency = given.transparentBgColor != null
  const transparentNative =
    wantsTransparency && modelSupportsNativeTransparency(trimmedText(given.modelId) ?? '')
  // Whatever the caller says about these, they are decided here.
  const request = { ...given, sceneNotes: '', transparentNative, keyColorDecision: '' }
  if (transparentNative) request.transparentBgColor = null
  // The batch says why it doesn't start. Until then nothing may be bought for it.
  if (!canStartBatch(request)) return request
  // Nobody pays for an image that can't be finished.
  if (wantsTransparency && !transparentNative) await checkRemovalPossible(CUTOUT_QUALITY)
  request.fullPrompt = (await writeFullPrompt?.()) ?? given.fullPrompt
  request.sceneNotes = (await sceneNotesForGeneration(given)) ?? ''
  if (request.transparentBgColor !== AUTO_KEY_COLOR) return request
  const { color, decision } = await keyColorForOrder({
    prompt: trimmedText(request.fullPrompt) ?? trimmedText(request.prompt) ?? '',
    source: normalizeGenerationSource(request.source),
    brandIds: request.brandIds,
  })
  return { ...request, transparentBgColor: color, keyColorDecision: decision }
}
