import type { BrandChange } from '#shared/brands/brand-undo.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { BrandAnswer } from './brands.ts'
import type { IpcResult } from './ipc-result.ts'
import { request } from './members.ts'

/** What a refinement can change, as the user is told. */
export type BrandRefinementField =
  | 'personality'
  | 'archetype'
  | 'typography'
  | 'imagery style'
  | 'colors'
  | 'fonts'
  | 'brand summary'
  | 'creative direction'
  | 'avoid list'
  | 'illustration rules'
  | 'logo'

export type BrandRefinementAnswer = IpcResult<{
  brand: Brand
  /** To the user, in the language of the instruction; may be empty when something changed. */
  reply: string
  changedFields: BrandRefinementField[]
  /** The pictures of the board no longer fit the brand. */
  regenerateSuggested: boolean
  regenerateReason: string
  /** The user turned the whole direction down: a new brief would serve better. */
  restartSuggested: boolean
  imageRequest: null
  /** Why the new logo is missing, while the rest of the refinement stands. */
  logoError: string | null
  /** For “Undo”. */
  change: BrandChange
}>

/** One sentence of the user changes a finished brand. */
export const brandRefinementMembers = {
  refineBrand: request<[id: string, instruction: string], BrandRefinementAnswer>(
    'brands:refine',
    (id, instruction) => [{ id, instruction }],
  ),
  undoBrandRefinement: request<[id: string, change: BrandChange], BrandAnswer>(
    'brands:undo-refinement',
    (id, change) => [{ id, change }],
  ),
}
