import { textHash } from '#interface/base/text-hash.ts'
import { logoSvgVersion } from '#interface/brands/use-recolored-logos.ts'
import { logoVariantFiles } from '#shared/brands/brand-fields.ts'
import { socialImageFileName, socialImageLayers, socialSlotFile } from '#shared/social/social-pictures.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { SocialPostLook } from '../social-post-look.ts'

/** In pixels. */
export const SOCIAL_THUMB_WIDTH = 360
/** Raised when posts are drawn in another way, so that their thumbnails are too. */
const KEY_VERSION = 2

/** Names a small picture after everything that shows in it, so that a changed post gets a new one. */
export function socialThumbKey(template: SocialTemplate, look: SocialPostLook): Promise<string> {
  const { colors, displayFont, bodyFont, logoSvgFileName: logo, logoVariants, pool } = look
  const shown = {
    v: KEY_VERSION,
    w: SOCIAL_THUMB_WIDTH,
    template,
    colors,
    displayFont,
    bodyFont,
    logo: logo ? `${logo}@${logoSvgVersion(logo)}` : null,
    logoVariants: logoVariantFiles(logoVariants).length > 0 ? logoVariants : undefined,
    // Not the whole pool: each new picture of the brand would have all its posts drawn again.
    pictures: socialImageLayers(template).map((layer) =>
      socialImageFileName(layer, (slot) => socialSlotFile(pool, slot)),
    ),
  }
  return textHash(JSON.stringify(shown))
}
