import { getBrand } from '#main/brands/brand-store.ts'
import { isSocialDisplayFormat, socialFormat } from '#shared/social/social-formats.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { listSocialCreations } from './social-creations.ts'

/** The brands whose opening post is being thought up. */
export const plannedOpenings = new Set<string>()

/** The post that stands for the brand's feed, or whether its first one is still to come. */
export function brandSocialPreview(brandId: string): {
  creation: SocialCreation | null
  demoPending: boolean
} {
  const posts = listSocialCreations().filter((post) => post.brandId === brandId)
  const creation = posts.find(({ formats }) => formats.some(isPhoneShaped)) ?? posts[0] ?? null
  return { creation, demoPending: !creation && isOpeningPending(brandId) }
}

function isOpeningPending(brandId: string): boolean {
  if (plannedOpenings.has(brandId)) return true
  const brand = getBrand(brandId)
  const isDrawn = (brand?.moodImages ?? []).some(({ status }) => status === 'processing')
  return isDrawn && !brand?.socialFreeUsed
}

function isPhoneShaped(format: string): boolean {
  const { w, h } = socialFormat(format)
  return h >= w && !isSocialDisplayFormat(format)
}
