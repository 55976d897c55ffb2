import type { SQLOutputValue } from 'node:sqlite'
import { statement } from '#main/core/database/database.ts'
import type { MoodImage } from '#shared/brands/brands.ts'
import { isRecord, parseRecordOrNull } from '#shared/records.ts'
import { failedPicture } from './brand-board.ts'
import { type BrandColumns, parseMoodImages, readBrandRow, writeBrandRow } from './brand-columns.ts'
import { returningContext, waitingContext } from './brand-context.ts'

/**
 * A finished brand is built anew: its build waits in a column of its own, and so does everything that the new one
 * replaces later, until that has a board.
 */
export function putBuildAside(id: string): void {
  putAside(id, statement('SELECT build_state FROM brands WHERE id = ?').get(id))
}

/** A new build proposes patterns of its own. */
export function putPatternsAside(id: string): void {
  putAside(id, statement('SELECT pattern_selection FROM brands WHERE id = ?').get(id))
  writeBrandRow(id, { pattern_selection: null, updated_at: Date.now() })
}

/** Before the brand takes on a palette that nobody has accepted yet. */
export function putIdentityAside(id: string): void {
  const row = readBrandRow(id)
  if (!row || !isBuiltAnew(id)) return
  const replaced = statement(
    // The essence is written by a model too: a brand that comes back doesn't pay for it again.
    `SELECT language, colors, fonts, description, brand_summary, creative_platform,
       illustration_system, board_plan, pattern_assessment, style_essence, style_essence_hash,
       logo_file_name, logo_svg_file_name, logo_idea, logo_summary
     FROM brands WHERE id = ?`,
  )
  putAside(id, { ...replaced.get(id), past_context: waitingContext(row) })
}

/** What an assistant sets while the new build waits for the user holds for the brand as it was too. */
export function keepNewLanguage(id: string): void {
  const { language: _, ...rest } = readBeforeBuild(id)
  if (isBuiltAnew(id)) writeBrandRow(id, { before_build: JSON.stringify(rest) })
}

/** Before a new board is drawn: the old one is kept until that has a picture. */
export function putBoardAside(id: string): void {
  putAside(id, readBoard(id))
}

function readBoard(id: string): Record<string, SQLOutputValue> | undefined {
  return statement('SELECT mood_images, image_prompts FROM brands WHERE id = ?').get(id)
}

/** The new board has a picture. */
export function forgetOldBoard(id: string): void {
  if ('mood_images' in readAside(id)) writeBrandRow(id, { before_build: null })
}

/**
 * No picture of the new board came. Its plan waits for a retry, and everything else that the build has replaced goes
 * on waiting.
 */
export function giveBackBoard(id: string): boolean {
  const { mood_images: board, image_prompts: prompts = null, ...rest } = readAside(id)
  if (board === undefined) return false
  writeBrandRow(id, {
    mood_images: JSON.stringify(parseMoodImages(board).map(settledPicture)),
    image_prompts: prompts,
    before_build: JSON.stringify({ ...rest, plannedBoard: readBoard(id) }),
  })
  return true
}

/** The new board takes the place of the old one once more. False when none was planned. */
export function takeUpPlannedBoard(id: string): boolean {
  const { plannedBoard } = readBeforeBuild(id)
  if (!isRecord(plannedBoard)) return false
  putBoardAside(id)
  writeBrandRow(id, plannedBoard as BrandColumns)
  return true
}

/** Whoever was redoing one when the board was put aside has ended without finding it, or finds it as a failed one. */
function settledPicture(image: MoodImage): MoodImage {
  return image.status === 'processing' ? failedPicture(image, 'Image generation failed.') : image
}

/** The brand was finished before the build that is underway. */
export function isBuiltAnew(id: string): boolean {
  return 'build_state' in readAside(id)
}

/** What stood there before the build stands there again, but for what a brief that has changed meanwhile makes untrue. */
export function giveBackBrand(id: string): void {
  const columns = readAside(id)
  const context = 'past_context' in columns && {
    brand_context: returningContext({ ...readBrandRow(id), ...columns }),
  }
  writeBrandRow(id, { ...context, ...columns, before_build: null, updated_at: Date.now() })
}

/** What is replaced for the second time isn't what the brand had before. */
function putAside(id: string, replaced: Record<string, SQLOutputValue> | undefined): void {
  writeBrandRow(id, { before_build: JSON.stringify({ ...replaced, ...readAside(id) }) })
}

/** The columns that wait. A plan waits with them only until something else is put aside. */
function readAside(id: string): BrandColumns {
  const { plannedBoard: _, ...columns } = readBeforeBuild(id)
  return columns as BrandColumns
}

function readBeforeBuild(id: string): Record<string, unknown> {
  const row = statement('SELECT before_build FROM brands WHERE id = ?').get(id)
  return parseRecordOrNull(row?.['before_build']) ?? {}
}
