import { SOCIAL_COLOR_TOKENS, type SocialColor } from './social-template.ts'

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
