/*
 * Keeps the `generated_images` table: creates and extends it, reads and inserts rows, closes what
 * an earlier run left open and deletes what is too old. `migrateGeneratedImages` has to run before
 * the rest. Rows leave as `GenerationRecord`s through `toDto`, while `readGeneratedImageRow` hands
 * out the raw row. A row is open while `settled_at` is null, and `runningLocalJobs` holds in
 * memory which local jobs this process has in hand. `failOrphanedGenerations` doesn't look at that
 * set, so it must run before this run starts any work of its own.
 */
import { isPackaged } from '#desktop/app.ts'
import { addMissingColumns, getDatabase, statement } from '#main/core/database/database.ts'
import { sanitizeFileName } from '#main/media/media-names.ts'
import { modelDownload } from '#main/media/model-files.ts'
import {
  broadcastGenerationSettled,
  normalizeBrandIds,
  parseReferenceFileNames,
} from '#main/spending/account/cost-log.ts'
import { isErrorCategory } from '#shared/account/openrouter-errors.ts'
import { UNSETTLED_AFTER_MS } from '#shared/account/spend-limits.ts'
import { CHARACTER_TASK_KEY, characterAssetIsInternal } from '#shared/characters/characters.ts'
import {
  type GenerationRecord,
  isCostSource,
  isGenerationKind,
  isGenerationStatus,
  normalizeGenerationSource,
  parsePromptBar,
} from '#shared/generation/generation-records.ts'
import { GENERATION_LOST_ERROR, LOG_RETENTION_DAYS } from '#shared/generation/generation-rules.ts'
import { MEDIA_TAGS_TASK_KEY } from '#shared/media/media-tags.ts'
import { tellsOfStyleSheet } from '#shared/styles/styles.ts'

/** A row of `generated_images` as it is stored. Other features get a `GenerationRecord`. */
export interface GeneratedImageRow {
  id: string
  status: string
  prompt: string
  model_id: string
  aspect_ratio: string
  output_format: string
  file_name: string | null
  error: string | null
  /**
   * Milliseconds since 1970, as `Date.now()` gives them; the other times in a row have the same
   * unit.
   */
  created_at: number
  updated_at: number
  /**
   * A JSON array as text. `brand_ids` has the same form and goes through the same parser.
   */
  reference_file_names: string | null
  recipe_id: string | null
  recipe_title: string | null
  user_prompt: string | null
  full_prompt: string | null
  transparent_bg_color: string | null
  /**
   * A number in place of a boolean, where 1 means true. Of the columns added later it is the one
   * that can't be null; older rows get 0.
   */
  transparent_native: number
  key_color_decision: string | null
  kind: string | null
  task_key: string | null
  task_label: string | null
  cost_usd: number | null
  prompt_tokens: number | null
  completion_tokens: number | null
  openrouter_generation_id: string | null
  source: string | null
  error_category: string | null
  cost_source: string | null
  order_id: string | null
  attempt: number | null
  request_fingerprint: string | null
  /**
   * Null while the outcome or the cost is still open. The partial index `idx_generated_open`
   * covers just those rows.
   */
  settled_at: number | null
  brand_ids: string | null
  orchestration_id: number | null
  prompt_bar: string | null
  resolution: string | null
  quality: string | null
  telemetry_source: string | null
  telemetry_features: string | null
  first_used_at: number | null
  scene_notes: string | null
  estimated_cost_usd: number | null
}

/** When this run began: the board also shows what failed since then. */
export const SESSION_STARTED_AT = Date.now()

/** Local jobs that this process is working on. */
export const runningLocalJobs = new Set<string>()

/** A paid call older than this no longer holds up quitting. */
export const PAID_ACTIVE_MAX_AGE_MS = UNSETTLED_AFTER_MS + 15 * 60_000

const DAY_MS = 24 * 60 * 60_000

/**
 * Can run at every start, because each statement passes over what is already there. For the same
 * reason a new column belongs in `LATER_COLUMNS` and not in the CREATE TABLE: a database that has
 * the table would never get it from there.
 */
export function migrateGeneratedImages(): void {
  const database = getDatabase()
  database.exec(
    `CREATE TABLE IF NOT EXISTS generated_images (
       id TEXT PRIMARY KEY NOT NULL,
       status TEXT NOT NULL,
       prompt TEXT NOT NULL,
       model_id TEXT NOT NULL,
       aspect_ratio TEXT NOT NULL,
       output_format TEXT NOT NULL,
       file_name TEXT,
       error TEXT,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_generated_created ON generated_images (created_at DESC)`,
  )
  // Has to come before the indexes below: they name columns such as `order_id` and `settled_at`,
  // which a freshly created table doesn't have yet.
  addMissingColumns('generated_images', LATER_COLUMNS)
  // The last two hold all that the log and the lists of files search by: the rows themselves are long.
  database.exec(
    `CREATE INDEX IF NOT EXISTS idx_generated_order ON generated_images (order_id);
     CREATE INDEX IF NOT EXISTS idx_generated_fingerprint ON generated_images (request_fingerprint, created_at DESC);
     CREATE INDEX IF NOT EXISTS idx_generated_orchestration ON generated_images (orchestration_id, created_at DESC);
     CREATE INDEX IF NOT EXISTS idx_generated_file_name ON generated_images (file_name);
     CREATE INDEX IF NOT EXISTS idx_generated_open ON generated_images (status) WHERE settled_at IS NULL;
     CREATE INDEX IF NOT EXISTS idx_generated_log ON generated_images (created_at DESC, model_id, task_key);
     CREATE INDEX IF NOT EXISTS idx_generated_files
       ON generated_images (created_at DESC, file_name, brand_ids, reference_file_names)
       WHERE file_name IS NOT NULL`,
  )
}

/** In the order in which they were added, so that old databases and new ones end up alike. */
const LATER_COLUMNS = {
  reference_file_names: 'TEXT',
  recipe_id: 'TEXT',
  recipe_title: 'TEXT',
  user_prompt: 'TEXT',
  full_prompt: 'TEXT',
  transparent_bg_color: 'TEXT',
  transparent_native: 'INTEGER NOT NULL DEFAULT 0',
  key_color_decision: 'TEXT',
  kind: 'TEXT',
  task_key: 'TEXT',
  task_label: 'TEXT',
  cost_usd: 'REAL',
  prompt_tokens: 'INTEGER',
  completion_tokens: 'INTEGER',
  openrouter_generation_id: 'TEXT',
  source: 'TEXT',
  error_category: 'TEXT',
  cost_source: 'TEXT',
  order_id: 'TEXT',
  attempt: 'INTEGER',
  request_fingerprint: 'TEXT',
  settled_at: 'INTEGER',
  brand_ids: 'TEXT',
  orchestration_id: 'INTEGER',
  prompt_bar: 'TEXT',
  resolution: 'TEXT',
  quality: 'TEXT',
  telemetry_source: 'TEXT',
  telemetry_features: 'TEXT',
  first_used_at: 'INTEGER',
  scene_notes: 'TEXT',
  estimated_cost_usd: 'REAL',
} satisfies Partial<Record<keyof GeneratedImageRow, string>>

/**
 * Takes in the keys of `LATER_COLUMNS`, so a column added there can be inserted without a change
 * here. The names end up in the SQL text itself, which is why an insert picks them from this list
 * and not from the keys of the row it is given.
 */
const COLUMNS = [
  'id',
  'status',
  'prompt',
  'model_id',
  'aspect_ratio',
  'output_format',
  'file_name',
  'error',
  'created_at',
  'updated_at',
  ...(Object.keys(LATER_COLUMNS) as (keyof typeof LATER_COLUMNS)[]),
] as const

export function getGeneratedImage(id: string): GenerationRecord | null {
  const row = readGeneratedImageRow(id)
  return row && toDto(row)
}

/** The newest record of a media file. */
export function getGeneratedImageByFileName(fileName: string): GenerationRecord | null {
  // The stored name is compared with the sanitized one, so a row is found only if its `file_name`
  // already has that form.
  const row = statement(
    'SELECT * FROM generated_images WHERE file_name = ? ORDER BY created_at DESC LIMIT 1',
  ).get(sanitizeFileName(fileName))
  return row ? toDto(row as unknown as GeneratedImageRow) : null
}

/** The whole row, for the code that works on it. */
export function readGeneratedImageRow(id: string): GeneratedImageRow | null {
  const row = statement('SELECT * FROM generated_images WHERE id = ?').get(id)
  return (row as unknown as GeneratedImageRow | undefined) ?? null
}

/** Every column that isn't given stays empty. */
export function insertGeneratedImageRow(row: Partial<GeneratedImageRow>): void {
  // An undefined value leaves its column out of the statement, so the column's default applies,
  // while null is written as null. `{ id: 'a', error: null }` gives `(id, error) VALUES (?, ?)`.
  // Leaving out a column that is NOT NULL without a default, such as `prompt`, makes the INSERT
  // fail.
  const columns = COLUMNS.filter((column) => row[column] !== undefined)
  getDatabase()
    .prepare(
      `INSERT INTO generated_images (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
    )
    .run(...columns.map((column) => row[column] ?? null))
}

/**
 * Fits stored text to the narrower types of the record: an unknown status reads as 'failed', an
 * unknown kind as 'image', an unknown error category or cost source as null, and an attempt of
 * null or 0 as 1. The row itself isn't changed. `hasStyleSheet` and `modelDownload` are present
 * only when they apply, so test for them and don't expect false or null.
 */
export function toDto(row: GeneratedImageRow): GenerationRecord {
  const referenceFileNames = parseReferenceFileNames(row.reference_file_names)
  return {
    id: row.id,
    status: isGenerationStatus(row.status) ? row.status : 'failed',
    prompt: row.prompt,
    fullPrompt: showsCharacterIdentity(row, referenceFileNames) && isPackaged() ? null : row.full_prompt,
    sceneNotes: row.scene_notes,
    keyColorDecision: row.key_color_decision,
    modelId: row.model_id,
    aspectRatio: row.aspect_ratio,
    resolution: row.resolution,
    outputFormat: row.output_format === 'png' ? 'png' : 'jpg',
    fileName: row.file_name,
    referenceFileNames,
    recipeId: row.recipe_id,
    recipeTitle: row.recipe_title,
    userPrompt: row.user_prompt,
    error: row.error,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    kind: isGenerationKind(row.kind) ? row.kind : 'image',
    taskKey: row.task_key,
    taskLabel: row.task_label,
    costUsd: row.cost_usd,
    promptTokens: row.prompt_tokens,
    completionTokens: row.completion_tokens,
    openrouterGenerationId: row.openrouter_generation_id,
    source: normalizeGenerationSource(row.source),
    brandIds: normalizeBrandIds(parseReferenceFileNames(row.brand_ids)),
    orchestrationId: Number.isInteger(row.orchestration_id) ? row.orchestration_id : null,
    promptBar: parsePromptBar(row.prompt_bar),
    errorCategory: isErrorCategory(row.error_category) ? row.error_category : null,
    costSource: isCostSource(row.cost_source) ? row.cost_source : null,
    orderId: row.order_id,
    attempt: typeof row.attempt === 'number' && row.attempt > 0 ? row.attempt : 1,
    settledAt: row.settled_at,
    ...(!row.prompt_bar && tellsOfStyleSheet(row.full_prompt) && { hasStyleSheet: true }),
    ...downloadThatHoldsUp(row),
  }
}

/** Work on this computer stands still while its network arrives, also the cut-out of a picture already paid for. */
function downloadThatHoldsUp(row: GeneratedImageRow): Pick<GenerationRecord, 'modelDownload'> {
  // Only work in progress can be waiting, so finished rows of a long list cost nothing more here.
  if (row.status !== 'processing') return {}
  const wantsCutOut = row.transparent_native === 1 || row.transparent_bg_color !== null
  // An id or a cost shows that the paid call has come back, so what a transparent picture still
  // needs is work on this computer. With neither, the row is waiting for the answer and a download
  // has nothing to do with it.
  const isAnswered = row.openrouter_generation_id !== null || row.cost_usd !== null
  const download = runningLocalJobs.has(row.id) || (wantsCutOut && isAnswered) ? modelDownload() : null
  return download ? { modelDownload: download } : {}
}

/**
 * One internal character asset among the references is enough, whatever the task was. In a
 * packaged app `toDto` then answers null for the full prompt, while an unpackaged one still shows
 * it.
 */
function showsCharacterIdentity(row: GeneratedImageRow, referenceFileNames: string[]): boolean {
  return row.task_key === CHARACTER_TASK_KEY || referenceFileNames.some(characterAssetIsInternal)
}

/**
 * What the last run left in progress. A lost local job has simply failed; a paid call may have been answered and
 * billed, so it stays open until its cost is known.
 */
export function failOrphanedGenerations(): number {
  const database = getDatabase()
  const now = Date.now()
  // Must come before the second UPDATE. That one doesn't test for `local/`, so run first it would
  // turn lost local jobs into 'unsettled' ones as well. RETURNING gives the ids to broadcast.
  const lostJobs = database
    .prepare(
      `UPDATE generated_images SET status = 'failed', error = ?, updated_at = ?, settled_at = ?
       WHERE status = 'processing' AND settled_at IS NULL AND model_id LIKE 'local/%' RETURNING id`,
    )
    .all(GENERATION_LOST_ERROR, now, now)
  for (const job of lostJobs) broadcastGenerationSettled(String(job['id']), 'failed')
  // `settled_at` stays null here, unlike above, and no settling is broadcast. The status
  // 'unsettled' also keeps these rows out of `pruneOldLogRows`, however old they get.
  const openCalls = database
    .prepare(
      `UPDATE generated_images SET status = 'unsettled', error = ?, updated_at = ?
       WHERE status = 'processing' AND settled_at IS NULL`,
    )
    .run(GENERATION_LOST_ERROR, now)
  const closed = lostJobs.length + Number(openCalls.changes)
  if (closed > 0) console.log(`[generation] closed ${closed} orphaned processing row(s)`)
  return closed
}

/**
 * Shared by the log and the pruning so that their limits meet: the log lists rows from this moment
 * on, and pruning takes only those before it. No row disappears while the log would still list it.
 */
export function logRetentionCutoff(now: number): number {
  return now - LOG_RETENTION_DAYS * DAY_MS
}

/** Finished images stay for ever, and so does whatever may still turn out to have cost something. */
export function pruneOldLogRows(now = Date.now()): number {
  // Of the rows before the cutoff, failed ones go, and so do completed ones without a file, such
  // as a call that brought back only text.
  const { changes } = getDatabase()
    .prepare(
      `DELETE FROM generated_images WHERE created_at < ? AND status NOT IN ('processing', 'unsettled')
         AND NOT (status = 'completed' AND file_name IS NOT NULL)`,
    )
    .run(logRetentionCutoff(now))
  return Number(changes)
}

/** Work that quitting now would lose. Nobody ordered the tags of new files, and the library offers to fetch them later. */
export function countActiveGenerations(): number {
  // `IS NOT` also holds for rows whose `task_key` is null, which `<>` would leave out of the
  // count.
  const row = getDatabase()
    .prepare(
      `SELECT COUNT(*) AS paid FROM generated_images
       WHERE status = 'processing' AND model_id NOT LIKE 'local/%' AND created_at > ? AND task_key IS NOT ?`,
    )
    .get(Date.now() - PAID_ACTIVE_MAX_AGE_MS, MEDIA_TAGS_TASK_KEY)
  // Local jobs are counted from memory, and the query leaves out `local/` models so that none
  // counts twice. Two paid calls and one local job make 3.
  return Number(row?.['paid'] ?? 0) + runningLocalJobs.size
}
