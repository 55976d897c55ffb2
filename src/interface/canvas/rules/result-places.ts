import type { CanvasGraph } from '#shared/canvas/canvas-graph.ts'
import type { Position } from '#shared/canvas/canvas-nodes.ts'
import { resultHeight } from '#shared/canvas/node-sizes.ts'

export const FIRST_COLUMN_X = 480
const COLUMN_WIDTH = 320
const ROW_HEIGHT = 420
/** Lines to the results behind run through it. */
const ROW_GAP = 18

/** Where the next result of a node is wanted: in a square that grows to its right. */
export function resultPlace(graph: CanvasGraph, sourceId: string, aspectRatio: string): Position {
  const results = graph.nodes.filter((node) => node.type === 'output' && node.data.promptNodeId === sourceId)
  const { col, row } = outputGridCell(results.length)
  const { x, y } = graph.node(sourceId)?.position ?? { x: 0, y: 0 }
  const pitch = Math.max(ROW_HEIGHT, resultHeight(aspectRatio) + ROW_GAP)
  return { x: x + FIRST_COLUMN_X + col * COLUMN_WIDTH, y: y + row * pitch }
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
