import { nothing, request } from './members.ts'

/** Brands that travel between installations as files. */
export const brandPacksMembers = {
  exportBrand: request<[id: string, options?: { includePosts?: unknown }], unknown>(
    'brands:export',
    (id, options) => [{ id, includePosts: Boolean(options?.includePosts) }],
  ),
  importBrand: request<[], unknown>('brands:import', nothing),
}
