import type { FontFace } from '#shared/brands/brand-fonts.ts'
import { plainLetters } from '#shared/plain-letters.ts'

/** Installed fonts don't say what they are; the first rule that fits decides. */
const CATEGORY_RULES: [pattern: RegExp, category: string][] = [
  [/\b(mono|code)\b|consolas|courier|menlo|monaco/, 'monospace'],
  [/script|hand|brush|cursive|comic/, 'handwriting'],
  [/sans.*serif|serif.*sans/, 'sans-serif'],
  [/serif|georgia|garamond|times|baskerville|caslon|palatino|didot|bodoni/, 'serif'],
  [/display|deco|stencil|poster/, 'display'],
]

export function guessFontCategory(family: string): string {
  const name = family.toLowerCase()
  return CATEGORY_RULES.find(([pattern]) => pattern.test(name))?.[1] ?? 'sans-serif'
}

/** Families whose name contains the text, the closest matches first. Case and accents don't matter. */
export function searchFonts(fonts: readonly FontFace[], text: string): FontFace[] {
  const wanted = plainLetters(text.trim())
  if (!wanted) return [...fonts]
  const groups: FontFace[][] = [[], [], []]
  for (const font of fonts) {
    const name = plainLetters(font.family)
    if (name.includes(wanted)) groups[name === wanted ? 0 : name.startsWith(wanted) ? 1 : 2]?.push(font)
  }
  return groups.flat()
}
