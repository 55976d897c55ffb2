/*
 * Draws a pattern recipe as SVG text and words the printed size of its repeat. A drawing's name,
 * such as `fill 600 400`, carries its kind and size; it is parsed here and passed on to either the
 * plain fill or the repeat diagram. The diagram computes its grid with the same rotation and scale
 * as the SVG pattern, because the two have to line up.
 */
import { PATTERN_MM_PER_UNIT, type PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { buildPatternTile, patternSvg } from '#shared/brands/patterns/pattern-tile.ts'
import { escapeXmlAttribute } from '#shared/svg-text.ts'

const COVERED = 'preserveAspectRatio="xMidYMid slice"'

/** How large one repeat is printed. */
export function patternRepeatSize(recipe: PatternRecipe, isPolish: boolean): string {
  const { width, height } = buildPatternTile(recipe)
  // Rounds to whole millimetres before dividing by ten, so there is at most one decimal: 123.4 mm
  // becomes 12.3.
  const centimetres = (units: number) => {
    const text = String(Math.round(units * PATTERN_MM_PER_UNIT) / 10)
    return isPolish ? text.replace('.', ',') : text
  }
  return `${centimetres(width)} × ${centimetres(height)} cm`
}

/** What it shows, and its size. Models get this name instead of the drawing. */
export type PatternDrawing = `${'fill' | 'diagram'} ${number} ${number}`

/**
 * Narrower than the type, which admits any number: `fill 600 400` matches, `fill 5 400` does not.
 */
const DRAWING = /^(fill|diagram) (\d{2,4}) (\d{2,4})$/

/** Empty for a name that no drawing has. */
export function drawNamedPattern(
  recipe: PatternRecipe,
  drawing: string,
  id: string,
  colors: { paper: string; ink: string; accent: string },
): string {
  // Without a match `kind` is undefined and both sizes are NaN, but the result is then the empty
  // string and they go unused.
  const [, kind, width, height] = DRAWING.exec(drawing) ?? []
  // Id `p1` with `fill 600 400` gives `p1-fill-600-400`, so two sizes of one pattern don't share
  // an id.
  const own = `${id}-${drawing.replaceAll(' ', '-')}`
  const size = [Number(width), Number(height)] as const
  if (kind === 'fill') return patternFill(recipe, ...size, own)
  return kind ? patternRepeatDiagram(recipe, ...size, own, colors) : ''
}

/** Fills a part of a page with the pattern. */
export function patternFill(recipe: PatternRecipe, width: number, height: number, id: string): string {
  return patternSvg(recipe, width, height, 1, id).replace('<svg ', `<svg ${COVERED} `)
}

/** The pattern with one of its tiles laid bare, so that a printer sees where it repeats. */
export function patternRepeatDiagram(
  recipe: PatternRecipe,
  width: number,
  height: number,
  id: string,
  { paper, ink, accent }: { paper: string; ink: string; accent: string },
): string {
  const tile = buildPatternTile(recipe, id)
  // Leaves room for 2.5 tiles each way, enlarging at most twice. A 100 × 50 tile on 400 × 300
  // gives min(2, 1.6, 2.4) = 1.6.
  const scale = Math.min(2, width / (2.5 * tile.width), height / (2.5 * tile.height))
  const angle = (recipe.rotate * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]

  // The page's centre, turned back by the recipe's angle into the pattern's own axes.
  const across = (width / 2) * cos + (height / 2) * sin
  const down = (height / 2) * cos - (width / 2) * sin
  // Rounding down to a tile edge picks the tile that contains the centre: unrotated, 200 / 1.6 =
  // 125, which lies in the tile starting at 100.
  const left = Math.floor(across / scale / tile.width) * tile.width
  const top = Math.floor(down / scale / tile.height) * tile.height
  /** Pattern space on the page. */
  const point = (x: number, y: number) =>
    [(x * cos - y * sin) * scale, (x * sin + y * cos) * scale].map((value) => value.toFixed(2)).join(' ')
  const line = (x1: number, y1: number, x2: number, y2: number) => `M${point(x1, y1)}L${point(x2, y2)}`

  // Width plus height is never less than the diagonal, so the lines cross the whole page at any
  // angle.
  const reach = (width + height) / scale
  const steps = (size: number) =>
    Array.from(
      { length: 2 * Math.ceil(reach / size) + 1 },
      (_, index) => (index - Math.ceil(reach / size)) * size,
    )
  const lattice = [
    ...steps(tile.width).map((x) => line(x, -reach, x, reach)),
    ...steps(tile.height).map((y) => line(-reach, y, reach, y)),
  ].join('')
  const corners = [
    [left, top],
    [left + tile.width, top],
    [left + tile.width, top + tile.height],
    [left, top + tile.height],
  ] as const
  const bare = `M${corners.map(([x, y]) => point(x, y)).join('L')}Z`
  const name = escapeXmlAttribute(id)
  const transform = `rotate(${recipe.rotate}) scale(${scale})`
  // Later shapes cover earlier ones. The even-odd rule makes the tile's outline a hole in the pale
  // sheet, which leaves that tile at full strength.
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" ${COVERED}>`,
    `<defs>${tile.defs}<pattern id="${name}" width="${tile.width}" height="${tile.height}" patternUnits="userSpaceOnUse" patternTransform="${transform}">${tile.body}</pattern></defs>`,
    `<rect width="${width}" height="${height}" fill="${escapeXmlAttribute(recipe.background)}"/>`,
    `<rect width="${width}" height="${height}" fill="url(#${name})"/>`,
    `<path d="M0 0H${width}V${height}H0Z${bare}" fill="${paper}" fill-opacity="0.6" fill-rule="evenodd"/>`,
    `<path d="${lattice}" fill="none" stroke="${ink}" stroke-opacity="0.35" stroke-dasharray="4 4"/>`,
    `<path d="${bare}" fill="none" stroke="${accent}" stroke-width="2"/></svg>`,
  ].join('')
}
