import type { SQLInputValue, SQLOutputValue } from 'node:sqlite'
import { getDatabase, statement } from '#main/core/database/database.ts'
import type { BrandBuildState, MoodImage } from '#shared/brands/brands.ts'
import { isRecord, parseListOrNull, parseRecordOrNull } from '#shared/records.ts'
import { changesLogos, keptLogoColumns } from './logo-history.ts'

export type Row = Record<string, SQLOutputValue>

/** What a `Brand` is read from. The table holds more, and some of it is long: whoever needs that asks for it by name. */
const RECORD_COLUMNS = `id, name, status, generation_error, failed_order, created_at, updated_at,
  company_description, target_audience, age_range, industry, avoid_list, language,
  preferred_colors, preferred_fonts, reference_file_names, product_file_names, inspiration,
  sliders, archetype, archetype_scores, typography_style,
  imagery_style, illustration_level, imagery_note, illustration_system,
  logo_file_name, logo_svg_file_name, logo_variants, logo_idea, logo_summary,
  colors, fonts, creative_platform, brand_summary, brand_context, past_context, description,
  mood_images, image_prompts, board_plan, build_state, social_free_used,
  pattern_mode, pattern_selection, pattern_assessment, before_build IS NOT NULL AS is_built_anew,
  CASE WHEN json_valid(before_build) THEN before_build ->> '$.plannedBoard.mood_images' END AS planned_board`

export function readBrandRow(id: string): Row | null {
  return statement(`SELECT ${RECORD_COLUMNS} FROM brands WHERE id = ?`).get(id) ?? null
}

/** The most recently changed first. */
export function readBrandRows(): Row[] {
  return statement(`SELECT ${RECORD_COLUMNS} FROM brands ORDER BY updated_at DESC`).all()
}

/** By column. The names come from the code of this folder, never from outside. */
export type BrandColumns = Record<string, SQLInputValue>

export function insertBrandRow(columns: BrandColumns): void {
  const names = Object.keys(columns)
  getDatabase()
    .prepare(`INSERT INTO brands (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`)
    .run(...Object.values(columns))
}

/**
 * An id that no brand has changes nothing. Logos that go from their place stay among those that the brand has had, and
 * with an error goes the order that it was about.
 */
export function writeBrandRow(id: string, columns: BrandColumns): void {
  const logos = changesLogos(columns) ? readLogoColumns(id) : null
  const written = {
    ...('generation_error' in columns && { failed_order: null }),
    ...columns,
    ...(logos && keptLogoColumns(logos, columns)),
  }
  const assignments = Object.keys(written).map((name) => `${name} = ?`)
  getDatabase()
    .prepare(`UPDATE brands SET ${assignments.join(', ')} WHERE id = ?`)
    .run(...Object.values(written), id)
}

export function readLogoColumns(id: string): Row | null {
  const row = statement(
    `SELECT logo_file_name, logo_svg_file_name, logo_idea, logo_summary, logo_variants, build_state, past_logos
     FROM brands WHERE id = ?`,
  ).get(id)
  return row ?? null
}

/** Null stays NULL. */
export function toJson(value: unknown): string | null {
  return value == null ? null : JSON.stringify(value)
}

/** Whatever else a list may hold is no picture, and must not keep the studio from starting. */
export function parseMoodImages(column: unknown): MoodImage[] {
  return (parseListOrNull(column) ?? []).filter(isRecord) as unknown as MoodImage[]
}

/** Nothing that is stored may keep the studio from starting, or a page from opening. */
export function readBuildState(column: unknown): BrandBuildState | null {
  const state = parseRecordOrNull(column)
  if (!state) return null
  const list = (name: string) => (Array.isArray(state[name]) ? state[name].filter(isRecord) : [])
  const [paletteProposals, logoCandidates] = [list('paletteProposals'), list('logoCandidates')]
  return { ...state, paletteProposals, logoCandidates } as unknown as BrandBuildState
}
