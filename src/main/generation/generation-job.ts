import sharp from 'sharp'
import { parseReferenceFileNames } from '#main/core/account/cost-log.ts'
import { inTransaction, statement } from '#main/core/database/database.ts'
import {
  extractOpenRouterFailureReason,
  extractOpenRouterImage,
} from '#main/core/openrouter/image-answers.ts'
import { settlePaidCall } from '#main/core/account/paid-call.ts'
import { buyImage, type PaidImageResult } from '#main/core/models/paid-image.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { normalizeGenerationSource } from '#shared/generation/generation-records.ts'
import { normalizeKeyColorName } from '#shared/generation/key-colors.ts'
import { persistGeneratedImageFile, type GeneratedImageFile } from './generated-image-file.ts'
import { notifyGeneratedFile } from './generated-file-hook.ts'
import { readGeneratedImageRow, type GeneratedImageRow } from './generation-records.ts'
import { resolveReferencePaths } from './generation-references.ts'

type ImageAnswer = Extract<PaidImageResult, { ok: true }>

/** Takes a new record to its stored image. Whatever happens is written to the record. */
export async function processGenerationJob(id: string): Promise<void> {
  const row = readGeneratedImageRow(id)
  if (row?.status !== 'processing') return
  try {
    const answer = await orderImage(row)
    if (!answer) return
    await storeImage(row, answer)
  } catch (error) {
    const reason = (error instanceof Error && error.message.trim()) || 'Unknown error'
    console.error('[generation]', id, reason)
    settlePaidCall(id, { ok: false, error: reason })
  }
}

/** Answers null when the call failed: then its outcome already stands in the record. */
async function orderImage(row: GeneratedImageRow): Promise<ImageAnswer | null> {
  const references = resolveReferencePaths(parseReferenceFileNames(row.reference_file_names))
  if (!references.ok) throw new Error(references.error)
  const call = await buyImage(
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
  if (call.ok) return call
  console.error('[generation]', row.id, call.error || '(no reason)')
  return null
}

async function storeImage(row: GeneratedImageRow, { data, aspectRatio }: ImageAnswer): Promise<void> {
  if (aspectRatio !== row.aspect_ratio) {
    statement('UPDATE generated_images SET aspect_ratio = ? WHERE id = ?').run(aspectRatio, row.id)
  }
  const imageUrl = extractOpenRouterImage(data)
  if (!imageUrl) throw new Error(extractOpenRouterFailureReason(data) || 'OpenRouter returned no image data.')
  const transparent = row.transparent_native === 1 || row.transparent_bg_color !== null
  const file = await persistGeneratedImageFile({
    imageUrl,
    fallbackExt: row.output_format === 'png' ? 'png' : 'jpg',
    namePrefix: 'gen',
    logLabel: row.id,
    transparentBgColor:
      row.transparent_bg_color === null ? null : normalizeKeyColorName(row.transparent_bg_color),
    transparentNative: row.transparent_native === 1,
  })
  completeRecord(row, file, {
    outputFormat: file.ext === 'jpg' ? 'jpg' : transparent ? 'png' : row.output_format,
    aspectRatio: (transparent && (await pixelRatio(file))) || aspectRatio,
  })
  trackTelemetry('gen', {
    source: row.telemetry_source ?? 'other',
    model: row.model_id,
    features: row.telemetry_features ?? '',
  })
  notifyGeneratedFile(row.id, file.fileName)
}

/** File and status together: a process that ends in between must not leave half of it. */
function completeRecord(
  row: GeneratedImageRow,
  file: GeneratedImageFile,
  { outputFormat, aspectRatio }: { outputFormat: string; aspectRatio: string },
): void {
  inTransaction(() => {
    statement(
      `UPDATE generated_images SET file_name = ?, output_format = ?, aspect_ratio = ?, error = NULL, updated_at = ?
       WHERE id = ?`,
    ).run(file.fileName, outputFormat, aspectRatio, Date.now(), row.id)
    settlePaidCall(row.id, { ok: true })
  })
}

/** A cut-out has the shape of its subject. */
async function pixelRatio(file: GeneratedImageFile): Promise<string | null> {
  const { width, height } = await sharp(file.buffer).metadata()
  return width && height ? `${width}:${height}` : null
}
