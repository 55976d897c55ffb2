/*
 * Turns a look's display and body fonts into CSS font stacks under the font names that text layers
 * use; without a body font the system stack applies, without a display font `fontStack` decides.
 */
import { fontStack } from '#interface/brands/brand-font-sets.ts'
import type { SocialLook } from '#shared/social/social-look.ts'
import type { SocialTextLayer } from '#shared/social/social-template.ts'

const SYSTEM_FONTS = 'ui-sans-serif, system-ui, -apple-system, sans-serif'

/** What the texts of a post are set in. */
export function postFontFamilies({
  displayFont,
  bodyFont,
}: Pick<SocialLook, 'displayFont' | 'bodyFont'>): Record<SocialTextLayer['font'], string> {
  return {
    display: fontStack(displayFont?.family, displayFont?.category),
    body: bodyFont ? fontStack(bodyFont.family, bodyFont.category) : SYSTEM_FONTS,
  }
}
