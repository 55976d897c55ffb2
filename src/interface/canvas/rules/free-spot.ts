import { type CanvasGraph, isPicture, isPictureComing, shownFileNames } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode, Position, Size } from '#shared/canvas/canvas-nodes.ts'
import { drawnSize, isContextNode, isShaderRecipeNode } from '#shared/canvas/function-nodes.ts'
import {
  COLUMN_WIDTH,
  DRAWN_SIZES,
  expectedPictureHeight,
  FIRST_COLUMN_X,
} from '#shared/canvas/node-sizes.ts'
import { piecesOfLine } from './result-line.ts'

export type Box = Position & Size

const STEP = 40
/** Further away than anybody would look. */
const MAX_RINGS = 250
/** Around whatever had to make way. */
const AIR = 24
const LINE_AIR = 8

/**
 * How far nodes that belong together move so that they cover none of the others: not at all where they are free, else
 * to the nearest free place around. The others stay where they are.
 */
export function findFreeSpot(graph: Pick<CanvasGraph, 'nodes'>, group: readonly CanvasNode[]): Position {
  if (!coversOthers(graph, group)) return { x: 0, y: 0 }
  const isResult = group.some(({ type }) => type === 'output')
  const blocked = isResult
    ? blockedShifts(graph, group, AIR)
    : blockedShifts(graph, group, AIR, boxWithResults, linesToResults)
  let last = blocked[0]
  const isFree = ([x, y]: readonly [number, number]) => {
    // What was in the way a step before mostly still is.
    if (last && isInside(last, x, y)) return false
    last = blocked.find((shifts) => isInside(shifts, x, y))
    return !last
  }
  for (let ring = 1; ring <= MAX_RINGS; ring += 1) {
    const free = ringShifts(ring).find(isFree)
    if (free) return { x: free[0], y: free[1] }
  }
  return { x: 0, y: 0 }
}

export function coversOthers(graph: Pick<CanvasGraph, 'nodes'>, group: readonly CanvasNode[]): boolean {
  return blockedShifts(graph, group, 0).some((shifts) => isInside(shifts, 0, 0))
}

/** The room that a node takes, also once its picture is there. */
export function boxOf(node: CanvasNode): Box {
  const box = drawnBox(node)
  const isWaiting = isPicture(node) && (isPictureComing(node) || shownFileNames(node).length === 0)
  return isWaiting ? { ...box, height: Math.max(box.height, expectedPictureHeight(node)) } : box
}

/** What had to make way doesn't take the place of the first results either. */
export function boxWithResults(node: CanvasNode): Box {
  const box = boxOf(node)
  const makesImages =
    node.type === 'prompt' || (node.type === 'function' && !isContextNode(node) && !isShaderRecipeNode(node))
  if (!makesImages) return box
  const { width, height } = DRAWN_SIZES.output
  return { ...box, width: FIRST_COLUMN_X + COLUMN_WIDTH + width, height: Math.max(box.height, height) }
}

/** The room that they take. What comes later doesn't hide them. */
export function linesToResults(nodes: readonly CanvasNode[]): Box[] {
  const byId = new Map(nodes.map((node) => [node.id, node]))
  return nodes.flatMap((node) => {
    const source = node.type === 'output' ? byId.get(node.data.promptNodeId) : undefined
    return source ? piecesOfLine(boxOf(source), boxOf(node)) : []
  })
}

export function isApart(one: Box, other: Box): boolean {
  const isBeside = one.x + one.width <= other.x || other.x + other.width <= one.x
  return isBeside || one.y + one.height <= other.y || other.y + other.height <= one.y
}

/** Where a node is seen now. */
export function drawnBox(node: CanvasNode): Box {
  return { ...node.position, ...drawnSize(node) }
}

interface Shifts {
  left: number
  right: number
  top: number
  bottom: number
}

/** For each node of the group and each other one, the moves that would lay one on the other. */
function blockedShifts(
  { nodes }: Pick<CanvasGraph, 'nodes'>,
  group: readonly CanvasNode[],
  air: number,
  roomOf = boxOf,
  linesIn: (others: readonly CanvasNode[]) => readonly Box[] = () => [],
): Shifts[] {
  const own = new Set(group.map(({ id }) => id))
  const others = nodes.filter(({ id }) => !own.has(id))
  const [taken, lines] = [others.map(roomOf), linesIn(others)]
  return group
    .map(boxOf)
    .flatMap((box) => [
      ...taken.map((other) => blockedBy(other, box, air)),
      ...lines.map((piece) => blockedBy(piece, box, LINE_AIR)),
    ])
}

function blockedBy(other: Box, box: Box, air: number): Shifts {
  return {
    left: other.x - box.x - box.width - air,
    right: other.x + other.width - box.x + air,
    top: other.y - box.y - box.height - air,
    bottom: other.y + other.height - box.y + air,
  }
}

function isInside({ left, right, top, bottom }: Shifts, x: number, y: number): boolean {
  return x > left && x < right && y > top && y < bottom
}

/** Straight moves first, then more and more aslant; of equally long ones that to the left. */
function ringShifts(ring: number): [x: number, y: number][] {
  const far = ring * STEP
  return Array.from({ length: ring + 1 }, (_, index) => index * STEP).flatMap((aside): [number, number][] => [
    [-far, -aside],
    [-far, aside],
    [-aside, -far],
    [-aside, far],
    [aside, -far],
    [aside, far],
    [far, -aside],
    [far, aside],
  ])
}
