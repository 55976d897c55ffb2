import { brandInk, brandPaper } from '#shared/brands/brand-colors.ts'
import { SOCIAL_COLOR_TOKENS, type SocialColor } from './social-template.ts'

/** What a layout's colours are taken from: the brand's, or those of the post itself. */
export type SocialPalette = readonly { role: string; hex: string }[]

/** "#rrggbb", with two more digits for a colour that is not fully opaque. */
export function resolveSocialColor(color: SocialColor, colors: SocialPalette): string {
  const hex = resolveOpaqueSocialColor(color, colors)
  const { alpha } = splitSocialColor(color)
  const digits = Math.round(alpha * 255).toString(16)
  return alpha < 1 ? `${hex}${digits.padStart(2, '0')}` : hex
}

export function resolveOpaqueSocialColor(color: SocialColor, colors: SocialPalette): string {
  const { base } = splitSocialColor(color)
  if (base.startsWith('#')) return base
  const ofRole = colors.find(({ role }) => role === base)
  if (ofRole) return ofRole.hex
  // A palette without the role still gives a ground to draw on and something that shows on it.
  const isGround = base === 'paper' || base === 'dominant' || base === 'secondary'
  return isGround ? brandPaper(colors) : brandInk('dark', colors)
}

/** The base and the opacity of 0 to 1 that follows it. */
export function splitSocialColor(color: SocialColor): { base: string; alpha: number } {
  const [base = '', suffix] = color.split('/')
  const percent = suffix ? Number(suffix) : Number.NaN
  return { base, alpha: Number.isFinite(percent) ? clampShare(percent / 100) : 1 }
}

export function withSocialColorAlpha(color: SocialColor, alpha: number): SocialColor {
  const { base } = splitSocialColor(color)
  const percent = Math.round(clampShare(alpha) * 100)
  return percent === 100 ? base : `${base}/${percent}`
}

/** A base with at most three digits of opacity behind it. */
const WITH_OPACITY = /^(?<base>.+)\/(?<percent>\d{1,3})$/

export function sanitizeColor(value: unknown, fallback: SocialColor): SocialColor {
  if (typeof value !== 'string') return fallback
  const text = value.trim()
  const { base = text, percent } = WITH_OPACITY.exec(text)?.groups ?? {}
  const known = SOCIAL_COLOR_TOKENS.some((token) => token === base) || /^#[0-9a-f]{6}$/i.test(base)
  if (!known) return fallback
  const color = base.startsWith('#') ? base.toLowerCase() : base
  return percent === undefined ? color : withSocialColorAlpha(color, Number(percent) / 100)
}

function clampShare(share: number): number {
  return Math.min(1, Math.max(0, share))
}
