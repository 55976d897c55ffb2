import { broadcast } from '#main/core/broadcast.ts'
import { getDatabase, statement } from '#main/core/database/database.ts'
import { deleteFromLibrary } from '#main/media/library-deletion.ts'
import { sanitizeFileName } from '#main/media/media-names.ts'
import { broadcastGenerationSettled } from '#main/spending/account/cost-log.ts'
import { CHARACTER_TASK_KEY } from '#shared/characters/characters.ts'
import { failureSentence } from '#shared/failures.ts'
import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { CLIENT_TIMEOUT_ERROR, isBrandLogoFileName } from '#shared/generation/generation-rules.ts'
import { CUTOUT_RECIPE_ID } from '#shared/media/cutout-recipe.ts'
import { UPSCALE_RECIPE_ID } from '#shared/media/upscale-recipe.ts'
import {
  getGeneratedImage,
  runningLocalJobs,
  SESSION_STARTED_AT,
  toDto,
  type GeneratedImageRow,
} from './generation-records.ts'

const PAGE_SIZE = 48
const PAGE_SIZE_MAX = 100
const BRAND_IMAGE_FILES_MAX = 200
const RECENT_BY_REFERENCE_MAX = 9
const RECENT_BY_REFERENCE_FILES_MAX = 20

/** What belongs to another screen's work stays off the board, and so do the failures of earlier runs. */
const BOARD_VISIBLE = `(
  (status IN ('processing', 'completed') OR (status = 'failed' AND updated_at >= ${SESSION_STARTED_AT}))
  AND (kind IS NULL OR kind = 'image')
  AND (recipe_id IS NULL OR recipe_id NOT IN ('${CUTOUT_RECIPE_ID}', '${UPSCALE_RECIPE_ID}'))
  AND (task_key IS NULL OR task_key NOT IN ('brand_inspiration', '${CHARACTER_TASK_KEY}', 'photo-edit'))
  AND (telemetry_source IS NULL OR telemetry_source <> 'brand_logo')
)`

/** Null for a record that the board doesn't show. */
export function getBoardRecord(id: string): GenerationRecord | null {
  const row = statement(`SELECT * FROM generated_images WHERE id = ? AND ${BOARD_VISIBLE}`).get(id)
  return row ? toDto(row as unknown as GeneratedImageRow) : null
}

/** For a picture that the board didn't order itself. */
export function showOnBoard(id: string): void {
  const record = getGeneratedImage(id)
  if (record) broadcast('generation:external-started', record)
}

export interface BoardPage {
  limit?: number | undefined
  /** The time and id of the oldest record of the page before. */
  beforeCreatedAt?: number | undefined
  beforeId?: string | undefined
}

/** A page of the board, its oldest record first. */
export function listGeneratedImages({ limit, beforeCreatedAt, beforeId = '' }: BoardPage = {}): {
  images: GenerationRecord[]
  hasMore: boolean
} {
  const size = pageSize(limit)
  const before = Number.isFinite(beforeCreatedAt) ? Number(beforeCreatedAt) : Number.MAX_SAFE_INTEGER
  const rows = statement(
    `SELECT * FROM generated_images
     WHERE created_at <= :before AND (created_at < :before OR id < :beforeId) AND ${BOARD_VISIBLE}
     ORDER BY created_at DESC, id DESC LIMIT :rows`,
  ).all({ before, beforeId, rows: size + 1 })
  const images = rows.slice(0, size).map((row) => toDto(row as unknown as GeneratedImageRow))
  return { images: images.toReversed(), hasMore: rows.length > size }
}

function pageSize(limit: number | undefined): number {
  if (limit === undefined || !Number.isFinite(limit)) return PAGE_SIZE
  return Math.min(PAGE_SIZE_MAX, Math.max(1, Math.floor(limit)))
}

/** The newest images made for a brand, its logos left out. */
export function listBrandImageFileNames(brandId: string): string[] {
  const holdsBrand = "instr(COALESCE(brand_ids, ''), ?) > 0"
  return latestBoardFileNames(
    holdsBrand,
    [JSON.stringify(brandId)],
    BRAND_IMAGE_FILES_MAX,
    isBrandLogoFileName,
  )
}

/** The newest images made with any of these files as a reference. */
export function listImageFileNamesReferencing(fileNames: string[]): string[] {
  const names = [...new Set(fileNames.filter(Boolean))].slice(0, RECENT_BY_REFERENCE_FILES_MAX)
  if (names.length === 0) return []
  const holdsName = names.map(() => "instr(COALESCE(reference_file_names, ''), ?) > 0").join(' OR ')
  const quoted = names.map((name) => JSON.stringify(name))
  return latestBoardFileNames(holdsName, quoted, RECENT_BY_REFERENCE_MAX, (name) => names.includes(name))
}

/** `condition` is written by the caller; what comes from outside goes into `parameters`. */
export function latestBoardFileNames(
  condition: string,
  parameters: string[],
  maximum: number,
  skip: (fileName: string) => boolean = () => false,
): string[] {
  const rows = getDatabase()
    .prepare(
      `SELECT file_name FROM generated_images
       WHERE status = 'completed' AND file_name IS NOT NULL AND (${condition}) AND ${BOARD_VISIBLE}
       ORDER BY created_at DESC LIMIT ?`,
    )
    .all(...parameters, maximum * 2)
  const names = new Set(rows.map((row) => String(row['file_name'])))
  return [...names].filter((name) => !skip(name)).slice(0, maximum)
}

/** Takes a result off the board. Its file goes in the background. */
export function deleteGeneratedImage(id: string): { ok: true } | { ok: false; error: string } {
  const record = getGeneratedImage(id)
  if (!record) return { ok: false, error: failureSentence('errors.missing.boardImage') }
  if (record.status === 'processing') {
    return { ok: false, error: failureSentence('errors.picture.inProgress') }
  }
  if (record.status === 'dismissed' || record.status === 'deleted') {
    return { ok: false, error: failureSentence('errors.picture.removed') }
  }
  if (record.fileName) void deleteFromLibrary(record.fileName)
  getDatabase()
    .prepare("UPDATE generated_images SET status = 'dismissed', updated_at = ? WHERE id = ?")
    .run(Date.now(), id)
  broadcastGenerationSettled(id, 'dismissed')
  return { ok: true }
}

/** The library deleted a file: the records of its making say so. */
export function markGenerationFileDeletedByFileName(fileName: string): void {
  if (!fileName) return
  const records = getDatabase()
    .prepare(
      `UPDATE generated_images SET status = 'deleted', updated_at = ?
       WHERE file_name = ? AND status = 'completed' RETURNING id`,
    )
    .all(Date.now(), sanitizeFileName(fileName))
  for (const record of records) broadcastGenerationSettled(String(record['id']), 'deleted')
}

/** The interface stopped waiting. The result may still arrive and complete the record after all. */
export function markGenerationClientTimeout(id: string): GenerationRecord | null {
  if (!runningLocalJobs.has(id)) {
    const { changes } = getDatabase()
      .prepare(
        `UPDATE generated_images SET status = 'failed', error = ?, updated_at = ?
         WHERE id = ? AND status = 'processing'`,
      )
      .run(CLIENT_TIMEOUT_ERROR, Date.now(), id)
    if (changes > 0) broadcastGenerationSettled(id, 'failed')
  }
  return getGeneratedImage(id)
}
