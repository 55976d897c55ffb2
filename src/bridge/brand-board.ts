import type { BrandAnswer } from './brands.ts'
import type { IpcResult } from './ipc-result.ts'
import { request } from './members.ts'

/** Pictures for a brand's board from the user's own prompt. */
export interface BrandCustomImagesRequest {
  prompt: string
  modelId: string
  aspectRatio: string
  /** How many pictures. */
  generations: number
  /** As for generations: an order with another number isn't the same one again. */
  repetition?: number
  /** Also those of a style or a character. */
  referenceFileNames: string[]
  resolution?: string
  quality?: string
  /** These four only tell the statistics what the order was made with. */
  enriched?: boolean
  ownReferenceCount?: number
  styleId?: string
  characterId?: string
}

export type BrandImageModelsAnswer = IpcResult<{
  /** What a picture can be drawn again with. */
  models: { id: string; label: string }[]
  /** What four more pictures would be drawn with. */
  batchModelIds: string[]
  patternShotModelId: string
}>

/** More pictures for a board, and new ones for old. */
export const brandBoardMembers = {
  /** `repetition` as for generations: an order with another number isn't the same one again. */
  generateMoreBrand: request<[id: string, request?: string | null, repetition?: number], BrandAnswer>(
    'brands:generate-more',
    (id, wish, repetition) => [{ id, request: wish ?? null, repetition }],
  ),
  generateBrandCustomImages: request<[id: string, request: BrandCustomImagesRequest], BrandAnswer>(
    'brands:generate-custom-images',
    (id, order) => [{ ...order, id }],
  ),
  regenerateBrandImages: request<[id: string], BrandAnswer>('brands:regenerate-images', (id) => [{ id }]),
  regenerateBrandImage: request<[id: string, imageId: string, modelId?: string | null], BrandAnswer>(
    'brands:regenerate-image',
    (id, imageId, modelId) => [{ id, imageId, modelId }],
  ),
  listBrandImageModels: request<[id?: string | null], BrandImageModelsAnswer>('brands:image-models', (id) => [
    { id },
  ]),
}
