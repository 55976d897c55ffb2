/*
 * Declares the calls that suggest, copy, create, select and export a brand's patterns. Arguments
 * that may be left out are settled before sending: a missing count or name of a copy becomes null,
 * and `replaceKept` is true only for a literal true. An export spreads the unsaved edit first, so
 * that the id, pattern and format given beside it win; with no edit, just those three are sent.
 */
import type { Brand } from '#shared/brands/brands.ts'
import type { BrandPattern, PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import type { BrandAnswer } from './brands.ts'
import type { IpcResult } from './ipc-result.ts'
import { request } from './members.ts'

/**
 * Carries the saved pattern beside the brand, so the caller needn't search the brand for it.
 */
export type SavedPatternAnswer = IpcResult<{ brand: Brand; pattern: BrandPattern }>

/** What the pattern editor shows and hasn't saved. */
export interface PatternEdit {
  /**
   * The complete recipe, not just what was changed in it.
   */
  recipe: PatternRecipe
  name?: string
}

/** A brand's own patterns. */
export const brandPatternsMembers = {
  /** Asks for one new pattern, or for three. */
  suggestBrandPatterns: request<[id: string, count?: number | null], BrandAnswer>(
    'brands:patterns-suggest',
    (id, count) => [{ id, count: count ?? null }],
  ),
  cloneBrandPattern: request<
    [id: string, parentId: string, recipe: PatternRecipe, name?: string | null, replaceKept?: boolean],
    SavedPatternAnswer
  >('brands:pattern-clone', (id, parentId, recipe, name, replaceKept) => [
    { id, parentId, recipe, name: name ?? null, replaceKept: replaceKept === true },
  ]),
  createBrandPattern: request<[id: string, recipe: PatternRecipe, name: string], SavedPatternAnswer>(
    'brands:pattern-create',
    (id, recipe, name) => [{ id, recipe, name }],
  ),
  selectBrandPatterns: request<[id: string, selection: readonly string[]], BrandAnswer>(
    'brands:patterns-select',
    (id, selection) => [{ id, selection }],
  ),
  exportBrandPattern: request<
    [id: string, patternId: string, format: 'svg' | 'png', edit?: PatternEdit | null],
    IpcResult<{ exportedPath: string }>
  >('brands:pattern-export', (id, patternId, format, edit) => [{ ...edit, id, patternId, format }]),
}
