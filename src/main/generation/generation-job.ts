/*
 * Buys the image for one waiting record and stores the file. The record is what the steps share:
 * orderImage buys from its columns, persistGeneratedImageFile takes the result, and completeRecord
 * writes the file's name and format back. A purchase that throws is settled as failed before the
 * error travels on to the log.
 */
import { afterCommit, patientTransaction, statement } from '#main/core/database/database.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { failureOf } from '#main/media/failure.ts'
import { parseReferenceFileNames } from '#main/spending/account/cost-log.ts'
import { settlePaidCall } from '#main/spending/account/paid-call.ts'
import { buyImage, type PaidImageResult } from '#main/spending/models/paid-image.ts'
import { normalizeGenerationSource } from '#shared/generation/generation-records.ts'
import { normalizeKeyColorName } from '#shared/generation/key-colors.ts'
import { notifyGeneratedFile } from './generated-file-hook.ts'
import { readGeneratedImageRow, type GeneratedImageRow } from './generation-records.ts'
import { resolveReferencePaths } from './generation-references.ts'
import {
  definePictureUse,
  type PaidPicture,
  persistGeneratedImageFile,
} from './paid-pictures/paid-picture.ts'

/** Takes a new record to its stored image. Whatever happens is written to the record. */
export async function processGenerationJob(id: string): Promise<void> {
  // A record that was removed or settled before its job began is left alone, and nothing is bought
  // for it.
  const row = readGeneratedImageRow(id)
  if (row?.status !== 'processing') return
  try {
    const call = await orderImage(row)
    // A failed result is thrown only to skip the storing and reach the log below. The catch
    // doesn't rethrow, so the caller's promise resolves even when the job failed.
    if (!call.ok) throw new Error(call.error || '(no reason)')
    await persistGeneratedImageFile(call, {
      use: generatedPicture,
      details: null,
      namePrefix: 'gen',
      fallbackExt: row.output_format === 'png' ? 'png' : 'jpg',
      transparentBgColor:
        row.transparent_bg_color === null ? null : normalizeKeyColorName(row.transparent_bg_color),
      transparentNative: row.transparent_native === 1,
    })
  } catch (error) {
    console.error('[generation]', id, failureOf(error).error)
  }
}

/** The outcome of a call that failed already stands in the record. */
async function orderImage(row: GeneratedImageRow): Promise<PaidImageResult> {
  try {
    return await buyForRecord(row)
  } catch (error) {
    const { error: reason } = failureOf(error)
    // Unresolvable references end up here too, before buyImage was called. The settling is
    // awaited, so the record has its outcome before the error goes on.
    await patientTransaction(() => settlePaidCall(row.id, { ok: false, error: reason || 'Unknown error' }))
    throw error
  }
}

async function buyForRecord(row: GeneratedImageRow): Promise<PaidImageResult> {
  // Resolved again, because a file may have gone since the batch was accepted.
  const references = resolveReferencePaths(parseReferenceFileNames(row.reference_file_names))
  if (!references.ok) throw new Error(references.error)
  // existingRowId ties the purchase to the record the batch inserted. A record without an attempt
  // counts as the first.
  return buyImage(
    {
      modelId: row.model_id,
      source: normalizeGenerationSource(row.source),
      prompt: row.prompt,
      fullPrompt: row.full_prompt,
      existingRowId: row.id,
      orderId: row.order_id,
      attempt: row.attempt ?? 1,
    },
    {
      aspectRatio: row.aspect_ratio,
      resolution: row.resolution,
      quality: row.quality,
      outputFormat: row.output_format === 'png' ? 'png' : 'jpg',
      referenceImagePaths: references.paths,
      transparentBackground: row.transparent_native === 1,
    },
  )
}

const generatedPicture = definePictureUse<null>({ name: 'generation', complete: completeRecord })

function completeRecord({ recordId, fileName, ext, aspectRatio }: PaidPicture): void {
  const row = readGeneratedImageRow(recordId)
  if (!row) return
  // The file's real type decides first: a jpg is recorded as jpg even for a transparent order.
  // Otherwise a transparent order is recorded as png, so a key colour order stored as jpg changes
  // to png here, and any other order keeps its format.
  const isTransparent = row.transparent_native === 1 || row.transparent_bg_color !== null
  statement(
    `UPDATE generated_images SET file_name = ?, output_format = ?, aspect_ratio = ?, error = NULL, updated_at = ?
     WHERE id = ?`,
  ).run(
    fileName,
    ext === 'jpg' ? 'jpg' : isTransparent ? 'png' : row.output_format,
    aspectRatio,
    Date.now(),
    recordId,
  )
  // The row read before the update still serves, since that update leaves the model and telemetry
  // columns alone.
  afterCommit(() => {
    trackTelemetry('gen', {
      source: row.telemetry_source ?? 'other',
      model: row.model_id,
      features: row.telemetry_features ?? '',
    })
    notifyGeneratedFile(recordId, fileName)
  })
}
