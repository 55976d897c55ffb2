/*
 * Reads one page of the generation history out of `generated_images`. The count and the page use
 * the same WHERE text and the same named parameters, so the total belongs to the list that comes
 * with it. Rows pass through `toDto`, which maps stored values to the shared record type, and then
 * through `logEntry`, which narrows them to what the log shows. Nothing is written here.
 */
import type { GenerationLogEntry } from '#bridge/generation.ts'
import { getDatabase } from '#main/core/database/database.ts'
import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { GENERATION_LOG_PAGE_SIZE } from '#shared/generation/generation-rules.ts'
import { logRetentionCutoff, toDto, type GeneratedImageRow } from './generation-records.ts'

export interface GenerationLog {
  entries: GenerationLogEntry[]
  total: number
  /** Every model that was ever called, for the log's filter. */
  models: string[]
}

/** What was generated and paid for lately, newest first. */
export function listGenerationLog(page: number, modelId?: string | null): GenerationLog {
  const database = getDatabase()
  // An empty model id becomes null, and null switches the model condition off in the SQL.
  const filter = { since: logRetentionCutoff(Date.now()), modelId: modelId || null }
  // For a row without a task key, `task_key <> 'library-tags'` is NULL and would drop it, hence
  // the separate IS NULL.
  const wanted = `created_at >= :since AND (task_key IS NULL OR task_key <> 'library-tags')
    AND (:modelId IS NULL OR model_id = :modelId)`
  const total = database.prepare(`SELECT COUNT(*) AS total FROM generated_images WHERE ${wanted}`).get(filter)
  // Pages count from 1, so page 3 skips two pages of rows. 0, negative numbers and NaN all read as
  // page 1, and 2.7 as page 2.
  const offset = (Math.max(1, Math.floor(page) || 1) - 1) * GENERATION_LOG_PAGE_SIZE
  const rows = database
    .prepare(
      `SELECT * FROM generated_images WHERE ${wanted}
       ORDER BY created_at DESC LIMIT ${GENERATION_LOG_PAGE_SIZE} OFFSET :offset`,
    )
    .all({ ...filter, offset })
  // Takes no filter, so choosing one model doesn't shrink the list to choose from.
  const models = database
    .prepare("SELECT DISTINCT model_id FROM generated_images WHERE model_id <> '' ORDER BY model_id")
    .all()
  return {
    entries: rows.map((row) => logEntry(toDto(row as unknown as GeneratedImageRow))),
    total: Number(total?.['total']),
    models: models.map((row) => String(row['model_id'])),
  }
}

/**
 * Named field by field, which keeps long texts such as `prompt` and `fullPrompt` out of the
 * answer.
 */
function logEntry(record: GenerationRecord): GenerationLogEntry {
  return {
    id: record.id,
    fileName: record.fileName,
    modelId: record.modelId,
    createdAt: record.createdAt,
    status: record.status,
    kind: record.kind,
    recipeId: record.recipeId,
    recipeTitle: record.recipeTitle,
    taskKey: record.taskKey,
    taskLabel: record.taskLabel,
    costUsd: record.costUsd,
    promptTokens: record.promptTokens,
    completionTokens: record.completionTokens,
    openrouterGenerationId: record.openrouterGenerationId,
    source: record.source,
    errorCategory: record.errorCategory,
    costSource: record.costSource,
    orderId: record.orderId,
    attempt: record.attempt,
    settledAt: record.settledAt,
  }
}
