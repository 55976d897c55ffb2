import type { BrandAnswer } from './brands.ts'
import type { IpcResult } from './ipc-result.ts'
import { nothing, request } from './members.ts'

export type ExportedPack = IpcResult<{
  exportedPath: string
  /** Media files that are named but that are gone or damaged: the pack does without them. */
  missingFiles: string[]
  /** Names of the posts that were left out because they are still being made. */
  skippedPosts: string[]
}>

/** Brands that travel between installations as files. The user chooses the file in a dialog. */
export const brandPacksMembers = {
  exportBrand: request<[id: string, options?: { includePosts?: boolean }], ExportedPack>(
    'brands:export',
    (id, options) => [{ id, includePosts: Boolean(options?.includePosts) }],
  ),
  importBrand: request<[], BrandAnswer>('brands:import', nothing),
}
