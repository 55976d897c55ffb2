import type { CanvasGraph } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode, Position, Size } from '#shared/canvas/canvas-nodes.ts'
import { nodeSize, RESULT_SIZES } from '#shared/canvas/node-sizes.ts'
import { ratioValue } from '#shared/generation/aspect-ratios.ts'

const FIRST_COLUMN_X = 480
const COLUMN_WIDTH = 320
const ROW_HEIGHT = 420
const ROW_GAP = 40
/** Of a node's frame around its picture, and some air. */
const FRAME_HEIGHT = 60
const SEARCH_STEP = 40
const SEARCH_RINGS = 20

/** Where the next result of a node goes: into a square that grows to its right, clear of all other nodes. */
export function resultPlace(graph: CanvasGraph, sourceId: string, aspectRatio: string): Position {
  const results = graph.nodes.filter((node) => node.type === 'output' && node.data.promptNodeId === sourceId)
  const { col, row } = outputGridCell(results.length)
  const { x, y } = graph.node(sourceId)?.position ?? { x: 0, y: 0 }
  const height = resultHeight(aspectRatio)
  return findFreeSpot(graph, {
    x: x + FIRST_COLUMN_X + col * COLUMN_WIDTH,
    y: y + row * (height + ROW_GAP),
    width: RESULT_SIZES.output.width,
    height,
  })
}

/** The first n² results fill a square: a new column on its right first, then the row below it, from the right. */
export function outputGridCell(index: number): { col: number; row: number } {
  const side = Math.ceil(Math.sqrt(index + 1))
  const rest = index - (side - 1) ** 2
  return rest < side ? { col: side - 1, row: rest } : { col: 2 * side - 2 - rest, row: side - 1 }
}

/** The wanted place, else the first free one of the nearest ring around it. */
export function findFreeSpot(graph: CanvasGraph, wanted: Position & Size): Position {
  const taken = graph.nodes.map((node) => ({ ...node.position, ...footprint(node) }))
  const isFree = ({ x, y }: Position) =>
    taken.every(
      (box) =>
        x >= box.x + box.width ||
        x + wanted.width <= box.x ||
        y >= box.y + box.height ||
        y + wanted.height <= box.y,
    )
  const { x, y } = wanted
  for (let ring = 0; ring <= SEARCH_RINGS; ring += 1) {
    const spot = ringOffsets(ring)
      .map(([dx, dy]) => ({ x: x + dx * SEARCH_STEP, y: y + dy * SEARCH_STEP }))
      .find(isFree)
    if (spot) return spot
  }
  return { x, y }
}

/** Column by column, each from the top. */
function ringOffsets(ring: number): [dx: number, dy: number][] {
  const steps = Array.from({ length: 2 * ring + 1 }, (_, index) => index - ring)
  return steps.flatMap((dx) =>
    steps
      .filter((dy) => Math.max(Math.abs(dx), Math.abs(dy)) === ring)
      .map((dy): [number, number] => [dx, dy]),
  )
}

/** A result is a square until its picture arrives, which may be taller. */
function footprint(node: CanvasNode): Size {
  const size = nodeSize(node, RESULT_SIZES)
  const isComing = node.type === 'output' && node.data.status === 'processing'
  return isComing ? { ...size, height: Math.max(size.height, framedHeight(node.data.aspectRatio)) } : size
}

function resultHeight(aspectRatio: string): number {
  return Math.max(ROW_HEIGHT, framedHeight(aspectRatio)) - ROW_GAP
}

function framedHeight(aspectRatio: string): number {
  return Math.ceil(RESULT_SIZES.output.width / (ratioValue(aspectRatio) ?? 1)) + FRAME_HEIGHT
}
