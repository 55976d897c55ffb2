import { type BrandColor, sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import { type BrandLogoVariants, readTypeface } from '#shared/brands/brand-fields.ts'
import { type FontFace, selectedFontSet, setBody, setHeading } from '#shared/brands/brand-fonts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isRecord } from '../records.ts'

/** Palette and typefaces of a post whose brand has none. */
export interface SocialLook {
  colors: BrandColor[]
  displayFont: FontFace | null
  bodyFont: FontFace | null
}

/** What a post is drawn with, besides its layout and its pictures. */
export interface SocialRenderLook extends SocialLook {
  brandName: string
  logoSvgFileName: string | null
  logoVariants: BrandLogoVariants | null
}

/** Null without a single colour. */
export function sanitizeSocialLook(value: unknown): SocialLook | null {
  if (!isRecord(value)) return null
  const colors = sanitizeBrandColors(value['colors'])
  if (colors.length === 0) return null
  return {
    colors,
    // Older looks name their typefaces by their use alone.
    displayFont: readTypeface(value['displayFont'] ?? value['display']),
    bodyFont: readTypeface(value['bodyFont'] ?? value['body']),
  }
}

/** The brand's own colours and typefaces go before those of the post. */
export function socialRenderLookFor(
  brand: Brand | null | undefined,
  look: SocialLook | null | undefined,
): SocialRenderLook {
  const fonts = selectedFontSet(brand?.fonts)
  return {
    colors: brand?.colors?.length ? brand.colors : (look?.colors ?? []),
    displayFont: fonts ? setHeading(fonts) : (look?.displayFont ?? null),
    bodyFont: fonts ? setBody(fonts) : (look?.bodyFont ?? null),
    brandName: brand?.name ?? '',
    logoSvgFileName: brand?.logoSvgFileName ?? null,
    logoVariants: brand?.logoVariants ?? null,
  }
}
