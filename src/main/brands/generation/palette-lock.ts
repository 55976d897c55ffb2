import { type BrandColor, sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import { nearestHex } from '#shared/colors.ts'

export const HEX_COLOR = /#[0-9a-f]{6}\b/gi

/** Image models paint every colour that a prompt names, so each becomes the nearest one of the palette. */
export function lockPromptHexes(prompt: string, colors: readonly BrandColor[] | null): string {
  const palette = sanitizeBrandColors(colors).map(({ hex }) => hex)
  if (palette.length === 0) return prompt
  let snapped = 0
  const locked = prompt.replaceAll(HEX_COLOR, (hex) => {
    const own = palette.find((known) => known === hex.toLowerCase())
    if (own) return own
    snapped += 1
    return nearestHex(hex, palette)
  })
  if (snapped > 0) {
    console.warn(`[brand-direction] snapped ${snapped} non-palette hex value(s) to the locked palette`)
  }
  return locked
}
