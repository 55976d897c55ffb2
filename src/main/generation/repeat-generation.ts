import { randomUUID } from 'node:crypto'
import { access } from 'node:fs/promises'
import type { GenerationBatchResult } from '#bridge/generation.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { inTransaction } from '#main/core/database/database.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { checkRemovalPossible } from '#main/media/worker-client.ts'
import { checkWithNewBalance } from '#main/spending/account/account-balance.ts'
import { parseReferenceFileNames } from '#main/spending/account/cost-log.ts'
import { getActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { checkBalance } from '#main/spending/account/spend-guard.ts'
import { failure } from '#shared/failures.ts'
import { isRepeatable, normalizeGenerationSource } from '#shared/generation/generation-records.ts'
import { CUTOUT_QUALITY } from '#shared/media/cutout-recipe.ts'
import { type ColumnsOfTheOutcome, refuseByGuard } from './generation-batch.ts'
import { deleteGeneratedImage, showOnBoard } from './generation-board.ts'
import { processGenerationJob } from './generation-job.ts'
import {
  type GeneratedImageRow,
  insertGeneratedImageRow,
  readGeneratedImageRow,
  toDto,
} from './generation-records.ts'
import { resolveReferencePaths } from './generation-references.ts'

/**
 * Orders a picture that has failed once more, with exactly what went to its model: nothing that prepared it is bought
 * again. The new picture takes the place of the failed one, so that no second click can order another.
 */
export async function repeatGeneration(id: string): Promise<GenerationBatchResult> {
  // A sleeping or distant disk is woken here, where nothing but this request waits for it.
  await access(getMediaDirectory()).catch(() => {})
  await checkWithNewBalance(() => checkBalance(null))
  if (readGeneratedImageRow(id)?.transparent_bg_color) await checkRemovalPossible(CUTOUT_QUALITY)
  return orderAgain(id)
}

/** Nothing waits in here: of two requests at once, the second finds the failed picture gone. */
function orderAgain(id: string): GenerationBatchResult {
  const failed = readGeneratedImageRow(id)
  if (!failed) throw failure('errors.missing.picture')
  if (!isRepeatable(toDto(failed))) throw failure('errors.picture.removed')
  const references = resolveReferencePaths(parseReferenceFileNames(failed.reference_file_names))
  if (!references.ok) return references
  const refusal = refuseByGuard({
    source: normalizeGenerationSource(failed.source),
    modelId: failed.model_id,
    hasApiKey: getActiveOpenRouterKey() !== null,
    outputFormat: failed.output_format === 'png' ? 'png' : 'jpg',
    referenceCount: references.paths.length,
  })
  if (refusal) return refusal
  const newId = randomUUID()
  const now = Date.now()
  inTransaction(() => {
    insertGeneratedImageRow({
      ...failed,
      ...NOTHING_YET,
      id: newId,
      status: 'processing',
      created_at: now,
      updated_at: now,
    })
    deleteGeneratedImage(id)
  })
  showOnBoard(newId)
  processGenerationJob(newId).catch((error: unknown) => captureHandled(error, 'generation'))
  return { ok: true, jobIds: [newId] }
}

const NOTHING_YET: Pick<
  GeneratedImageRow,
  Exclude<ColumnsOfTheOutcome, 'id' | 'status' | 'created_at' | 'updated_at'>
> = {
  file_name: null,
  error: null,
  cost_usd: null,
  prompt_tokens: null,
  completion_tokens: null,
  openrouter_generation_id: null,
  error_category: null,
  cost_source: null,
  estimated_cost_usd: null,
  order_id: null,
  attempt: null,
  request_fingerprint: null,
  settled_at: null,
  first_used_at: null,
}
