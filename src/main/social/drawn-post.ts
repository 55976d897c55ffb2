/*
 * Makes a typed post out of whatever a page has sent to be drawn. `readDrawnPost` insists on a
 * layout and a width, and passes the rest through readers that take unknown values, `readLook`
 * doing so for the brand's colors, typefaces and logos.
 */
import type { SocialRenderRequest } from '#bridge/social-render.ts'
import { sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import { readTypeface, sanitizeBrandLogoVariants } from '#shared/brands/brand-fields.ts'
import { isFiniteNumber, isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'
import type { SocialRenderLook } from '#shared/social/social-look.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'

export type DrawnPost = Pick<SocialRenderRequest, 'template' | 'pool' | 'look' | 'width'>

/** What a page sends of a post that is to be drawn; null without a layout or a width. */
export function readDrawnPost(sent: unknown): DrawnPost | null {
  // Anything that isn't a record is read as an empty one, so it ends in the null below.
  const { template, pool, look, width } = isRecord(sent) ? sent : {}
  if (!isRecord(template) || !isFiniteNumber(width)) return null
  return {
    template: sanitizeSocialTemplate(template, '', false),
    pool: Array.isArray(pool) ? pool.filter((name) => typeof name === 'string') : [],
    look: readLook(look),
    width,
  }
}

/**
 * A missing look doesn't refuse the post: each reader then gets undefined, as it would for a
 * single missing field.
 */
function readLook(sent: unknown): SocialRenderLook {
  const look = isRecord(sent) ? sent : {}
  return {
    colors: sanitizeBrandColors(look['colors']),
    displayFont: readTypeface(look['displayFont']),
    bodyFont: readTypeface(look['bodyFont']),
    brandName: textOrEmpty(look['brandName']),
    logoSvgFileName: trimmedText(look['logoSvgFileName']),
    logoVariants: sanitizeBrandLogoVariants(look['logoVariants']),
  }
}
