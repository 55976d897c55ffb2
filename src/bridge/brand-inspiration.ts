import type { BrandAnswer } from './brands.ts'
import { asIs, request } from './members.ts'

/** The look of the images that the user likes: a model reads it, the user corrects and accepts it. */
export const brandInspirationMembers = {
  /** The answer comes at once; the reading follows on the brand. */
  analyseBrandInspiration: request<[request: { id: string; locale: string }], BrandAnswer>(
    'brands:inspiration-analyse',
    asIs,
  ),
  acceptBrandInspiration: request<[request: { id: string; text: string }], BrandAnswer>(
    'brands:inspiration-accept',
    asIs,
  ),
}
