import type { Brand } from '#shared/brands/brands.ts'
import { contrastRatio, hexToRgb, normalizeBrandHex, perceivedLuminance } from '#shared/colors.ts'

const INK = '#111111'
const LIGHT_FROM = 0.6
/** Below this, text in a brand colour is harder to read than plain black or white. */
const MIN_TEXT_CONTRAST = 2.8

/** Black or white, whichever reads better on the colour. */
export function readableTextColor(hex: string): string {
  return hexToRgb(hex) && perceivedLuminance(hex) <= LIGHT_FROM ? '#ffffff' : INK
}

/** The palette's best colour for text on `base`, or a plain one when none is readable there. */
export function bestContrastColor(base: string, colors: readonly { hex: string }[]): string {
  const ground = normalizeBrandHex(base) ?? INK
  let best = { hex: '', contrast: 0 }
  for (const hex of readableHexes(colors)) {
    const contrast = contrastRatio(hex, ground)
    if (hex !== ground && contrast > best.contrast) best = { hex, contrast }
  }
  return best.contrast >= MIN_TEXT_CONTRAST ? best.hex : readableTextColor(ground)
}

export function darkestBrandColor(colors: readonly { hex: string }[]): string {
  const [darkest] = readableHexes(colors).toSorted((a, b) => perceivedLuminance(a) - perceivedLuminance(b))
  return darkest ?? INK
}

/** What a brand shows of itself in a list: its palette, or the colours wished for it. */
export function brandPreviewColors(
  brand: Pick<Brand, 'colors' | 'preferredColors'> | null | undefined,
  limit = 4,
): { hex: string; name: string }[] {
  if (!brand) return []
  const palette = (brand.colors ?? []).map(({ hex, name, role }) => ({ hex, name: name || role || '' }))
  const wishes = brand.preferredColors.map(({ hex, label, role }) => ({ hex, name: label || role || '' }))
  const [colors = []] = [palette, wishes]
    .map((list) => list.filter(({ hex }) => hex))
    .filter((list) => list.length > 0)
  return colors.slice(0, limit)
}

function readableHexes(colors: readonly { hex: string }[]): string[] {
  return colors.map(({ hex }) => normalizeBrandHex(hex)).filter((hex) => hex !== null)
}
