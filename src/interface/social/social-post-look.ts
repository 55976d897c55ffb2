import type { Brand } from '#shared/brands/brands.ts'
import { type SocialLook, type SocialRenderLook, socialRenderLookFor } from '#shared/social/social-look.ts'
import { socialBrandImagePool, socialTemplatePool } from '#shared/social/social-pictures.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'

/** Everything that `BrandsSocialPost` needs besides the layout. */
export interface SocialPostLook extends SocialRenderLook {
  /** Media files by picture slot. */
  pool: string[]
}

/** The brand's pictures stand in for those that the layout doesn't have. */
export function socialPostLook(
  brand: Brand | null | undefined,
  look: SocialLook | null | undefined,
  template: Pick<SocialTemplate, 'pool'>,
): SocialPostLook {
  return {
    ...socialRenderLookFor(brand, look),
    pool: socialTemplatePool(template, socialBrandImagePool(brand)),
  }
}
