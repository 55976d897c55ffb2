/*
 * Pairs each palette colour, taken as a ground, with one readable text colour and returns the
 * pairs with the most contrast.
 */
import { readableTextColor } from '#interface/brands/brand-display-colors.ts'
import { contrastRatio } from '#shared/colors.ts'
import { READABLE_CONTRAST } from './brandbook-theme.ts'

export interface ColorPair {
  fg: string
  bg: string
  ratio: number
}

const PLAIN = ['#ffffff', '#000000', '#111111']

/** What can be written on each colour of the palette, the clearest first. */
export function contrastPairs(
  colors: readonly { hex: string }[],
  withPalette: boolean,
  count = 4,
): ColorPair[] {
  // Lower case merges duplicates and lets the comparisons with the plain colours hold.
  const palette = [...new Set(colors.map(({ hex }) => hex.toLowerCase()))]
  return palette
    .filter((hex) => hex !== '#ffffff' && hex !== '#000000')
    .flatMap((bg) => {
      const candidates = withPalette
        ? [...palette.filter((hex) => hex !== bg), '#ffffff', '#000000']
        : [readableTextColor(bg)]
      // Brand colours go before plain ones: a palette colour at 5:1 beats white at 9:1. A ground
      // on which nothing reaches 4.5 drops out.
      const [best] = candidates
        .map((fg) => ({ fg, bg, ratio: contrastRatio(fg, bg) }))
        .filter(({ ratio }) => ratio >= READABLE_CONTRAST)
        .toSorted((a, b) => Number(PLAIN.includes(a.fg)) - Number(PLAIN.includes(b.fg)) || b.ratio - a.ratio)
      return best ? [best] : []
    })
    .toSorted((a, b) => b.ratio - a.ratio)
    .slice(0, count)
}
