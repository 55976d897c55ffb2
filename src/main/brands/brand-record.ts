/*
 * Turns a raw row of the brands table into the Brand that callers work with. Columns go through
 * small readers that parse, normalise or fall back, so that damaged or missing values give null,
 * an empty text or a default. The row supplies almost everything; the analyses of product photos,
 * and the patterns if the caller brings none, are queried here as well. The status can differ from
 * the stored one, because a finished brand that is being built anew may still be shown as done.
 */
import { statement } from '#main/core/database/database.ts'
import {
  illustrationLevelForImageryStyle,
  normalizeIllustrationLevel,
  normalizeSliders,
  type TypographyStyle,
} from '#shared/brands/brand-archetypes.ts'
import { normalizePreferredColors } from '#shared/brands/brand-colors.ts'
import {
  normalizeAgeRange,
  normalizeIllustrationSystem,
  normalizeImageryStyle,
  sanitizeBrandLogoVariants,
  sanitizePreferredFonts,
} from '#shared/brands/brand-fields.ts'
import { type FontSet, normalizeFontSets, type StoredFontSet } from '#shared/brands/brand-fonts.ts'
import type { BoardPlan } from '#shared/brands/brand-plan.ts'
import { normalizeCreativePlatform } from '#shared/brands/brand-text.ts'
import type { Brand, BrandInspiration, ProductShot } from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import type { PatternAssessment } from '#shared/brands/patterns/pattern-proposals.ts'
import { type BrandPattern, PATTERN_MODES } from '#shared/brands/patterns/pattern-recipes.ts'
import { isRecord, parseJsonOrNull, parseListOrNull, parseRecordOrNull } from '#shared/records.ts'
import { parseMoodImages, readBuildState, type Row } from './brand-columns.ts'
import { listBrandPatterns } from './brand-patterns.ts'

/** Without the brand's patterns at hand they are read here. */
export function mapBrand(row: Row, patterns?: BrandPattern[]): Brand {
  const id = String(row['id'])
  const imageryStyle = normalizeImageryStyle(row['imagery_style'])
  // A missing column reads as an empty text here, whereas textOrNull keeps null, for fields where
  // no value means something different from an empty one.
  const text = (column: string) => String(row[column] ?? '')
  const textOrNull = (column: string) => (row[column] == null ? null : String(row[column]))
  const record = (column: string) => parseRecordOrNull(row[column])
  // Lists and records that no rule reads come back as they were stored: only their writers know their insides.
  const list = (column: string) => parseListOrNull(row[column]) as never[] | null
  // Entries that aren't records are dropped, while a missing list stays null: a stored [{"a":1},
  // 3] gives one entry, an empty column gives null and not an empty list.
  const records = (column: string) => list(column)?.filter(isRecord) ?? null
  // Patterns that are passed in count even when the list is empty, since only null or undefined
  // leads to the query. The selection likewise keeps null apart from an empty list, because null
  // means that the user hasn't chosen yet.
  return {
    id,
    name: text('name'),
    companyDescription: text('company_description'),
    preferredColors: normalizePreferredColors(list('preferred_colors')),
    referenceFileNames: list('reference_file_names') ?? [],
    productShots: productShotsFor(list('product_file_names') ?? []),
    logoFileName: textOrNull('logo_file_name'),
    logoSvgFileName: textOrNull('logo_svg_file_name'),
    logoVariants: sanitizeBrandLogoVariants(record('logo_variants')),
    logoIdea: textOrNull('logo_idea'),
    logoSummary: textOrNull('logo_summary'),
    sliders: normalizeSliders(record('sliders')),
    typographyStyle: text('typography_style') as TypographyStyle,
    preferredFonts: sanitizePreferredFonts(record('preferred_fonts')),
    inspiration: readInspiration(record('inspiration')),
    imageryStyle,
    illustrationLevel: readIllustrationLevel(row),
    imageryNote: text('imagery_note'),
    illustrationSystem: normalizeIllustrationSystem(record('illustration_system')),
    archetype: text('archetype'),
    archetypeScores: records('archetype_scores'),
    targetAudience: text('target_audience'),
    ageRange: normalizeAgeRange(list('age_range')),
    industry: text('industry'),
    avoidList: text('avoid_list'),
    language: textOrNull('language'),
    status: isStillFinished(row) ? 'done' : ((row['status'] ?? 'draft') as Brand['status']),
    colors: records('colors')?.filter(({ hex }) => typeof hex === 'string') ?? null,
    creativePlatform: normalizeCreativePlatform(record('creative_platform')),
    brandSummary: textOrNull('brand_summary'),
    brandContext: textOrNull('brand_context'),
    description: textOrNull('description'),
    fonts: readFonts(row['fonts']),
    moodImages: records('mood_images'),
    plannedBoard: records('planned_board'),
    socialFreeUsed: row['social_free_used'] === 1,
    imagePrompts: records('image_prompts'),
    buildState: readBuildState(row['build_state']),
    boardPlan: record('board_plan') as BoardPlan | null,
    patternMode: PATTERN_MODES.find((mode) => mode === row['pattern_mode']) ?? null,
    patternSelection: list('pattern_selection')?.filter((entry) => typeof entry === 'string') ?? null,
    patternAssessment: record('pattern_assessment') as PatternAssessment | null,
    patterns: patterns ?? listBrandPatterns(id),
    generationError: textOrNull('generation_error'),
    failedOrder: record('failed_order') as FailedOrder | null,
    createdAt: Number(row['created_at']),
    updatedAt: Number(row['updated_at']),
  }
}

/** A finished brand that is built anew can be used as it is until the first palette replaces it. */
function isStillFinished(row: Row): boolean {
  // Both conditions are needed: a first build has the same status without the flag, and once the
  // status is no longer 'generating' the stored one is shown.
  if (row['is_built_anew'] !== 1 || row['status'] !== 'generating') return false
  // Without a readable build state this gives undefined, which the array check below turns into
  // false.
  const { paletteProposals } = parseRecordOrNull(row['build_state']) ?? {}
  // Only a list that is there and empty says that no palette has arrived. With one proposal in it
  // the brand shows as generating again, and so does a brand whose earlier board is lost.
  return Array.isArray(paletteProposals) && paletteProposals.length === 0 && !isBoardLost(row)
}

/**
 * The length has to be checked first, because every() is true for an empty list and a brand
 * without pictures would count as lost. Two failed pictures make a lost board; one failed picture
 * beside one with another status doesn't.
 */
function isBoardLost(row: Row): boolean {
  const board = parseMoodImages(row['mood_images'])
  return board.length > 0 && board.every(({ status }) => status === 'failed')
}

/** Brands from before there was a level take that of their style. */
export function readIllustrationLevel(row: Row): number {
  const style = normalizeImageryStyle(row['imagery_style'])
  return normalizeIllustrationLevel(row['illustration_level'], illustrationLevelForImageryStyle(style))
}

function readFonts(column: unknown): FontSet[] | null {
  // Null means that no fonts were stored. Text that is there but can't be parsed, or isn't a list,
  // goes on as an empty list instead.
  if (column == null || column === '') return null
  const stored = parseJsonOrNull(column)
  return normalizeFontSets((Array.isArray(stored) ? stored : []).filter(isFontSet))
}

/**
 * Only the family is checked here, so the other fields of a set are still unproven when
 * normalizeFontSets gets it.
 */
function isFontSet(value: unknown): value is StoredFontSet {
  return isRecord(value) && typeof value['family'] === 'string'
}

/** Without the images that it was read from, nobody knows whether it still counts. */
function readInspiration(stored: Record<string, unknown> | null): BrandInspiration | null {
  // The list of source files is the only part that is checked; everything else in the record comes
  // back as it was stored.
  return Array.isArray(stored?.['sourceFileNames']) ? (stored as unknown as BrandInspiration) : null
}

/** Each photo with what its analysis says, in the order given. */
export function productShotsFor(fileNames: readonly string[]): ProductShot[] {
  if (fileNames.length === 0) return []
  // The names travel as one JSON text that json_each takes apart, so the statement stays the same
  // for any number of photos.
  const rows = statement(
    `SELECT file_name, name, description FROM brand_product_analyses
     WHERE file_name IN (SELECT value FROM json_each(?))`,
  ).all(JSON.stringify(fileNames))
  // The query promises no order and returns nothing for photos without an analysis, so the rows
  // are looked up by file name instead of by position.
  const analyses = new Map(rows.map((row) => [row['file_name'], row]))
  // Going through the given names keeps their order and their duplicates: a name given twice
  // yields two shots with the same analysis. A photo without one gets null for name and
  // description.
  return fileNames.map((fileName) => {
    const { name, description } = analyses.get(fileName) ?? {}
    return {
      fileName,
      name: name == null ? null : String(name),
      description: description == null ? null : String(description),
    }
  })
}
