/*
 * Keeps the records of jobs done on this computer, in the same table as the paid generations.
 * `startLocalJob` gives an id, which must later go to `completeLocalJob` or `failLocalJob`. In
 * between it stands in `runningLocalJobs`, so a job that is never ended counts as active work
 * until the process stops.
 */
import { randomUUID } from 'node:crypto'
import { getDatabase } from '#main/core/database/database.ts'
import { broadcastGenerationSettled } from '#main/spending/account/cost-log.ts'
import { notifyGeneratedFile } from './generated-file-hook.ts'
import { runningLocalJobs } from './generation-records.ts'

export interface LocalJobStart {
  /** Shown as the record's prompt. */
  label: string
  /** Begins with `local/`. */
  modelId: string
  sourceFileName: string
  recipeId: string
  recipeTitle?: string | null | undefined
  orchestrationId?: number | null | undefined
}

export interface LocalJobResult {
  fileName: string
  /** The result's size in pixels, as `800:600`. */
  aspectRatio: string
  outputFormat?: 'png' | 'jpg' | undefined
}

/** Answers the id of the new record. */
export function startLocalJob(job: LocalJobStart): string {
  const id = randomUUID()
  const now = Date.now()
  getDatabase()
    .prepare(
      `INSERT INTO generated_images (id, status, prompt, model_id, aspect_ratio, output_format,
         reference_file_names, recipe_id, recipe_title, created_at, updated_at, kind, source, brand_ids,
         orchestration_id)
       VALUES (?, 'processing', ?, ?, 'auto', 'png', ?, ?, ?, ?, ?, 'image', 'ui', '[]', ?)`,
    )
    .run(
      id,
      job.label,
      job.modelId,
      JSON.stringify([job.sourceFileName]),
      job.recipeId,
      job.recipeTitle ?? null,
      now,
      now,
      job.orchestrationId ?? null,
    )
  // Only after the INSERT: if that throws, no id stays behind in the set.
  runningLocalJobs.add(id)
  return id
}

/** The file exists, so its followers hear of it even when the record has gone meanwhile. */
export function completeLocalJob(id: string, result: LocalJobResult): void {
  // Comes first, so that a failing UPDATE can't leave the job counted as running.
  runningLocalJobs.delete(id)
  const now = Date.now()
  // Has no condition on the status, so a row already marked as failed becomes completed too.
  // Without a given format, COALESCE keeps the 'png' from the start.
  const { changes } = getDatabase()
    .prepare(
      `UPDATE generated_images SET status = 'completed', file_name = ?, aspect_ratio = ?, error = NULL,
         output_format = COALESCE(?, output_format), updated_at = ?, settled_at = ?
       WHERE id = ?`,
    )
    .run(result.fileName, result.aspectRatio, result.outputFormat ?? null, now, now, id)
  if (changes > 0) broadcastGenerationSettled(id, 'completed')
  notifyGeneratedFile(id, result.fileName, true)
}

/** A job that has completed is never turned into a failure. */
export function failLocalJob(id: string, error: string): void {
  runningLocalJobs.delete(id)
  const now = Date.now()
  // No row changes if the job has already ended or its record is gone, and then nothing is
  // broadcast, so a second failure stays silent.
  const { changes } = getDatabase()
    .prepare(
      `UPDATE generated_images SET status = 'failed', error = ?, updated_at = ?, settled_at = ?
       WHERE id = ? AND status = 'processing'`,
    )
    .run(error, now, now, id)
  if (changes > 0) broadcastGenerationSettled(id, 'failed')
}
