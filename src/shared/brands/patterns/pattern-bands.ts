import { type Drawing, turnInk, warp } from './pattern-drawing.ts'
import type { Point } from './pattern-geometry.ts'
import { type FieldRows, fraction } from './pattern-noise.ts'
import { contours, decimal, exactLines, type LevelPaths, polygonPath } from './pattern-paths.ts'
import type { PatternRecipe } from './pattern-recipes.ts'

const SWINGS: Record<PatternRecipe['lineShape'], (turns: number) => number> = {
  straight: () => 0,
  wave: (turns) => Math.sin(2 * Math.PI * turns),
  zigzag: (turns) => 1 - 4 * Math.abs(fraction(turns + 0.25) - 0.5),
}

export function drawLines(drawing: Drawing): string {
  const { levels, stroke } = traceStripes(drawing)
  return paintStripes(drawing, levels, stroke)
}

/** With several inks in rising order, so that neighbouring tiles agree which of two crowded stripes lies on top. */
export function paintStripes(drawing: Drawing, levels: LevelPaths, stroke: number): string {
  const [ink = '', ...others] = drawing.inks
  if (others.length === 0) return strokedPath([...levels.values()].join(''), ink, stroke)
  return [...levels]
    .toSorted(([a], [b]) => a - b)
    .map(([level, d]) => strokedPath(d, turnInk(drawing, level), stroke))
    .join('')
}

export function drawGrid(drawing: Drawing): string {
  const { directions, stroke } = traceRules(drawing)
  return paintRules(
    drawing,
    directions.flatMap((levels) => [...levels.values()]),
    stroke,
  )
}

export function paintRules({ inks }: Drawing, paths: readonly string[], stroke: number): string {
  return strokedPath(paths.join(''), inks[0] ?? '', stroke)
}

export function traceStripes(drawing: Drawing): { levels: LevelPaths; stroke: number } {
  const { recipe, cell, bend, extra, weight, W, H } = drawing
  const stroke = Math.max(0.5, cell * (0.03 + weight * 0.87))
  const depth = bend ** 2 * 4.5 * (1 + extra * 0.5)
  const swing = (x: number) => SWINGS[recipe.lineShape](x / cell)
  const even = depth === 0 && !recipe.random
  const levels = even
    ? exactLines(swing, W, H, cell, stroke)
    : traceRows(drawing, swing, depth, cell + stroke)
  return { levels, stroke }
}

export function traceRules(drawing: Drawing): { directions: LevelPaths[]; stroke: number } {
  const { recipe, cell, bend, extra, weight, W, H, noiseX, noiseY } = drawing
  const stroke = Math.max(0.5, weight * cell * 0.5)
  const depth = bend ** 2 * 1.5 + extra * 0.6
  const margin = cell + stroke
  const rows = traceRows(drawing, () => 0, depth, margin)
  const field: FieldRows = (xs) => {
    const noise = noiseY.rows(xs)
    const unevenness = xs.map((x) => (recipe.random ? UNEVENNESS * noiseX(x, 0) : 0))
    return (y) => {
      const row = noise(y)
      for (let index = 0; index < row.length; index += 1) {
        row[index] = (xs[index] ?? 0) / cell + depth * (row[index] ?? 0) + (unevenness[index] ?? 0) + 0.37
      }
      return row
    }
  }
  return { directions: [rows, contours(field, W, H, samplingStep(cell), margin)], stroke }
}

const UNEVENNESS = 0.35

function traceRows(
  { recipe, cell, W, H, noiseX, noiseY }: Drawing,
  swing: (x: number) => number,
  depth: number,
  margin: number,
): LevelPaths {
  const field: FieldRows = (xs) => {
    const noise = noiseX.rows(xs)
    const swings = xs.map(swing)
    return (y) => {
      const unevenness = recipe.random ? UNEVENNESS * noiseY(0, y) : 0
      const row = noise(y)
      for (let index = 0; index < row.length; index += 1) {
        row[index] = y / cell + 0.22 * (swings[index] ?? 0) + depth * (row[index] ?? 0) + unevenness + 0.37
      }
      return row
    }
  }
  return contours(field, W, H, samplingStep(cell), margin)
}

function samplingStep(cell: number): number {
  return Math.max(1, cell / 16)
}

function strokedPath(d: string, ink: string, stroke: number): string {
  return `<path d="${d}" fill="none" stroke="${ink}" stroke-width="${decimal(stroke)}" stroke-linecap="round" stroke-linejoin="round"/>`
}

export interface CheckerSquare {
  row: number
  column: number
  outline: Point[]
  ink: string
}

export function drawChecker(drawing: Drawing): string {
  // One square beyond each edge; the noise repeats with the tile, so both sides meet.
  return checkerSquares(drawing, 1).map(paintSquare).join('')
}

/** Row by row, as they lie on top of each other where they are distorted. */
export function checkerSquares(drawing: Drawing, beyond: number): CheckerSquare[] {
  const { recipe, cell, W, H, bend, extra, noiseX, noiseY } = drawing
  const amplitude = (bend + extra * 0.4) * cell * 0.45
  const uneven = recipe.random ? cell * 0.3 : 0
  const move = (point: Point) => {
    const bent = warp(drawing, point, amplitude)
    return { x: bent.x + uneven * noiseX(point.x, 0), y: bent.y + uneven * noiseY(0, point.y) }
  }
  const squares: CheckerSquare[] = []
  for (let row = -beyond; row < Math.round(H / cell) + beyond; row += 1) {
    for (let column = -beyond; column < Math.round(W / cell) + beyond; column += 1) {
      if ((row + column) % 2 !== 0) continue
      const outline = squareOutline(column * cell, row * cell, cell).map(move)
      squares.push({ row, column, outline, ink: turnInk(drawing, (row + column) / 2) })
    }
  }
  return squares
}

export function paintSquare({ outline, ink }: CheckerSquare): string {
  return `<path d="${polygonPath(outline)}" fill="${ink}"/>`
}

/** Clockwise from the top left corner, each edge with five points between its corners. */
function squareOutline(x: number, y: number, side: number): Point[] {
  const steps = [0, 1, 2, 3, 4, 5].map((step) => (step / 6) * side)
  return [
    ...steps.map((along) => ({ x: x + along, y })),
    ...steps.map((along) => ({ x: x + side, y: y + along })),
    ...steps.map((along) => ({ x: x + side - along, y: y + side })),
    ...steps.map((along) => ({ x, y: y + side - along })),
  ]
}
