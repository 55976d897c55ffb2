import { translate } from '#interface/messages.ts'
import type { BrandColor } from '#shared/brands/brand-colors.ts'
import { resolveSocialColor } from '#shared/social/social-colors.ts'
import { SOCIAL_COLOR_TOKENS } from '#shared/social/social-template.ts'

export interface SocialColorChoice {
  value: string
  label: string
  /** A colour to draw. */
  swatch: string
}

/** The roles of the palette, by the names that the brand gives its colours. */
export function socialColorChoices(colors: readonly BrandColor[]): SocialColorChoice[] {
  return SOCIAL_COLOR_TOKENS.map((token) => ({
    value: token,
    label:
      colors.find(({ role }) => role === token)?.name.trim() ||
      translate(`brands.result.social.colorToken.${token}`),
    swatch: resolveSocialColor(token, colors),
  }))
}
