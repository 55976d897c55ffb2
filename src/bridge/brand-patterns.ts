import type { BrandAnswer } from './brands.ts'
import { request } from './members.ts'

/** A brand's own patterns. */
export const brandPatternsMembers = {
  suggestBrandPatterns: request<[id: string, count?: number | null], BrandAnswer>(
    'brands:patterns-suggest',
    (id, count) => [{ id, count: count ?? null }],
  ),
  cloneBrandPattern: request<
    [id: string, parentId: string, recipe: unknown, name?: string | null, replaceKept?: boolean],
    BrandAnswer
  >('brands:pattern-clone', (id, parentId, recipe, name, replaceKept) => [
    { id, parentId, recipe, name: name ?? null, replaceKept: replaceKept === true },
  ]),
  createBrandPattern: request<[id: string, recipe: unknown, name: string], BrandAnswer>(
    'brands:pattern-create',
    (id, recipe, name) => [{ id, recipe, name }],
  ),
  selectBrandPatterns: request<[id: string, selection: unknown], BrandAnswer>(
    'brands:patterns-select',
    (id, selection) => [{ id, selection }],
  ),
  exportBrandPattern: request<[id: string, patternId: string, format: string, edit: object], BrandAnswer>(
    'brands:pattern-export',
    (id, patternId, format, edit) => [{ ...edit, id, patternId, format }],
  ),
}
