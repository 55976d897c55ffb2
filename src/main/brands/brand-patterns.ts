/*
 * Stores and reads the patterns of brands, along with what the brand row itself holds about them:
 * the user's selection, an assessment, the mode and the mark taken from the logo. Patterns are
 * rows of their own table and pass through mapPattern on the way out, while the rest are columns
 * written with writeBrandRow. The order of a pattern list rests on the creation times that
 * insertBrandPatterns hands out.
 */
import { inTransaction, statement } from '#main/core/database/database.ts'
import type { PatternAssessment } from '#shared/brands/patterns/pattern-proposals.ts'
import { type BrandPattern, PATTERN_USES, type PatternMode } from '#shared/brands/patterns/pattern-recipes.ts'
import { oneOf, parseRecordOrNull } from '#shared/records.ts'
import { type Row, toJson, writeBrandRow } from './brand-columns.ts'

/**
 * Patterns with the same creation time fall back to the order in which their rows were inserted.
 */
const PATTERN_ORDER = 'ORDER BY created_at, rowid'

export function listBrandPatterns(brandId: string): BrandPattern[] {
  // Rows with an unreadable recipe drop out here, so the list can be shorter than the number of
  // stored rows.
  return statement(`SELECT * FROM brand_patterns WHERE brand_id = ? ${PATTERN_ORDER}`)
    .all(brandId)
    .map(mapPattern)
    .filter((pattern) => pattern !== null)
}

export function allBrandPatterns(): BrandPattern[] {
  return statement(`SELECT * FROM brand_patterns ${PATTERN_ORDER}`)
    .all()
    .map(mapPattern)
    .filter((pattern) => pattern !== null)
}

/** Null when the recipe can't be read: there would be nothing to draw. */
export function mapPattern(row: Row): BrandPattern | null {
  const recipe = parseRecordOrNull(row['recipe'])
  if (!recipe) return null
  return {
    id: String(row['id']),
    brandId: String(row['brand_id']),
    parentId: row['parent_id'] == null ? null : String(row['parent_id']),
    source: row['source'] === 'edit' ? 'edit' : 'ai',
    name: String(row['name']),
    why: String(row['why']),
    use: oneOf(row['use'], PATTERN_USES, 'print'),
    // Only sanitised recipes are stored.
    recipe: recipe as unknown as BrandPattern['recipe'],
    generatorVersion: Number(row['generator_version']),
    createdAt: Number(row['created_at']),
  }
}

/** Together they keep the order of the list, which is read by their times. */
export function insertBrandPatterns(patterns: readonly Omit<BrandPattern, 'createdAt'>[]): void {
  // One time for the whole batch, plus the position of each pattern: with 1000 here, three
  // patterns get 1000, 1001 and 1002 and are listed in the order given.
  const now = Date.now()
  // Either the whole batch is stored or nothing of it, so a failing row leaves no partial set
  // behind.
  inTransaction(() => {
    for (const [position, pattern] of patterns.entries()) {
      statement(
        `INSERT INTO brand_patterns
           (id, brand_id, parent_id, source, name, why, use, recipe, generator_version, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      ).run(
        pattern.id,
        pattern.brandId,
        pattern.parentId,
        pattern.source,
        pattern.name,
        pattern.why,
        pattern.use,
        JSON.stringify(pattern.recipe),
        pattern.generatorVersion,
        now + position,
      )
    }
  })
}

/** Null while the user has not chosen; an empty list when none was kept. */
export function setBrandPatternSelection(id: string, selection: readonly string[] | null): void {
  writeBrandRow(id, { pattern_selection: toJson(selection), updated_at: Date.now() })
}

export function setBrandPatternAssessment(id: string, assessment: PatternAssessment | null): void {
  // Unlike the selection and the mode, an assessment is written without a new updated_at.
  writeBrandRow(id, { pattern_assessment: toJson(assessment) })
}

export function setBrandPatternMode(id: string, mode: PatternMode | null): void {
  writeBrandRow(id, { pattern_mode: mode, updated_at: Date.now() })
}

/** The symbol taken out of the brand's logo file. Its key changes with the file. */
export interface BrandPatternMark {
  key: string
  mark: unknown
}

/**
 * Null stands for a missing brand as well as for a column without a readable record. The mark
 * comes back as unknown, so a caller has to check its shape before using it.
 */
export function readBrandPatternMark(id: string): BrandPatternMark | null {
  const row = statement('SELECT pattern_mark FROM brands WHERE id = ?').get(id)
  const stored = parseRecordOrNull(row?.['pattern_mark'])
  return stored && { key: String(stored['key']), mark: stored['mark'] }
}

export function writeBrandPatternMark(id: string, mark: BrandPatternMark): void {
  writeBrandRow(id, { pattern_mark: JSON.stringify(mark) })
}
