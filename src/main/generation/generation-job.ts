import sharp from 'sharp'
import { getAdminModelById } from '#main/core/admin-models.ts'
import { parseReferenceFileNames } from '#main/core/cost-log.ts'
import { inTransaction, statement } from '#main/core/database.ts'
import { extractOpenRouterFailureReason, extractOpenRouterImage } from '#main/core/image-answers.ts'
import { callOpenRouterImageGeneration } from '#main/core/openrouter-images.ts'
import { runPaidCall, settlePaidCall } from '#main/core/paid-call.ts'
import { trackTelemetry } from '#main/core/telemetry.ts'
import { configuredResolution, estimatedPriceUsd } from '#shared/admin-models.ts'
import { normalizeGenerationSource } from '#shared/generation-records.ts'
import { normalizeKeyColorName } from '#shared/key-colors.ts'
import { persistGeneratedImageFile, type GeneratedImageFile } from './generated-image-file.ts'
import { notifyGeneratedFile } from './generated-file-hook.ts'
import { readGeneratedImageRow, type GeneratedImageRow } from './generation-records.ts'
import { resolveReferencePaths } from './generation-references.ts'

interface ImageAnswer {
  data: unknown
  /** The ratio that was really asked for: a model may not offer the wanted one. */
  aspectRatio: string
}

/** Takes a new record to its stored image. Whatever happens is written to the record. */
export async function processGenerationJob(id: string): Promise<void> {
  const row = readGeneratedImageRow(id)
  if (row?.status !== 'processing') return
  try {
    const answer = await buyImage(row)
    if (!answer) return
    await storeImage(row, answer)
  } catch (error) {
    const reason = (error instanceof Error && error.message.trim()) || 'Unknown error'
    console.error('[generation]', id, reason)
    settlePaidCall(id, { ok: false, error: reason })
  }
}

/** Answers null when the call failed: then its outcome already stands in the record. */
async function buyImage(row: GeneratedImageRow): Promise<ImageAnswer | null> {
  const model = getAdminModelById(row.model_id)
  const references = resolveReferencePaths(parseReferenceFileNames(row.reference_file_names))
  if (!references.ok) throw new Error(references.error)
  let aspectRatio = row.aspect_ratio
  const call = await runPaidCall(
    {
      kind: 'image',
      modelId: row.model_id,
      source: normalizeGenerationSource(row.source),
      prompt: row.prompt,
      existingRowId: row.id,
      orderId: row.order_id,
      attempt: row.attempt ?? 1,
      estimatedCostUsd: estimatedPriceUsd(model),
    },
    async (apiKey) => {
      const answer = await callOpenRouterImageGeneration({
        apiKey,
        model: row.model_id,
        prompt: row.full_prompt || row.prompt,
        aspectRatio: row.aspect_ratio,
        resolution: row.resolution ?? configuredResolution(model),
        quality: row.quality,
        outputFormat: row.output_format === 'png' ? 'png' : 'jpg',
        referenceImagePaths: references.paths,
        supportedParameters: model?.supportedParameters ?? null,
        transparentBackground: row.transparent_native === 1,
      })
      aspectRatio = answer.effectiveAspectRatio
      return answer.data
    },
  )
  if (call.ok) return { data: call.data, aspectRatio }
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
