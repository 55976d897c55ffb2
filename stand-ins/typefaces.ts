/*
 * Finds the font file in an installed fontsource package for a family, weight, slant and subset. A
 * style first goes to the list of typefaces, which gives its own entry or one that plays it, and
 * that entry then decides between a variable and a static package. Weight and slant are fitted to
 * what the entry has, so a style that isn't there still leads to a near one.
 */
import { fileURLToPath } from 'node:url'
import { bundledFonts } from '#main/core/maker/bundled-fonts.ts'

/** A typeface that is at hand. Those of one file for all weights have none listed. */
interface Typeface {
  family: string
  category: string
  variants: readonly string[]
  folder: string
  /**
   * Its absence is what sends a family to the variable package, where one file serves every
   * weight. With a list, each weight has a file of its own.
   */
  weights?: readonly number[]
  hasItalics?: boolean
}

const ROMAN = ['regular', '500', '600', '700']
const FULL = ['100', '200', '300', 'regular', '500', '600', '700', '800', '900', 'italic', '700italic']

/** The best known first. */
export const TYPEFACES: readonly [Typeface, ...Typeface[]] = [
  { family: 'Inter', category: 'sans-serif', variants: FULL, folder: 'inter', hasItalics: true },
  {
    family: 'Lora',
    category: 'serif',
    variants: [...ROMAN, 'italic', '700italic'],
    folder: 'lora',
    weights: [400, 500, 600, 700],
    hasItalics: true,
  },
  {
    family: 'Playfair Display',
    category: 'serif',
    variants: [...ROMAN, '800', '900', 'italic', '700italic'],
    folder: 'playfair-display',
    weights: [400, 500, 600, 700, 800, 900],
    hasItalics: true,
  },
  {
    family: 'Poppins',
    category: 'sans-serif',
    variants: FULL,
    folder: 'poppins',
    weights: [100, 200, 300, 400, 500, 600, 700, 800, 900],
    hasItalics: true,
  },
  {
    family: 'Abril Fatface',
    category: 'display',
    variants: ['regular'],
    folder: 'abril-fatface',
    weights: [400],
  },
  {
    family: 'DM Sans',
    category: 'sans-serif',
    variants: FULL,
    folder: 'dm-sans',
    weights: [100, 200, 300, 400, 500, 600, 700, 800, 900],
    hasItalics: true,
  },
  {
    family: 'Space Grotesk',
    category: 'sans-serif',
    variants: ['300', ...ROMAN],
    folder: 'space-grotesk',
    weights: [300, 400, 500, 600, 700],
  },
  { family: 'Bebas Neue', category: 'display', variants: ['regular'], folder: 'bebas-neue', weights: [400] },
  {
    family: 'Caveat',
    category: 'handwriting',
    variants: ROMAN,
    folder: 'caveat',
    weights: [400, 500, 600, 700],
  },
]

export interface Style {
  family: string
  weight: number
  italic: boolean
}

/** The file of one piece of a style. Families that aren't at hand are played by one of their kind. */
export async function typefaceFile({ family, weight, italic }: Style, subset: string): Promise<string> {
  // Everything below goes by the player's folder, weights and italics, not by those of the family
  // asked for. Italic Caveat comes out upright, since its entry has no italics.
  const { folder, weights, hasItalics } = await playerOf(family)
  const slant = italic && hasItalics ? 'italic' : 'normal'
  if (!weights) {
    return packageFile(`@fontsource-variable/${folder}/files/${folder}-${subset}-wght-${slant}.woff2`)
  }
  const distance = (each: number) => Math.abs(each - weight)
  // The sort is stable and the weights ascend, so a tie goes to the lighter one: for Lora, 450 is
  // 50 away from both 400 and 500 and gets 400, while 900 gets 700. The default only serves an
  // empty list.
  const [nearest = 400] = weights.toSorted((a, b) => distance(a) - distance(b))
  return packageFile(`@fontsource/${folder}/files/${folder}-${subset}-${nearest}-${slant}.woff2`)
}

/**
 * The order of the list decides who plays whom, as the first of the same category wins: a serif
 * family becomes Lora, a display one Abril Fatface. A family that the bundled fonts don't know has
 * no category, matches nothing and falls to Inter, as does a category without an entry here.
 */
async function playerOf(family: string): Promise<Typeface> {
  const own = TYPEFACES.find((typeface) => typeface.family === family)
  if (own) return own
  const category = (await bundledFonts()).find((font) => font.family === family)?.category
  return TYPEFACES.find((typeface) => typeface.category === category) ?? TYPEFACES[0]
}

function packageFile(path: string): string {
  return fileURLToPath(import.meta.resolve(path))
}
