/*
 * Stores patterns and keeps track of which ones a brand uses. Edits, patterns made from scratch
 * and AI rounds all end in `savePatterns`, which enforces the limit per brand, gives out ids and
 * reads the rows back. The kept selection is a list of pattern ids on the brand; it is sanitized
 * against the brand's patterns both when it is written and when the packshots are planned.
 */
import { randomInt, randomUUID } from 'node:crypto'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { PATTERN_PROPOSAL_COUNT } from '#shared/brands/patterns/pattern-proposals.ts'
import {
  type BrandPattern,
  PATTERN_GENERATOR_VERSION,
  patternAllowedHexes,
  type PatternRecipe,
  sanitizeEditedRecipe,
} from '#shared/brands/patterns/pattern-recipes.ts'
import {
  patternShotAssignments,
  sanitizePatternSelection,
} from '#shared/brands/patterns/pattern-selection.ts'
import { failure } from '#shared/failures.ts'
import { textStart, trimmedText } from '#shared/records.ts'
import {
  insertBrandPatterns,
  listBrandPatterns,
  setBrandPatternMode,
  setBrandPatternSelection,
} from '../brand-patterns.ts'
import { requireBrand } from '../brand-store.ts'

const MAX_PATTERNS_PER_BRAND = 60
const PATTERN_NAME_MAX_CHARS = 60
/** New seeds are below it. */
export const SEED_LIMIT = 1_000_000_000

/** Saves an edit as a version of its own: the pattern that it was made from stays as it is. */
export function cloneBrandPattern(
  brandId: string,
  parentId: string,
  rawRecipe: unknown,
  name: unknown,
  replaceKept = false,
): BrandPattern {
  const brand = requireBrand(brandId)
  const parent = requirePattern(brand, parentId)
  // Reason and use are carried over from the parent, and its seed is the fallback for the edited
  // recipe.
  const saved = savePattern(brandId, {
    parentId,
    source: 'edit',
    name: patternName(name, parent.name),
    why: parent.why,
    use: parent.use,
    recipe: readEditedRecipe(brand, rawRecipe, parent.recipe.seed),
  })
  // The new id takes the place of the old one, so the order of the selection holds: with a and b
  // kept, an edit of a saved as c gives c, b. A parent that isn't kept leaves the selection alone.
  if (replaceKept && brand.patternSelection?.includes(parentId)) {
    const selection = brand.patternSelection.map((id) => (id === parentId ? saved.id : id))
    setBrandPatternSelection(brandId, selection)
  }
  trackTelemetry('create', { kind: 'pattern_edit' })
  return saved
}

/** Saves a pattern that the user made from scratch. */
export function createBrandPattern(brandId: string, rawRecipe: unknown, name: unknown): BrandPattern {
  const brand = requireBrand(brandId)
  // The source is the same as for an edited version; the missing parent tells the two apart.
  const saved = savePattern(brandId, {
    parentId: null,
    source: 'edit',
    name: patternName(name, 'Pattern'),
    why: '',
    use: 'print',
    recipe: readEditedRecipe(brand, rawRecipe, randomInt(SEED_LIMIT)),
  })
  trackTelemetry('create', { kind: 'pattern_custom' })
  return saved
}

export function requirePattern({ patterns }: Brand, id: string): BrandPattern {
  const pattern = patterns.find((candidate) => candidate.id === id)
  if (!pattern) throw failure('errors.missing.pattern')
  return pattern
}

/** An edit may bring colours of its own beside those of the brand. */
export function readEditedRecipe({ colors }: Brand, raw: unknown, fallbackSeed: number): PatternRecipe {
  const recipe = sanitizeEditedRecipe(raw, patternAllowedHexes(colors ?? []), fallbackSeed)
  if (!recipe) throw failure('errors.pattern.colors')
  return recipe
}

export function patternName(given: unknown, fallback: string): string {
  // A name that trims to nothing gives way to the fallback; a longer one is cut to 60 characters.
  const name = trimmedText(given)
  return name ? textStart(name, PATTERN_NAME_MAX_CHARS) : fallback
}

/**
 * `savePatterns` fills in the first three of the omitted fields. The creation time is not set
 * there and comes back with the stored row.
 */
type PatternDraft = Omit<BrandPattern, 'id' | 'brandId' | 'generatorVersion' | 'createdAt'>

function savePattern(brandId: string, draft: PatternDraft): BrandPattern {
  const [saved] = savePatterns(brandId, [draft])
  if (!saved) throw failure('errors.pattern.save')
  return saved
}

/** Answers the patterns as they are stored. */
export function savePatterns(brandId: string, drafts: readonly PatternDraft[]): BrandPattern[] {
  // Reads the brand afresh, so patterns saved since a caller's own check are counted. All drafts
  // fit or none is stored.
  assertRoomForPatterns(requireBrand(brandId), drafts.length)
  const patterns = drafts.map((draft) => ({
    ...draft,
    id: randomUUID(),
    brandId,
    generatorVersion: PATTERN_GENERATOR_VERSION,
  }))
  insertBrandPatterns(patterns)
  // Read back rather than returned from memory, to include what the store adds. The answer follows
  // the order of the store, not that of the drafts.
  const stored = listBrandPatterns(brandId)
  return stored.filter(({ id }) => patterns.some((pattern) => pattern.id === id))
}

export function assertRoomForPatterns(brand: Brand, count: number): void {
  if (!hasRoomForPatterns(brand, count)) {
    throw failure('errors.pattern.tooMany')
  }
}

/**
 * The limit itself is allowed: with 57 patterns a round of three still fits, with 58 it doesn't.
 */
export function hasRoomForPatterns({ patterns }: Brand, count = PATTERN_PROPOSAL_COUNT): boolean {
  return patterns.length + count <= MAX_PATTERNS_PER_BRAND
}

/** Replaces the kept patterns. Whoever keeps some, or none, has also decided whether the brand has patterns. */
export function selectBrandPatterns(brandId: string, raw: unknown): string[] {
  const { patterns, patternMode } = requireBrand(brandId)
  const selection = sanitizePatternSelection(raw, idsOf(patterns))
  // An empty list passes, because keeping nothing is a valid choice.
  if (!selection) throw new Error('Invalid pattern selection.')
  setBrandPatternSelection(brandId, selection)
  // Only the first decision sets the mode. Emptying the selection later doesn't turn 'suggest'
  // into 'none'.
  if (patternMode === null) setBrandPatternMode(brandId, selection.length > 0 ? 'suggest' : 'none')
  return selection
}

/** The kept patterns for the two packshots. */
export function patternShotPlan({ patterns, patternSelection }: Brand): BrandPattern[] {
  const kept = sanitizePatternSelection(patternSelection, idsOf(patterns)) ?? []
  // Follows the order of the assignments, so a pattern assigned twice appears twice. An id without
  // a pattern adds nothing.
  return patternShotAssignments(kept).flatMap((id) => patterns.filter((pattern) => pattern.id === id))
}

function idsOf(patterns: readonly BrandPattern[]): Set<string> {
  return new Set(patterns.map(({ id }) => id))
}
