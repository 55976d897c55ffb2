import type { Brand } from '#shared/brands.ts'
import type { BrandPattern } from '#shared/pattern-recipes.ts'
import { patternShotAssignments, sanitizePatternSelection } from '#shared/pattern-selection.ts'
import { setBrandPatternMode, setBrandPatternSelection } from '../brand-patterns.ts'
import { getBrand } from '../brand-store.ts'

/** Replaces the kept patterns. Whoever keeps some, or none, has also decided whether the brand has patterns. */
export function selectBrandPatterns(brandId: string, raw: unknown): string[] {
  const brand = getBrand(brandId)
  if (!brand) throw new Error('Brand not found.')
  const selection = sanitizePatternSelection(raw, new Set(brand.patterns.map(({ id }) => id)))
  if (!selection) throw new Error('Invalid pattern selection.')
  setBrandPatternSelection(brandId, selection)
  if (brand.patternMode === null) setBrandPatternMode(brandId, selection.length > 0 ? 'suggest' : 'none')
  return selection
}

/** The kept patterns for the two packshots. */
export function patternShotPlan({ patterns, patternSelection }: Brand): BrandPattern[] {
  const kept = sanitizePatternSelection(patternSelection, new Set(patterns.map(({ id }) => id))) ?? []
  return patternShotAssignments(kept).flatMap((id) => patterns.filter((pattern) => pattern.id === id))
}
