import { greatestDivisor } from '#shared/numbers.ts'
import { startDrawing } from './pattern-drawing.ts'
import type { PatternRecipe } from './pattern-recipes.ts'
import { shapesInView } from './pattern-shapes.ts'
import { tileSize } from './pattern-tile.ts'
import { escapeXmlAttribute } from '#shared/svg-text.ts'

const REPEAT_MAX_TILES = 8
const MAX_DENOMINATOR = 64

/** An upright rectangle that continues the pattern without seams on all four sides. */
export interface RepeatFrame {
  width: number
  height: number
  /** The tiling's angle inside the rectangle, in degrees. */
  rotate: number
}

/** The smallest such rectangle whose angle comes close to the one asked for. */
export function patternRepeatFrame(tileWidth: number, tileHeight: number, rotation: number): RepeatFrame {
  const target = wrapDegrees(rotation, 360)
  const longer = Math.max(tileWidth, tileHeight)
  const limit = REPEAT_MAX_TILES * longer
  const ratio = smallFraction(tileWidth ** 2 / tileHeight ** 2)
  let best: RepeatFrame = { width: tileWidth, height: tileHeight, rotate: 0 }
  let bestScore = Number.POSITIVE_INFINITY
  for (const [i, j] of latticeSteps(tileWidth, tileHeight, ratio ? limit : 0)) {
    const { p, q } = ratio ?? { p: 1, q: 1 }
    const divisor = greatestDivisor(j * q, i * p) || 1
    const [k, l] = [(-j * q) / divisor, (i * p) / divisor]
    const width = Math.hypot(i * tileWidth, j * tileHeight)
    const height = Math.hypot(k * tileWidth, l * tileHeight)
    if (Math.max(width, height) > limit + 1e-6) continue
    const upright = wrapDegrees((-Math.atan2(j * tileHeight, i * tileWidth) * 180) / Math.PI, 180)
    for (const angle of [upright - 180, upright, upright + 180, upright + 360]) {
      const score = Math.abs(angle - target) + 0.25 * (Math.max(width, height) / longer - 1)
      if (score < bestScore) {
        best = { width, height, rotate: wrapDegrees(angle, 360) }
        bestScore = score
      }
    }
  }
  return best
}

/** Steps along the tile's lattice, as counts of tiles. A limit of 0 leaves the tile's own two sides. */
function latticeSteps(tileWidth: number, tileHeight: number, limit: number): [number, number][] {
  const steps: [number, number][] = [
    [1, 0],
    [0, 1],
  ]
  if (limit === 0) return steps
  const down = Math.floor(limit / tileHeight)
  for (let i = 0; i <= Math.floor(limit / tileWidth); i += 1) {
    for (let j = -down; j <= down; j += 1) {
      if ((i > 0 || j > 0) && greatestDivisor(i, j) === 1) steps.push([i, j])
    }
  }
  return steps
}

export function smallFraction(value: number): { p: number; q: number } | null {
  for (let q = 1; q <= MAX_DENOMINATOR; q += 1) {
    const p = Math.round(value * q)
    if (p > 0 && Math.abs(p / q - value) < 1e-9 * value) return { p, q }
  }
  return null
}

function wrapDegrees(angle: number, turn: number): number {
  return ((angle % turn) + turn) % turn
}

/**
 * One repeat unit of a pattern. `sizeOf` gets its sides in pattern units and answers the texts of the document's
 * width and height. With `vector` false a logo is a plain shape each time, for readers that follow no references.
 */
export function patternRepeatSvg(
  recipe: PatternRecipe,
  sizeOf: (width: number, height: number) => { width: string; height: string },
  id = 'pattern',
  vector = true,
): string {
  const tile = tileSize(startDrawing(recipe))
  const frame = patternRepeatFrame(tile.width, tile.height, recipe.rotate)
  const { width, height } = sizeOf(frame.width, frame.height)
  const { body, defs } = shapesInView(recipe, id, !vector, tile, frame)
  const clip = `${escapeXmlAttribute(id)}-unit`
  const whole = `width="${frame.width}" height="${frame.height}"`
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${frame.width} ${frame.height}" width="${escapeXmlAttribute(width)}" height="${escapeXmlAttribute(height)}" preserveAspectRatio="none">`,
    `<defs>${defs}<clipPath id="${clip}"><rect ${whole}/></clipPath></defs>`,
    `<rect ${whole} fill="${escapeXmlAttribute(recipe.background)}"/>`,
    `<g clip-path="url(#${clip})"><g transform="rotate(${frame.rotate})">${body}</g></g></svg>`,
  ].join('')
}
