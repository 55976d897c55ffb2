import { drawChecker, drawGrid, drawLines } from './pattern-bands.ts'
import { type Drawing, type MarkCopies, startDrawing } from './pattern-drawing.ts'
import { drawDashes, drawDots, drawLogos, drawTerrazzo } from './pattern-marks.ts'
import { decimal } from './pattern-paths.ts'
import type { PatternRecipe } from './pattern-recipes.ts'
import { escapeXmlAttribute } from '#shared/svg-text.ts'

/** One seamless tile of a pattern, for use inside an SVG pattern element. */
export interface PatternTile {
  /** In pattern units, to the hundredth. */
  width: number
  height: number
  body: string
  /** What must stand in the document's definitions. */
  defs: string
}

type Motif = (drawing: Drawing) => string

const MOTIFS: Record<Exclude<PatternRecipe['motif'], 'logo'>, Motif> = {
  dots: drawDots,
  dashes: drawDashes,
  lines: drawLines,
  grid: drawGrid,
  checker: drawChecker,
  terrazzo: drawTerrazzo,
}

/** With `inlineMarks` a logo is drawn as a path each time instead of by reference. */
export function buildPatternTile(recipe: PatternRecipe, id = 'pm', inlineMarks = false): PatternTile {
  return drawTile(recipe, id, { inlineMarks })
}

export function drawTile(
  recipe: PatternRecipe,
  id: string,
  { inlineMarks = false, copies }: { inlineMarks?: boolean; copies?: MarkCopies } = {},
): PatternTile {
  const drawing = startDrawing(recipe, copies)
  const size = tileSize(drawing)
  if (recipe.motif !== 'logo') return { ...size, body: MOTIFS[recipe.motif](drawing), defs: '' }
  return { ...size, ...drawLogos(drawing, `${id}-mark`, inlineMarks) }
}

export function tileSize({ W, H }: Pick<Drawing, 'W' | 'H'>): Pick<PatternTile, 'width' | 'height'> {
  return { width: Math.round(W * 100) / 100, height: Math.round(H * 100) / 100 }
}

/** Fills a rectangle of the given size, in pattern units, with the pattern over its ground. */
export function patternSvg(
  recipe: PatternRecipe,
  width: number,
  height: number,
  pixelScale = 1,
  id = 'pm',
): string {
  const tile = buildPatternTile(recipe, id)
  const name = escapeXmlAttribute(id)
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${decimal(width * pixelScale)}" height="${decimal(height * pixelScale)}">`,
    `<defs>${tile.defs}<pattern id="${name}" width="${tile.width}" height="${tile.height}" patternUnits="userSpaceOnUse" patternTransform="rotate(${decimal(recipe.rotate)})">${tile.body}</pattern></defs>`,
    `<rect width="${width}" height="${height}" fill="${escapeXmlAttribute(recipe.background)}"/>`,
    `<rect width="${width}" height="${height}" fill="url(#${name})"/></svg>`,
  ].join('')
}
