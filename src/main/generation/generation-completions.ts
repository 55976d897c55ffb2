/*
 * Attaches a finished file to a record that already exists and then tells the rest of the app. The
 * count, the file hook and the broadcast wait for the commit, so nothing is announced for a change
 * that was rolled back. An internal file is still counted, but goes no further.
 */
import { broadcast } from '#main/core/broadcast.ts'
import { afterCommit, getDatabase } from '#main/core/database/database.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { getBoardRecord } from './generation-board.ts'
import { notifyGeneratedFile } from './generated-file-hook.ts'
import { type GeneratedImageRow, readGeneratedImageRow } from './generation-records.ts'

export interface FeatureCompletion {
  fileName: string
  /** As the images call used it. */
  aspectRatio: string
  outputFormat?: 'png' | 'jpg' | undefined
  recipeTitle?: string | null | undefined
  telemetry?: { source?: string; features?: string } | undefined
  /** Working material of its feature: neither shown on the board nor uploaded. */
  internal?: boolean | undefined
}

/** Gives a feature's paid call the image that came of it. Whether the call succeeded was settled before. */
export function completeGeneratedImageRow(id: string, completion: FeatureCompletion): void {
  // Read before attachFile, which fills file_name: afterwards a first image couldn't be told from
  // a replaced one.
  const before = readGeneratedImageRow(id)
  attachFile(id, completion)
  afterCommit(() => {
    if (before) countFirstImage(before)
    if (completion.internal) return
    notifyGeneratedFile(id, completion.fileName)
    const record = getBoardRecord(id)
    if (record) broadcast('generation:external-started', record)
  })
}

/**
 * A new recipe title replaces the stored one, and null keeps it. Telemetry works the other way
 * round: stored values stay, and the completion fills only columns that are NULL.
 */
function attachFile(id: string, completion: FeatureCompletion): void {
  const { fileName, aspectRatio, outputFormat = 'jpg', recipeTitle = null, telemetry } = completion
  getDatabase()
    .prepare(
      `UPDATE generated_images SET file_name = ?, aspect_ratio = ?, output_format = ?, error = NULL,
         recipe_title = COALESCE(?, recipe_title), updated_at = ?,
         telemetry_source = COALESCE(telemetry_source, ?),
         telemetry_features = COALESCE(telemetry_features, ?)
       WHERE id = ?`,
    )
    .run(
      fileName,
      aspectRatio,
      outputFormat,
      recipeTitle,
      Date.now(),
      telemetry?.source ?? 'other',
      telemetry?.features ?? '',
      id,
    )
}

/**
 * A record that already had a file isn't counted again. The row is read anew for its telemetry,
 * which attachFile may have filled a moment ago, while `before` still shows the old state.
 */
function countFirstImage(before: GeneratedImageRow): void {
  if (before.status !== 'completed' || (before.kind ?? 'image') !== 'image' || before.file_name) return
  const row = readGeneratedImageRow(before.id)
  trackTelemetry('gen', {
    source: row?.telemetry_source ?? 'other',
    model: before.model_id,
    features: row?.telemetry_features ?? '',
  })
}
