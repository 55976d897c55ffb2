import { brandName } from '#interface/brands/brand-name.ts'
import { bridge } from '#interface/bridge.ts'
import { translate } from '#interface/messages.ts'
import type { Brand } from '#shared/brands/brands.ts'

/** None where the posts can't be read. */
export async function countPosts(brandId: string): Promise<number> {
  const answer = await bridge.socialList().catch(() => null)
  return answer?.ok ? answer.creations.filter((post) => post.brandId === brandId).length : 0
}

/** A brand that the user may delete, with the posts that it would take along. */
export interface BrandDeletion {
  brand: Brand
  postCount: number
}

export async function deletionOf(brand: Brand): Promise<BrandDeletion> {
  return { brand, postCount: await countPosts(brand.id) }
}

export function deletionText({ brand, postCount }: BrandDeletion): string {
  const text = translate('brands.deleteBody', { name: brandName(brand) })
  return postCount > 0 ? `${text} ${translate('brands.deletePosts', postCount)}` : text
}
