import type { CanvasGraph } from '#shared/canvas/canvas-graph.ts'
import type { Position } from '#shared/canvas/canvas-nodes.ts'
import { COLUMN_WIDTH, DRAWN_SIZES, FIRST_COLUMN_X, resultHeight } from '#shared/canvas/node-sizes.ts'
import { type Box, boxOf, boxWithResults, isApart, linesToResults } from './free-spot.ts'
import { piecesOfLine } from './result-line.ts'

const ROW_HEIGHT = 420
/** Room for the line to a result further right. */
const ROW_GAP = 18
/** Off the grid, results stand a tenth of a row higher or lower. */
const ROWS = Array.from({ length: 121 }, (_, index) => (index - 60) / 10)
/** Windows are wider than they are high: further aside, a result stays in sight longer than further down. */
const HEIGHT_WEIGHT = 1.5

interface Cell {
  col: number
  row: number
}

/**
 * Where the next result of a node is wanted: in a square that grows to its right, else as near as possible in its
 * columns. It covers nothing and its line passes behind nothing. Both keep clear of the places beside other nodes that
 * will have results, as long as there are others.
 */
export function resultPlace(graph: CanvasGraph, sourceId: string, aspectRatio: string): Position {
  const node = graph.node(sourceId)
  const source: Box = node ? boxOf(node) : { x: 0, y: 0, ...DRAWN_SIZES.prompt }
  const others = graph.nodes.filter(({ id }) => id !== sourceId)
  const results = others.filter((other) => other.type === 'output' && other.data.promptNodeId === sourceId)
  const lines = linesToResults(graph.nodes)
  const size = { width: DRAWN_SIZES.output.width, height: resultHeight(aspectRatio) }

  const pitch = Math.max(ROW_HEIGHT, size.height + ROW_GAP)
  const places = [outputGridCell(results.length), ...NEARBY].map(({ col, row }) => ({
    x: source.x + FIRST_COLUMN_X + col * COLUMN_WIDTH,
    y: source.y + row * pitch,
  }))
  for (const roomOf of [boxWithResults, boxOf]) {
    const taken = [source, ...others.map(roomOf)]
    const free = places.find((place) => {
      const box = { ...place, ...size }
      const boxWithGaps = { ...box, y: box.y - ROW_GAP, height: box.height + 2 * ROW_GAP }
      return (
        taken.every((other) => isApart(other, boxWithGaps)) &&
        lines.every((line) => isApart(line, box)) &&
        piecesOfLine(source, box).every((piece) => [...taken, box].every((other) => isApart(other, piece)))
      )
    })
    if (free) return free
  }
  // On a sheet that is full all around, it still covers no other node.
  return places[0]!
}

/** Around the first result. What lies left of it comes last. */
const NEARBY: readonly Cell[] = [...nearestIn([0, 1, 2, 3, 4, 5, 6, 7]), ...nearestIn([-1, -2, -3, -4])]

function nearestIn(columns: readonly number[]): Cell[] {
  return columns
    .flatMap((col) => ROWS.map((row) => ({ col, row })))
    .toSorted((one, other) => distance(one) - distance(other))
}

function distance({ col, row }: Cell): number {
  return Math.hypot(col * COLUMN_WIDTH, row * ROW_HEIGHT * HEIGHT_WEIGHT)
}

/** The first n² results fill a square: a new column on its right first, then the row below it, from the right. */
export function outputGridCell(index: number): Cell {
  const side = Math.ceil(Math.sqrt(index + 1))
  const rest = index - (side - 1) ** 2
  return rest < side ? { col: side - 1, row: rest } : { col: 2 * side - 2 - rest, row: side - 1 }
}
