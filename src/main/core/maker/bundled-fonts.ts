import type { WebFontFamily } from '#bridge/fonts.ts'

/** The list comes in alphabetical order, in which nobody finds anything. These lead it. */
const BEST_KNOWN = [
  'Inter',
  'Roboto',
  'Open Sans',
  'Montserrat',
  'Poppins',
  'Lato',
  'Playfair Display',
  'Source Sans 3',
  'Raleway',
  'Nunito',
  'Work Sans',
  'DM Sans',
  'Merriweather',
  'Lora',
  'Oswald',
  'Rubik',
  'Manrope',
  'Plus Jakarta Sans',
  'Space Grotesk',
  'Outfit',
  'Libre Baskerville',
  'Cormorant Garamond',
  'EB Garamond',
  'DM Serif Display',
  'Fraunces',
  'Bebas Neue',
  'Archivo',
  'Figtree',
  'Sora',
  'IBM Plex Sans',
  'Bitter',
  'Josefin Sans',
  'Quicksand',
  'Barlow',
  'Karla',
  'Syne',
  'Roboto Slab',
  'JetBrains Mono',
  'Caveat',
  'Dancing Script',
  'Pacifico',
]

/** The families that can be chosen without a key of the font service, the best known first. */
export async function bundledFonts(): Promise<WebFontFamily[]> {
  const { default: lines } = await import('./web-fonts.json', { with: { type: 'json' } })
  const families = lines.map(readLine)
  const leading = BEST_KNOWN.flatMap((name) => families.find(({ family }) => family === name) ?? [])
  return [...new Set([...leading, ...families])]
}

/** `scripts/web-fonts.ts` writes them. */
function readLine(line: string): WebFontFamily {
  const [family = '', category = '', weights = '', subsets = ''] = line.split('|')
  return { family, category, weights: weights.split(' ').map(Number), subsets: subsets.split(' ') }
}
