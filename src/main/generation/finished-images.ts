import { statement } from '#main/core/database/database.ts'
import { normalizeBrandIds, parseReferenceFileNames } from '#main/spending/account/cost-log.ts'

/** A picture that was made here and is still known, with the brands that it was made for. */
export interface FinishedImage {
  id: string
  brandIds: string[]
}

const IS_FINISHED = `status = 'completed' AND (kind IS NULL OR kind = 'image')`

export function findFinishedImage(fileName: string): FinishedImage | null {
  const row = statement(
    `SELECT id, brand_ids FROM generated_images WHERE file_name = ? AND ${IS_FINISHED}
     ORDER BY created_at DESC LIMIT 1`,
  ).get(fileName)
  return row ? toFinishedImage(row) : null
}

/** By the record that it was stored under a moment ago. */
export function getFinishedImage(id: string): FinishedImage | null {
  const row = statement('SELECT id, brand_ids FROM generated_images WHERE id = ?').get(id)
  return row ? toFinishedImage(row) : null
}

/** Which of the files are finished pictures. */
export function finishedImageFiles(fileNames: readonly string[]): Set<string> {
  const rows = statement(
    `SELECT DISTINCT file_name FROM generated_images
     WHERE file_name IN (SELECT value FROM json_each(?)) AND ${IS_FINISHED}`,
  ).all(JSON.stringify(fileNames))
  return new Set(rows.map((row) => String(row['file_name'])))
}

/** The finished pictures of one order, the oldest first: all of them, or those that were drawn from one prompt. */
export function pictureFilesOfOrder(orderId: string, prompt: string | null = null): string[] {
  const rows = statement(
    `SELECT file_name FROM generated_images
     WHERE order_id = ? AND prompt = COALESCE(?, prompt) AND file_name IS NOT NULL AND ${IS_FINISHED}
     ORDER BY created_at`,
  ).all(orderId, prompt)
  return rows.map((row) => String(row['file_name']))
}

function toFinishedImage(row: Record<string, unknown>): FinishedImage {
  return { id: String(row['id']), brandIds: normalizeBrandIds(parseReferenceFileNames(row['brand_ids'])) }
}
