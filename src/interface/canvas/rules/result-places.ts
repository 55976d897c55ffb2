import type { CanvasGraph } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode, Position } from '#shared/canvas/canvas-nodes.ts'
import { COLUMN_WIDTH, DRAWN_SIZES, FIRST_COLUMN_X, resultHeight } from '#shared/canvas/node-sizes.ts'
import { type Box, boxOf, isApart } from './free-spot.ts'

const ROW_HEIGHT = 420
const ROW_GAP = 18
const MAX_SKIPPED = 100

/**
 * Where the next result of a node is wanted: in a square that grows to its right. Columns end above whatever else stands
 * in them, and lines to their results reach these without passing behind it.
 */
export function resultPlace(graph: CanvasGraph, sourceId: string, aspectRatio: string): Position {
  const isResult = (node: CanvasNode) => node.type === 'output' && node.data.promptNodeId === sourceId
  const results = graph.nodes.filter(isResult).map(boxOf)
  const others = graph.nodes.filter((node) => node.id !== sourceId && !isResult(node)).map(boxOf)
  const { x, y } = graph.node(sourceId)?.position ?? { x: 0, y: 0 }
  const height = resultHeight(aspectRatio)
  const pitch = Math.max(ROW_HEIGHT, height + ROW_GAP)
  const placeOf = (index: number) => {
    const { col, row } = outputGridCell(index)
    return { x: x + FIRST_COLUMN_X + col * COLUMN_WIDTH, y: y + row * pitch }
  }
  const isFree = (place: Position) => {
    const { width } = DRAWN_SIZES.output
    const way = COLUMN_WIDTH - width
    const column: Box = { x: place.x - way, y, width: COLUMN_WIDTH, height: place.y - y + height }
    const above: Box = {
      x: x + FIRST_COLUMN_X - way,
      y: y - way,
      width: place.x - x - FIRST_COLUMN_X,
      height: way,
    }
    return (
      results.every((box) => isApart(box, { ...place, width, height })) &&
      others.every((box) => isApart(box, column) && isApart(box, above))
    )
  }
  const first = { ...placeOf(0), width: DRAWN_SIZES.output.width, height }
  // With something right beside the node, its results stay as near as they can.
  if (others.some((box) => !isApart(box, first))) return placeOf(results.length)
  for (let index = results.length; index < results.length + MAX_SKIPPED; index += 1) {
    const place = placeOf(index)
    if (isFree(place)) return place
  }
  return placeOf(results.length)
}

/** Where a result stands in its grid, counted from 0 and told by its place. */
export function resultColumn(source: Position, result: Position): number {
  return Math.round((result.x - source.x - FIRST_COLUMN_X) / COLUMN_WIDTH)
}

/** The first n² results fill a square: a new column on its right first, then the row below it, from the right. */
export function outputGridCell(index: number): { col: number; row: number } {
  const side = Math.ceil(Math.sqrt(index + 1))
  const rest = index - (side - 1) ** 2
  return rest < side ? { col: side - 1, row: rest } : { col: 2 * side - 2 - rest, row: side - 1 }
}
