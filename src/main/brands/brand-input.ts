/*
 * Turns the unchecked fields of a brief or a patch into columns ready to be stored. Fields that
 * stand alone go through a table of rules, while those that depend on each other, such as the
 * logo, the personality and the imagery, have functions of their own. A brief fills its columns
 * even where a field is absent; a patch is laid over the stored row and also brings along what
 * follows from the change. Nothing is written to the database here: both ways only return columns,
 * or throw when no name is left.
 */
import type { SQLInputValue } from 'node:sqlite'
import type { BrandBrief, BrandPatch } from '#bridge/brands.ts'
import {
  BRAND_ARCHETYPES_BY_KEY,
  illustrationLevelForImageryStyle,
  imageryStyleForIllustrationLevel,
  normalizeIllustrationLevel,
  normalizeSliders,
  scoreArchetypes,
} from '#shared/brands/brand-archetypes.ts'
import { normalizePreferredColors, sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import {
  normalizeAgeRange,
  normalizeIllustrationSystem,
  normalizeImageryNote,
  normalizeImageryStyle,
  normalizeReferenceNames,
  normalizeTypography,
} from '#shared/brands/brand-fields.ts'
import {
  BRAND_SUMMARY_MAX_CHARS,
  BRAND_TEXT_MAX_CHARS,
  compactBrandText,
  normalizeCreativePlatform,
} from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { PATTERN_MODES, type PatternMode } from '#shared/brands/patterns/pattern-recipes.ts'
import { failureSentence } from '#shared/failures.ts'
import { textOrEmpty, trimmedText } from '#shared/records.ts'
import { type BrandColumns, type Row, toJson } from './brand-columns.ts'
import { contextColumns } from './brand-context.ts'
import { mapBrand } from './brand-record.ts'
import { fontColumns, logoVariantColumns, preferredFontColumns } from './brand-writers.ts'

/** The fields as they arrive; each is read by its own rule. */
export type Unchecked<Fields> = { [Field in keyof Fields]?: unknown }

const NAME_REQUIRED = failureSentence('errors.brand.name')

/**
 * The column to write, and how to read an unchecked value into what it stores.
 */
type ColumnRule = [column: string, read: (value: unknown) => SQLInputValue]

/** Fields that are stored by themselves, in a new brand and in a changed one alike. */
const BRIEF_RULES = {
  companyDescription: ['company_description', plainText],
  targetAudience: ['target_audience', plainText],
  industry: ['industry', plainText],
  avoidList: ['avoid_list', plainText],
  preferredColors: ['preferred_colors', (value) => JSON.stringify(normalizePreferredColors(value))],
  referenceFileNames: ['reference_file_names', (value) => JSON.stringify(normalizeReferenceNames(value))],
  productFileNames: ['product_file_names', (value) => JSON.stringify(normalizeReferenceNames(value))],
  logoFileName: ['logo_file_name', trimmedText],
  logoSvgFileName: ['logo_svg_file_name', trimmedText],
  typographyStyle: ['typography_style', (value) => normalizeTypography(value)],
  imageryNote: ['imagery_note', normalizeImageryNote],
  ageRange: ['age_range', (value) => JSON.stringify(normalizeAgeRange(value))],
} satisfies Partial<Record<keyof BrandBrief, ColumnRule>>

/**
 * Only a patch may set these: a brief that carries them has them ignored.
 */
const RESULT_RULES = {
  logoIdea: ['logo_idea', trimmedText],
  logoSummary: ['logo_summary', trimmedText],
  language: ['language', plainText],
  illustrationSystem: ['illustration_system', (value) => toJson(normalizeIllustrationSystem(value))],
  creativePlatform: ['creative_platform', (value) => toJson(normalizeCreativePlatform(value))],
  colors: ['colors', listOrEmpty],
  moodImages: ['mood_images', listOrEmpty],
  imagePrompts: ['image_prompts', listOrEmpty],
  brandSummary: ['brand_summary', (value) => compactBrandText(textOrEmpty(value), BRAND_SUMMARY_MAX_CHARS)],
  description: ['description', (value) => compactBrandText(textOrEmpty(value), BRAND_TEXT_MAX_CHARS)],
} satisfies Partial<Record<keyof BrandPatch, ColumnRule>>

export function briefColumns(brief: Unchecked<BrandBrief>): BrandColumns {
  const name = trimmedText(brief.name)
  if (!name) throw new Error(NAME_REQUIRED)
  // The archetype and its scores below fall back on what these sliders yield.
  const sliders = normalizeSliders(brief.sliders)
  const { primary, ranked } = scoreArchetypes(sliders)
  const level = normalizeIllustrationLevel(
    brief.illustrationLevel,
    illustrationLevelForImageryStyle(brief.imageryStyle),
  )
  // All rules are applied, not just those of the fields that came: an absent text field is stored
  // as '' rather than left out.
  return {
    name,
    ...columnsByRule(BRIEF_RULES, brief, Object.keys(BRIEF_RULES)),
    sliders: JSON.stringify(sliders),
    archetype: archetypeKey(brief.archetype) ?? primary,
    archetype_scores: JSON.stringify(Array.isArray(brief.archetypeScores) ? brief.archetypeScores : ranked),
    ...imageryColumns(level),
    pattern_mode: patternMode(brief.patternMode) ?? 'none',
    ...preferredFontColumns(brief.preferredFonts),
  }
}

/** What a patch writes into the stored row, with everything that follows from it. */
export function patchColumns(row: Row, patch: Unchecked<BrandPatch>, now: number): BrandColumns {
  const stored = mapBrand(row, [])
  const name = typeof patch.name === 'string' ? patch.name.trim() : stored.name
  if (!name) throw new Error(NAME_REQUIRED)
  // An undefined value counts as not given and leaves its column alone. Null is given: it empties
  // the industry to '' and the logo file to NULL.
  const fields = Object.entries(patch).flatMap(([field, value]) => (value === undefined ? [] : [field]))
  const given = columnsByRule({ ...BRIEF_RULES, ...RESULT_RULES }, patch, fields)
  // Later spreads win, so the logo columns must come after `given`. The context is compared with
  // the row through `given`, where the texts are already trimmed: added spaces at the end alone
  // don't count as a change of a trimmed text.
  return {
    name,
    ...given,
    ...logoColumns(stored, patch, given),
    ...personalityColumns(stored, patch),
    ...imageryColumns(patchedIllustrationLevel(stored, patch)),
    ...(patch.patternMode !== undefined && { pattern_mode: patternMode(patch.patternMode) }),
    ...(patch.preferredFonts !== undefined && preferredFontColumns(patch.preferredFonts)),
    ...(patch.fonts !== undefined &&
      fontColumns(patch.fonts, patch.preferredFonts === undefined && stored.preferredFonts !== null)),
    ...contextColumns(row, given),
    ...(patch.colors !== undefined && reviewedPaletteColumns(stored, patch.colors, now)),
    updated_at: now,
  }
}

/** A new logo leaves nothing of the old one behind, unless it comes with the patch. Versions go with their logo. */
function logoColumns(stored: Brand, patch: Unchecked<BrandPatch>, given: BrandColumns): BrandColumns {
  const file = given['logo_file_name']
  const columns: BrandColumns = {}
  // Undefined means that the patch has no logo file; null takes the logo away and clears the rest
  // too. If 'a.png' becomes 'b.png' with a new idea, the idea is stored while the SVG file and the
  // summary become NULL.
  if (file !== undefined && file !== stored.logoFileName) {
    for (const column of ['logo_svg_file_name', 'logo_idea', 'logo_summary']) {
      columns[column] = given[column] ?? null
    }
  }
  if (patch.logoVariants !== undefined) Object.assign(columns, logoVariantColumns(patch.logoVariants))
  return columns
}

function personalityColumns(stored: Brand, patch: Unchecked<BrandPatch>): BrandColumns {
  const moved = patch.sliders !== undefined
  const sliders = moved ? normalizeSliders(patch.sliders) : stored.sliders
  const { primary, ranked } = scoreArchetypes(sliders)
  // Moved sliders drop the stored archetype unless the patch names a valid one. An unknown key
  // also ends up as `primary`, the best match of the sliders.
  const kept = patch.archetype === undefined && !moved ? stored.archetype : archetypeKey(patch.archetype)
  // Given scores win over computed ones. `false` means that neither the scores nor the sliders
  // were given, and the stored scores stay.
  const scores = patch.archetypeScores === undefined ? moved && ranked : patch.archetypeScores
  return {
    sliders: JSON.stringify(sliders),
    archetype: kept || primary,
    ...(scores !== false && { archetype_scores: toJson(scores) }),
  }
}

/**
 * The level outranks the style when a patch has both. With neither, the stored level is written
 * again.
 */
function patchedIllustrationLevel(stored: Brand, patch: Unchecked<BrandPatch>): number {
  if (patch.illustrationLevel !== undefined) return normalizeIllustrationLevel(patch.illustrationLevel)
  if (patch.imageryStyle === undefined) return stored.illustrationLevel
  return illustrationLevelForImageryStyle(normalizeImageryStyle(patch.imageryStyle, stored.imageryStyle))
}

/**
 * Both columns come from the level, so that they can't contradict each other.
 */
function imageryColumns(level: number): BrandColumns {
  return { imagery_style: imageryStyleForIllustrationLevel(level), illustration_level: level }
}

/** While a guided build waits for the palette, changed colours belong to the proposal that is chosen there. */
function reviewedPaletteColumns({ buildState }: Brand, colors: unknown, now: number): BrandColumns {
  if (buildState?.mode !== 'guided' || buildState.stage !== 'palette_review') return {}
  // Only the selected proposal takes the colours; the others stay as they were offered. The state
  // is one JSON column and has to be written back whole.
  const paletteProposals = buildState.paletteProposals.map((proposal) =>
    proposal.id === buildState.selectedPaletteId
      ? { ...proposal, colors: sanitizeBrandColors(colors) }
      : proposal,
  )
  return { build_state: JSON.stringify({ ...buildState, paletteProposals, updatedAt: now }) }
}

function columnsByRule(
  rules: Record<string, ColumnRule>,
  fields: Record<string, unknown>,
  names: readonly string[],
): BrandColumns {
  const columns: BrandColumns = {}
  for (const name of names) {
    // The names may come from outside. `hasOwn` keeps one like "constructor" from finding an
    // inherited property, and a name without a rule is skipped. So only column names from the
    // tables reach the SQL.
    const rule = Object.hasOwn(rules, name) ? rules[name] : undefined
    if (rule) columns[rule[0]] = rule[1](fields[name])
  }
  return columns
}

function plainText(value: unknown): string {
  return trimmedText(value) ?? ''
}

/**
 * Anything but an array, null included, becomes an empty list.
 */
function listOrEmpty(value: unknown): string {
  return JSON.stringify(Array.isArray(value) ? value : [])
}

function archetypeKey(value: unknown): string | null {
  return typeof value === 'string' && BRAND_ARCHETYPES_BY_KEY.has(value) ? value : null
}

/**
 * Null for an unknown mode; a brief then takes 'none'.
 */
function patternMode(value: unknown): PatternMode | null {
  return PATTERN_MODES.find((mode) => mode === value) ?? null
}
