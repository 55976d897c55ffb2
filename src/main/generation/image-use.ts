/*
 * Reports to telemetry that an image was revealed, copied or exported: a `use` event each time,
 * and `first_use` once per record. The file name leads to the record, and its id to the raw row,
 * which holds the telemetry columns.
 */
import { getDatabase } from '#main/core/database/database.ts'
import { getTelemetryConsent, trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { getGeneratedImageByFileName, readGeneratedImageRow } from './generation-records.ts'

export type ImageUse = 'reveal' | 'copy' | 'export'

/** Counts, with the user's consent, that an image was put to use. Never fails the use itself. */
export function trackGeneratedImageUse(fileName: string | null | undefined, kind: ImageUse): void {
  try {
    if (getTelemetryConsent() !== 'granted') return
    const record = fileName ? getGeneratedImageByFileName(fileName) : null
    const row = record && readGeneratedImageRow(record.id)
    // A file without a record is still reported, as source 'other' with an empty model.
    const dimensions = {
      source: row?.telemetry_source ?? 'other',
      model: row?.model_id ?? '',
      features: row?.telemetry_features ?? '',
    }
    trackTelemetry('use', { ...dimensions, kind })
    if (row && markFirstUse(row.id)) trackTelemetry('first_use', dimensions)
  } catch (error) {
    console.error('[telemetry:image-use]', error)
  }
}

/**
 * Tests and marks in one UPDATE, so only the first call for a row gets true.
 */
function markFirstUse(id: string): boolean {
  const { changes } = getDatabase()
    .prepare('UPDATE generated_images SET first_used_at = ? WHERE id = ? AND first_used_at IS NULL')
    .run(Date.now(), id)
  return changes > 0
}
