/*
 * Turns the palette, the sheet's shades, the font families and the patterns into three `:root`
 * blocks of CSS custom properties. The helpers return plain name and value pairs without leading
 * dashes, and `block` alone turns those pairs into declarations under group titles.
 */
import type { BrandPattern } from '#shared/brands/patterns/pattern-recipes.ts'
import {
  CODE_FACE,
  type ColorToken,
  designTypeScale,
  type FaceRole,
  LOGO_RULES,
  PAPER,
  readableTextOn,
  type SheetShades,
} from './design-tokens.ts'

interface CssSource {
  colors: readonly ColorToken[]
  shades: SheetShades
  families: Record<FaceRole, string>
  patterns: readonly BrandPattern[]
}

type Variable = [name: string, value: string | number]

/** The design system as style sheets, in columns that stand side by side. */
export function cssVariables({ colors, shades, families, patterns }: CssSource): string[] {
  const hexes = colors.map(({ hex }) => hex)
  // Text on a palette colour is picked from the ink, the paper and then the palette itself. On
  // equal contrast the earlier candidate wins, and if none reaches 4.5 the result is near-black or
  // white.
  const surfaces: Variable[] = [
    ['surface-paper', PAPER],
    ['surface-panel', shades.soft.toUpperCase()],
    ['text-primary', shades.ink.toUpperCase()],
    ['text-muted', shades.muted.toUpperCase()],
    ['border-line', shades.line.toUpperCase()],
    ...colors.map(({ key, hex }): Variable => [
      `text-on-${key}`,
      readableTextOn(hex, [shades.ink, PAPER, ...hexes]).toUpperCase(),
    ]),
  ]
  return [
    block([
      ['Colors', colors.flatMap(scaleVariables)],
      ['Surfaces & text', surfaces],
    ]),
    block([['Typography', typeVariables(families)]]),
    block([
      [
        'Logo',
        [
          ['logo-clear-space', LOGO_RULES.clearSpace],
          ['logo-min-width', `${LOGO_RULES.minWidth}px`],
          ['logo-symbol-min-width', `${LOGO_RULES.symbolMinWidth}px`],
        ],
      ],
      ['Patterns', patterns.flatMap(patternVariables)],
    ]),
  ]
}

function block(groups: [title: string, variables: Variable[]][]): string {
  // A group without variables loses its title too, so a brand without patterns gets no bare
  // "Patterns" heading.
  const lines = groups
    .filter(([, variables]) => variables.length > 0)
    .flatMap(([title, variables]) => [
      `/* ${title} */`,
      ...variables.map(([name, value]) => `--${name}: ${value};`),
    ])
  return [':root {', ...lines.map((line) => `  ${line}`), '}'].join('\n')
}

function scaleVariables({ key, stops }: ColorToken): Variable[] {
  return stops.map(({ step, hex }) => [`color-${key}-${step}`, hex.toUpperCase()])
}

function typeVariables({ heading, body }: Record<FaceRole, string>): Variable[] {
  // `JSON.stringify` adds the quotes a CSS string needs, so Work Sans becomes "Work Sans", and it
  // escapes quotes inside a name.
  return [
    ['font-heading', JSON.stringify(heading)],
    ['font-body', JSON.stringify(body)],
    ['font-mono', JSON.stringify(CODE_FACE)],
    ...designTypeScale.flatMap(({ token, size, lineHeight, letterSpacing, weight }): Variable[] => [
      [`type-${token}-size`, `${size}px`],
      [`type-${token}-line-height`, `${lineHeight}px`],
      [`type-${token}-letter-spacing`, `${letterSpacing}px`],
      [`type-${token}-weight`, weight],
    ]),
  ]
}

function patternVariables({ id, recipe }: BrandPattern, index: number): Variable[] {
  // Numbers follow the position in the list, from 1, so reordering the patterns renames their
  // variables. The second colour of the first pattern is `pattern-1-color-2`.
  const name = `pattern-${index + 1}`
  return [
    [`${name}-id`, JSON.stringify(id)],
    [`${name}-background`, recipe.background],
    ...recipe.colors.map((color, at): Variable => [`${name}-color-${at + 1}`, color]),
    [`${name}-size`, `${recipe.size}px`],
  ]
}
