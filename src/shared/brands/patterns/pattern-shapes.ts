import {
  checkerSquares,
  paintSquare,
  paintRules,
  paintStripes,
  traceRules,
  traceStripes,
} from './pattern-bands.ts'
import { type Drawing, type MarkCopies, startDrawing } from './pattern-drawing.ts'
import type { Point } from './pattern-geometry.ts'
import { joinedLines, type Line } from './pattern-joined-lines.ts'
import { openPath } from './pattern-paths.ts'
import {
  moved,
  type PlacesInView,
  placesInView,
  type Size,
  type TilePlace,
  type View,
} from './pattern-places.ts'
import type { PatternRecipe } from './pattern-recipes.ts'
import { drawTile, type PatternTile } from './pattern-tile.ts'

/**
 * What the view shows of a pattern, in the tiling's coordinates and without pattern fills: stripes are long lines, and
 * nothing stands where it isn't seen. With `inlineMarks` every mark is a shape of its own, also a logo.
 */
export function shapesInView(
  recipe: PatternRecipe,
  id: string,
  inlineMarks: boolean,
  tile: Size,
  view: View,
): Pick<PatternTile, 'body' | 'defs'> {
  const places = placesInView(view, tile)
  const whole = (body: string) => ({ body, defs: '' })
  if (recipe.motif === 'lines') return whole(runningStripes(startDrawing(recipe), tile, places))
  if (recipe.motif === 'grid') return whole(runningRules(startDrawing(recipe), tile, places))
  if (recipe.motif === 'checker') return whole(squaresInView(startDrawing(recipe), places))
  const copies: MarkCopies = (x, y, reach, _width, _height, write) =>
    // The reach is half the side of a square, which may be turned.
    places({ x, y }, reach * Math.SQRT2)
      .map((place) => write(moved({ x, y }, place)))
      .join('')
  return drawTile(recipe, id, { inlineMarks, copies })
}

function runningStripes(drawing: Drawing, tile: Size, places: PlacesInView): string {
  const { levels, stroke } = traceStripes(drawing)
  const levelsPerTile = Math.round(drawing.H / drawing.cell)
  const stripes = new Map<number, Line[]>()
  for (const [level, d] of levels) {
    for (const { row, line } of linesInView(d, stroke, tile, places)) {
      const running = level + row * levelsPerTile
      const stripe = stripes.get(running)
      if (stripe) stripe.push(line)
      else stripes.set(running, [line])
    }
  }
  const paths = new Map([...stripes].map(([level, lines]) => [level, joinedPath(lines)]))
  return paintStripes(drawing, paths, stroke)
}

function runningRules(drawing: Drawing, tile: Size, places: PlacesInView): string {
  const { directions, stroke } = traceRules(drawing)
  const paths = directions.map((levels) =>
    joinedPath(
      [...levels.values()].flatMap((d) => linesInView(d, stroke, tile, places).map(({ line }) => line)),
    ),
  )
  return paintRules(drawing, paths, stroke)
}

/** Neighbouring pieces of a tile's line may round their common end differently. */
const ROUNDING = 0.01
/** A line leaves a tile a few hundredths beside the place where it enters the next. */
const TILE_GAP = 0.05

function joinedPath(lines: readonly Line[]): string {
  return joinedLines(lines, TILE_GAP).map(openPath).join('')
}

/** How far from its centre a distorted square can go, in cells. */
const SQUARE_REACH = 2.1

function squaresInView(drawing: Drawing, places: PlacesInView): string {
  const { cell, W, H } = drawing
  const squares = checkerSquares(drawing, 0).flatMap(({ row, column, outline, ink }) => {
    const center = { x: (column + 0.5) * cell, y: (row + 0.5) * cell }
    return places(center, SQUARE_REACH * cell).map((place) => ({
      row: row + place.row * Math.round(H / cell),
      column: column + place.column * Math.round(W / cell),
      outline: outline.map((corner) => moved(corner, place)),
      ink,
    }))
  })
  return squares
    .toSorted((a, b) => a.row - b.row || a.column - b.column)
    .map(paintSquare)
    .join('')
}

/** A tile's lines, as far as they are seen. They end at its edge, where the next tile's go on. */
function linesInView(
  d: string,
  stroke: number,
  tile: Size,
  places: PlacesInView,
): { row: number; line: Line }[] {
  const seen: { row: number; line: Point[] }[] = []
  const begin = (place: TilePlace, start: Point) => {
    const line = [moved(start, place)]
    seen.push({ row: place.row, line })
    return line
  }
  for (const line of joinedLines(piecesOfTile(d, tile), ROUNDING)) {
    let current = new Map<TilePlace, Point[]>()
    for (const [index, end] of line.slice(1).entries()) {
      const start = line[index] ?? end
      const middle = { x: (start.x + end.x) / 2, y: (start.y + end.y) / 2 }
      const reach = (stroke + Math.hypot(end.x - start.x, end.y - start.y)) / 2
      const earlier = current
      current = new Map(
        places(middle, reach).map((place) => [place, earlier.get(place) ?? begin(place, start)]),
      )
      for (const [place, going] of current) going.push(moved(end, place))
    }
  }
  return seen
}

function piecesOfTile(d: string, tile: Size): Line[] {
  const lines = d.split('M').slice(1)
  return lines.flatMap((line) => {
    const points = line.split('L').map((text) => {
      const [x = 0, y = 0] = text.split(' ').map(Number)
      return { x, y }
    })
    return points
      .slice(1)
      .map((point, index) => pieceInside(points[index] ?? point, point, tile))
      .filter((piece) => piece !== null)
  })
}

function pieceInside(start: Point, end: Point, { width, height }: Size): Line | null {
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  let [from, to] = [0, 1]
  for (const [place, length, side] of [
    [start.x, dx, width],
    [start.y, dy, height],
  ] as const) {
    if (length === 0) {
      if (place < 0 || place > side) return null
      continue
    }
    const crossings = [-place / length, (side - place) / length]
    from = Math.max(from, Math.min(...crossings))
    to = Math.min(to, Math.max(...crossings))
  }
  if (from >= to) return null
  const at = (share: number) => ({ x: start.x + share * dx, y: start.y + share * dy })
  return [at(from), at(to)]
}
