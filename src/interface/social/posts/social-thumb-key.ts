import { logoSvgVersion } from '#interface/brands/use-recolored-logos.ts'
import { logoVariantFiles } from '#shared/brands/brand-fields.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { SocialPostLook } from '../social-post-look.ts'

/** In pixels. */
export const SOCIAL_THUMB_WIDTH = 360
/** Raised when posts are drawn in another way, so that their thumbnails are too. */
const KEY_VERSION = 2
const KEY_BYTES = 16

/** Names a small picture after everything that shows in it, so that a changed post gets a new one. */
export async function socialThumbKey(template: SocialTemplate, look: SocialPostLook): Promise<string> {
  const { colors, displayFont, bodyFont, logoSvgFileName: logo, logoVariants, pool } = look
  const shown = JSON.stringify({
    v: KEY_VERSION,
    w: SOCIAL_THUMB_WIDTH,
    template,
    colors,
    displayFont,
    bodyFont,
    logo: logo ? `${logo}@${logoSvgVersion(logo)}` : null,
    logoVariants: logoVariantFiles(logoVariants).length > 0 ? logoVariants : undefined,
    pool,
  })
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(shown))
  return Array.from(new Uint8Array(digest, 0, KEY_BYTES), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  )
}
