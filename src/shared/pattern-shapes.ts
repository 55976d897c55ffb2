/*
 * Turns a recipe into SVG markup for the part of the tiling that a view shows. Stripes, rules and
 * squares are made once for a single tile and then moved to each place that `placesInView`
 * reports; other motifs get the same treatment through the `copies` callback given to `drawTile`.
 * Stripes and rules are first cut into straight pieces and clipped to the tile, then handed to
 * `joinedPath` so that a line can run on across tiles.
 */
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
import { joinedPath, type Piece } from './pattern-joined-path.ts'
import { moved, type PlacesInView, placesInView, type Size, type View } from './pattern-places.ts'
import type { PatternRecipe } from './pattern-recipes.ts'
import { drawTile } from './pattern-tile.ts'

/**
 * What the view shows of a pattern, in the tiling's coordinates and without pattern fills: every mark is a shape of its
 * own, stripes are long lines, and nothing stands where it isn't seen.
 */
export function plainShapes(recipe: PatternRecipe, tile: Size, view: View): string {
  const places = placesInView(view, tile)
  if (recipe.motif === 'lines') return runningStripes(startDrawing(recipe), tile, places)
  if (recipe.motif === 'grid') return runningRules(startDrawing(recipe), tile, places)
  if (recipe.motif === 'checker') return squaresInView(startDrawing(recipe), places)
  const copies: MarkCopies = (x, y, reach, _width, _height, write) =>
    // The reach is half the side of a square, which may be turned.
    places({ x, y }, reach * Math.SQRT2)
      .map((place) => write(moved({ x, y }, place)))
      .join('')
  return drawTile(recipe, '', { inlineMarks: true, copies }).body
}

function runningStripes(drawing: Drawing, tile: Size, places: PlacesInView): string {
  const { levels, stroke } = traceStripes(drawing)
  // A stripe's level restarts in each tile, so it is shifted by the levels of the rows above it.
  // With 4 levels per tile, level 1 in row 2 runs as level 9, the same number that its neighbours
  // to the left and right get.
  const levelsPerTile = Math.round(drawing.H / drawing.cell)
  const stripes = new Map<number, Piece[]>()
  for (const [level, d] of levels) {
    for (const { row, piece } of piecesInView(d, stroke, tile, places)) {
      const running = level + row * levelsPerTile
      const stripe = stripes.get(running)
      if (stripe) stripe.push(piece)
      else stripes.set(running, [piece])
    }
  }
  const paths = new Map([...stripes].map(([level, pieces]) => [level, joinedPath(pieces)]))
  return paintStripes(drawing, paths, stroke)
}

function runningRules(drawing: Drawing, tile: Size, places: PlacesInView): string {
  const { directions, stroke } = traceRules(drawing)
  const paths = directions.map((levels) => {
    // Levels are dropped here: all rules of one direction end up in a single path.
    const pieces = [...levels.values()].flatMap((d) => piecesInView(d, stroke, tile, places))
    return joinedPath(pieces.map(({ piece }) => piece))
  })
  return paintRules(drawing, paths, stroke)
}

/** How far from its centre a distorted square can go, in cells. */
const SQUARE_REACH = 2.1

function squaresInView(drawing: Drawing, places: PlacesInView): string {
  const { cell, W, H } = drawing
  // Places are looked up from the undistorted centre, so the reach has to allow for the shift of
  // the outline. Row and column are renumbered across tiles for the sort below.
  const squares = checkerSquares(drawing, 0).flatMap(({ row, column, outline, ink }) => {
    const center = { x: (column + 0.5) * cell, y: (row + 0.5) * cell }
    return places(center, SQUARE_REACH * cell).map((place) => ({
      row: row + place.row * Math.round(H / cell),
      column: column + place.column * Math.round(W / cell),
      outline: outline.map((corner) => moved(corner, place)),
      ink,
    }))
  })
  // Distorted squares can overlap, so the painting order shows; sorting makes it independent of
  // the order in which places were found.
  return squares
    .toSorted((a, b) => a.row - b.row || a.column - b.column)
    .map(paintSquare)
    .join('')
}

/** A tile's lines in straight pieces, wherever they are seen. They end at its edge, where the next tile's go on. */
function piecesInView(
  d: string,
  stroke: number,
  tile: Size,
  places: PlacesInView,
): { row: number; piece: Piece }[] {
  // Expects absolute `Mx yLx y` data with no other commands. The first part, before the first M,
  // is empty and is dropped; an empty path gives no pieces.
  const lines = d.split('M').slice(1)
  return lines.flatMap((line) => {
    const points = line.split('L').map((text) => {
      const [x = 0, y = 0] = text.split(' ').map(Number)
      return { x, y }
    })
    return points.slice(1).flatMap((point, index) => {
      const piece = pieceInside(points[index] ?? point, point, tile)
      if (!piece) return []
      const [start, end] = piece
      // Measured from the start point, so the full length is needed to cover the far end: from (0,
      // 0) to (3, 4) with stroke 2 it is 1 + 5 = 6.
      const reach = stroke / 2 + Math.hypot(end.x - start.x, end.y - start.y)
      return places(start, reach).map((place) => ({
        row: place.row,
        piece: [moved(start, place), moved(end, place)] satisfies Piece,
      }))
    })
  })
}

/**
 * Keeps the share of the segment that lies within the tile on both axes. From x = -5 to 15 in a
 * width of 10, the crossings are 0.25 and 0.75, which leaves x = 0 to 10. Null when nothing but a
 * point or less remains.
 */
function pieceInside(start: Point, end: Point, { width, height }: Size): Piece | null {
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  let [from, to] = [0, 1]
  for (const [place, length, side] of [
    [start.x, dx, width],
    [start.y, dy, height],
  ] as const) {
    // A segment parallel to this side never crosses it, and dividing by its zero length would
    // spoil the shares.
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
