/*
 * Pure helpers that swap, add and remove the inks of a pattern without changing the arrays they
 * are given.
 */
import type { PatternPaletteColor, PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'

type Colors = Pick<PatternRecipe, 'background' | 'colors'>

export function swapGround({ background, colors }: Colors): Colors {
  // Ground W with inks [A, B] becomes ground A with [W, B].
  const [first, ...others] = colors
  return first === undefined ? { background, colors } : { background: first, colors: [background, ...others] }
}

/** The first palette colour that isn't used yet, or the last ink again. */
export function addInk({ background, colors }: Colors, palette: readonly PatternPaletteColor[]): string[] {
  const unused = palette.find(({ hex }) => hex !== background && !colors.includes(hex))
  const ink = unused?.hex ?? colors.at(-1)
  return ink === undefined ? colors : [...colors, ink]
}

export function removeInk(colors: readonly string[], ink: number): string[] {
  // The last ink stays, so a pattern that has inks never loses them all.
  return colors.length > 1 ? colors.toSpliced(ink, 1) : [...colors]
}
