import { isPhotographic, type StyleDna } from './styles.ts'

/** What a model wrote for the sheet; the palette is drawn from the palette itself. */
export interface StyleQuadrants {
  surface: string
  lightForm: string
  specimen: string
  /** The colour between the quadrants. */
  gutter: { name: string; hex: string }
}

/** Has the picture drawn that carries a style into later images. */
export function buildStyleSheetPrompt(dna: StyleDna, directive: string, quadrants: StyleQuadrants): string {
  const { surface, lightForm, specimen, gutter } = quadrants
  const blocks = dna.palette.map(({ name, hex, share }) => `${name} ${hex} (${share}%)`).join(', ')
  const [largest] = dna.palette
  const closeUp = isPhotographic(dna.type) ? 'surface, grain and light' : 'surface and line'
  return [
    'Create one square 1:1 image: a 2x2 style sheet documenting a single visual style. The attached images are style sources only. Do not copy their subjects, objects, characters or layouts; take only their medium, line, texture, colour and lighting.',
    `Style: ${directive}`,
    `Layout: four equal quadrants separated by a thin gutter of ${gutter.name} ${gutter.hex}. No text, letters, numbers, labels, logos or frames anywhere.`,
    [
      `Top-left quadrant, palette: flat rectangular colour blocks with areas proportional to their share: ${blocks}.`,
      largest && `${largest.name} is the largest block.`,
      "Every block carries the style's surface texture. No subject.",
    ]
      .filter(Boolean)
      .join(' '),
    `Top-right quadrant, ${closeUp}: ${surface}`,
    `Bottom-left quadrant, light and form: ${lightForm}`,
    `Bottom-right quadrant, specimen: ${specimen}`,
  ].join('\n\n')
}
