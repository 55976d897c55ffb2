import { type Brand, isBrandReady } from '#shared/brands/brands.ts'
import type { SocialCreation, SocialFolder } from '#shared/social/social-posts.ts'

/** Stands for the brand of posts whose brand is gone. */
export const NO_BRAND = 'none'

export interface BrandGroup {
  /** The brand's id, or `NO_BRAND`. */
  key: string
  title: string
  brandId: string | null
  posts: SocialCreation[]
}

export function brandGroupKey(brandId: string | null, brands: readonly Brand[]): string {
  return brands.find(({ id }) => id === brandId)?.id ?? NO_BRAND
}

/**
 * Posts and folders by brand, the one with the latest post first. Brands that can have posts are there from the
 * beginning, the others once they have something.
 */
export function brandGroups({
  brands,
  folders,
  posts,
  titleOf,
}: {
  brands: readonly Brand[]
  folders: readonly SocialFolder[]
  /** The latest first. */
  posts: readonly SocialCreation[]
  titleOf: (brand: Brand | undefined) => string
}): BrandGroup[] {
  const groups = new Map<string, BrandGroup>()
  const brandsById = new Map(brands.map((brand) => [brand.id, brand]))

  function groupOf(brandId: string | null): BrandGroup {
    const brand = brandsById.get(brandId ?? '')
    const key = brand?.id ?? NO_BRAND
    const group = groups.get(key) ?? { key, title: titleOf(brand), brandId: brand?.id ?? null, posts: [] }
    groups.set(key, group)
    return group
  }

  for (const brand of brands) if (isBrandReady(brand)) groupOf(brand.id)
  for (const post of posts) groupOf(post.brandId).posts.push(post)
  for (const folder of folders) groupOf(folder.brandId)
  const latest = ({ posts: [first] }: BrandGroup) => first?.createdAt ?? 0
  return [...groups.values()].toSorted(
    (one, other) => latest(other) - latest(one) || one.title.localeCompare(other.title),
  )
}
