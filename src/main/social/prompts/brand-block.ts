import { buildBrandFacts } from '#shared/brands/brand-prompts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { SocialLook } from '#shared/social/social-look.ts'

/** Whose post it is. Ask for the logo's aspect first: it also measures on what ground an uploaded logo reads. */
export function buildSocialBrandBlock(brand: Brand, _logoAspect: number | null, _format?: string): string[] {
  return ['THE BRAND', buildBrandFacts(brand)]
}

/** For a post without a brand. */
export function buildSocialLookBlock(_look: SocialLook | null): string[] {
  return ['NO BRAND']
}
