import type { BrandAnswer } from './brands.ts'
import { request } from './members.ts'

/** More pictures for a board, and new ones for old. */
export const brandBoardMembers = {
  generateMoreBrand: request<[id: string, request?: string | null], BrandAnswer>(
    'brands:generate-more',
    (id, wish) => [{ id, request: wish ?? null }],
  ),
  generateBrandCustomImages: request<[id: string, request: object], BrandAnswer>(
    'brands:generate-custom-images',
    (id, order) => [{ ...order, id }],
  ),
  regenerateBrandImages: request<[id: string], BrandAnswer>('brands:regenerate-images', (id) => [{ id }]),
  regenerateBrandImage: request<[id: string, imageId: string, modelId: string], BrandAnswer>(
    'brands:regenerate-image',
    (id, imageId, modelId) => [{ id, imageId, modelId }],
  ),
  listBrandImageModels: request<[id: string], BrandAnswer>('brands:image-models', (id) => [{ id }]),
}
