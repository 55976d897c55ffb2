import { geometry, type PatternGeometry, type Point } from './pattern-geometry.ts'
import { mulberry32, type Noise, periodicNoise, type Random } from './pattern-noise.ts'
import { decimal } from './pattern-paths.ts'
import type { PatternRecipe } from './pattern-recipes.ts'
import { escapeXmlAttribute } from '#shared/svg-text.ts'

/** Everything that a motif draws with. Random values are drawn in a fixed order, which is part of the pattern. */
export interface Drawing extends PatternGeometry {
  recipe: PatternRecipe
  random: Random
  noiseX: Noise
  noiseY: Noise
  /** The organic amount, its part up to 1 and its part above. */
  organic: number
  bend: number
  extra: number
  weight: number
  inks: string[]
  /** Draws a mark at every place where it is needed. */
  mark: (center: Point, reach: number, write: (at: Point) => string) => string
}

/** Draws the copies of a mark that stands at (x, y) in the tile. */
export type MarkCopies = typeof wrapped

export function startDrawing(given: PatternRecipe, copies: MarkCopies = wrapped): Drawing {
  const organic = Math.min(2, Math.max(0, given.organic))
  const weight = Math.min(1, Math.max(0.02, given.weight))
  const recipe = { ...given, organic, weight }
  const size = geometry(recipe)
  const { W, H, cell } = size
  const extra = Math.max(0, organic - 1)
  const random = mulberry32(recipe.seed)
  const features = Math.max(1, (Math.min(W, H) / (3 * cell)) * (1 + extra))
  return {
    ...size,
    recipe,
    random,
    noiseX: periodicNoise(random, W, H, features),
    noiseY: periodicNoise(random, W, H, features),
    organic,
    bend: Math.min(organic, 1),
    extra,
    weight,
    inks: (recipe.colors.length > 0 ? recipe.colors : ['#000000']).map(escapeXmlAttribute),
    mark: (center, reach, write) => {
      // Wild marks may have been moved by more than a tile.
      const [x, y] = [center.x - Math.floor(center.x / W) * W, center.y - Math.floor(center.y / H) * H]
      return copies(x, y, reach, W, H, write)
    },
  }
}

/** The shape at its place and at every place where it reaches into the tile from beyond an edge. */
export function wrapped(
  x: number,
  y: number,
  reach: number,
  width: number,
  height: number,
  write: (at: Point) => string,
): string {
  let copies = ''
  for (const dx of [-width, 0, width]) {
    if (x + dx + reach < 0 || x + dx - reach > width) continue
    for (const dy of [-height, 0, height]) {
      if (y + dy + reach < 0 || y + dy - reach > height) continue
      copies += write({ x: x + dx, y: y + dy })
    }
  }
  return copies
}

export function warp({ noiseX, noiseY }: Drawing, { x, y }: Point, amplitude: number): Point {
  return { x: x + noiseX(x, y) * amplitude, y: y + noiseY(x, y) * amplitude }
}

export function pickInk({ random, inks }: Drawing): string {
  return inks[Math.floor(random() * inks.length)] ?? inks[0] ?? ''
}

/** The ink whose turn it is. */
export function turnInk({ inks }: Drawing, turn: number): string {
  return inks[((turn % inks.length) + inks.length) % inks.length] ?? ''
}

export function translate({ x, y }: Point): string {
  return `translate(${decimal(x)} ${decimal(y)})`
}
