import { randomUUID } from 'node:crypto'
import { readBrandFiles } from '#main/core/brand-files.ts'
import { broadcast } from '#main/core/broadcast.ts'
import { afterCommit, statement } from '#main/core/database/database.ts'
import { requestErrorRecovery } from '#main/core/error-recovery.ts'
import type { ErrorCategory, OpenRouterUsage } from '#shared/account/openrouter-errors.ts'
import {
  type CostSource,
  type GenerationKind,
  type GenerationSource,
  type GenerationStatus,
  isKeptElsewhere,
} from '#shared/generation/generation-records.ts'
import { MAX_REFERENCE_IMAGES } from '#shared/generation/generation-rules.ts'
import { parseJsonOrNull } from '#shared/records.ts'

const MAX_BRAND_IDS = 10

/** What the log says about a paid call that has no generation record of its own. */
export interface OpenRouterLogContext {
  kind: GenerationKind
  modelId: string
  /** Shown in the log. */
  prompt: string
  /** As sent to the model, where it differs. */
  fullPrompt?: string | null | undefined
  referenceFileNames?: string[] | null | undefined
  recipeId?: string | null | undefined
  recipeTitle?: string | null | undefined
  taskKey?: string | null | undefined
  taskLabel?: string | null | undefined
  source?: GenerationSource | undefined
  orderId?: string | null | undefined
  attempt?: number | undefined
  requestFingerprint?: string | null | undefined
  brandIds?: string[] | null | undefined
  orchestrationId?: number | null | undefined
  /** Brand logos stay off the board by it. */
  telemetrySource?: string | null | undefined
  /** Stands for the real cost when that can't be found out. */
  estimatedCostUsd?: number | null | undefined
}

export type LogRowOutcome =
  | { ok: true }
  | {
      ok: false
      error: string
      category: ErrorCategory | null
      /** The call may still have cost something: its row stays open until the cost is known. */
      unsettled?: boolean
    }

/** Written before the call is sent, so that no spending goes unseen. Answers the row's id. */
export function insertOpenRouterLogRow(context: OpenRouterLogContext): string {
  const id = randomUUID()
  const now = Date.now()
  const references = context.referenceFileNames ?? []
  const fullPrompt = context.fullPrompt?.trim()
  const brandIds = normalizeBrandIds([
    ...normalizeBrandIds(context.brandIds),
    ...brandIdsForReferenceFiles(references),
  ])
  statement(
    `INSERT INTO generated_images (
         id, status, prompt, full_prompt, model_id, aspect_ratio, output_format, reference_file_names,
         recipe_id, recipe_title, task_key, task_label, created_at, updated_at, kind, source,
         order_id, attempt, request_fingerprint, brand_ids, orchestration_id, telemetry_source,
         estimated_cost_usd
       ) VALUES (?, 'processing', ?, ?, ?, '', '', ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    context.prompt,
    fullPrompt && fullPrompt !== context.prompt.trim() ? fullPrompt : null,
    context.modelId,
    references.length > 0 ? JSON.stringify(references) : null,
    context.recipeId ?? null,
    context.recipeTitle ?? null,
    context.taskKey ?? null,
    context.taskLabel ?? null,
    now,
    now,
    context.kind,
    context.source ?? 'ui',
    context.orderId ?? null,
    context.attempt ?? 1,
    context.requestFingerprint ?? null,
    JSON.stringify(brandIds),
    Number.isInteger(context.orchestrationId) ? Number(context.orchestrationId) : null,
    context.telemetrySource ?? null,
    context.estimatedCostUsd ?? null,
  )
  return id
}

/** An answer without a cost leaves the earlier cost source, but its id and token counts always count. */
export function applyOpenRouterUsage(
  rowId: string,
  usage: OpenRouterUsage,
  costSource: CostSource = 'reported',
): void {
  statement(
    `UPDATE generated_images SET openrouter_generation_id = ?, cost_usd = ?, prompt_tokens = ?,
         completion_tokens = ?, cost_source = COALESCE(?, cost_source)
       WHERE id = ?`,
  ).run(
    usage.generationId,
    usage.costUsd,
    usage.promptTokens,
    usage.completionTokens,
    usage.costUsd === null ? null : costSource,
    rowId,
  )
}

/**
 * A result that arrives after the interface gave up waiting still completes its row, also one that the user has removed.
 * A failure doesn't bring that one back, unless it says where the picture is.
 */
export function finalizeOpenRouterLogRow(rowId: string, outcome: LogRowOutcome): void {
  if (outcome.ok) return completeRow(rowId)
  requestErrorRecovery()
  const now = Date.now()
  const status = outcome.unsettled ? 'unsettled' : 'failed'
  const staysRemoved = Number(!isKeptElsewhere(outcome.error))
  const { changes } = statement(
    `UPDATE generated_images
       SET status = iif(status = 'dismissed' AND ?, status, ?), error = ?, error_category = ?, updated_at = ?, settled_at = ?
       WHERE id = ?`,
  ).run(staysRemoved, status, outcome.error, outcome.category, now, outcome.unsettled ? null : now, rowId)
  if (changes > 0 && status === 'failed') broadcastGenerationSettled(rowId, status)
}

function completeRow(rowId: string): void {
  const now = Date.now()
  const { changes } = statement(
    `UPDATE generated_images
       SET status = 'completed', error = NULL, error_category = NULL, updated_at = ?, settled_at = ? WHERE id = ?`,
  ).run(now, now, rowId)
  if (changes > 0) broadcastGenerationSettled(rowId, 'completed')
}

/**
 * For a call that was never sent. True when its order was given up while it waited, and may have been given anew: then it
 * costs nothing, and must not be sent any more.
 */
export function closeGivenUpRow(rowId: string): boolean {
  const { changes } = statement(
    "UPDATE generated_images SET settled_at = ? WHERE id = ? AND status <> 'processing'",
  ).run(Date.now(), rowId)
  return changes > 0
}

export function broadcastGenerationSettled(id: string, status: GenerationStatus): void {
  afterCommit(() => {
    for (const error of broadcast('generation:settled', { id, status })) {
      console.error('[generation] Could not notify window of settlement:', error)
    }
  })
}

/** The brands that reference files were made for or belong to: a call that uses them is theirs too. */
export function brandIdsForReferenceFiles(fileNames: string[]): string[] {
  const names = [...new Set(fileNames.filter(Boolean))].slice(0, MAX_REFERENCE_IMAGES)
  if (names.length === 0) return []
  const madeFor = statement(
    `SELECT brand_ids FROM generated_images
       WHERE file_name IN (SELECT value FROM json_each(?)) AND brand_ids <> '' ORDER BY created_at`,
  )
    .all(JSON.stringify(names))
    .flatMap((row) => parseReferenceFileNames(row['brand_ids']))
  const owners = readBrandFiles()
    .filter((brand) => brand.fileNames.some((name) => names.includes(name)))
    .map((brand) => brand.brandId)
  return normalizeBrandIds([...madeFor, ...owners])
}

export function normalizeBrandIds(value: unknown): string[] {
  if (!Array.isArray(value)) return []
  const ids = value.filter((id) => typeof id === 'string').map((id) => id.trim())
  return [...new Set(ids.filter(Boolean))].slice(0, MAX_BRAND_IDS)
}

/** The texts in a column that holds a JSON list. */
export function parseReferenceFileNames(text: unknown): string[] {
  const list = parseJsonOrNull(text)
  return Array.isArray(list) ? list.filter((name) => typeof name === 'string' && name !== '') : []
}
