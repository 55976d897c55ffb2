import type { Position, Size } from '#shared/canvas/canvas-nodes.ts'
import { COLUMN_WIDTH, FIRST_COLUMN_X } from '#shared/canvas/node-sizes.ts'

interface Ends {
  source: Position
  /** The result's upper left corner. */
  target: Position
  /** Where the line begins and ends. */
  from: Position
  to: Position
}

/** Between a line and what it passes. Nodes that had to make way leave more room. */
const GAP = 9
const PORT_RADIUS = 7
const RADIUS = 5

/** Told by its ends alone: what else lies on the sheet was heeded when the result got its place. */
export function resultLine(ends: Ends): string {
  return roundedLine(wayToResult(ends))
}

/** The room that the line to a result takes, piece by piece. */
export function piecesOfLine(source: Position & Size, target: Position & Size): (Position & Size)[] {
  const corners = wayToResult({
    source,
    target,
    from: { x: source.x + source.width + PORT_RADIUS, y: source.y + source.height / 2 },
    to: { x: target.x - PORT_RADIUS, y: target.y + target.height / 2 },
  })
  return corners.slice(1).map((end, index) => {
    const start = corners[index] ?? end
    const [x, y] = [Math.min(start.x, end.x), Math.min(start.y, end.y)]
    return { x, y, width: Math.abs(end.x - start.x), height: Math.abs(end.y - start.y) }
  })
}

/**
 * To a result that has others before it: through the gap above its row. Else it would go in behind the first picture
 * and come out before the next.
 */
function wayToResult({ source, target, from, to }: Ends): Position[] {
  const [turn, before] = [from.x + GAP, to.x - GAP]
  const column = Math.round((target.x - source.x - FIRST_COLUMN_X) / COLUMN_WIDTH)
  if (column < 1 && turn <= before) return [from, { x: turn, y: from.y }, { x: turn, y: to.y }, to]
  const y = column < 1 ? (from.y + to.y) / 2 : target.y - GAP
  return [from, { x: turn, y: from.y }, { x: turn, y }, { x: before, y }, { x: before, y: to.y }, to]
}

function roundedLine(points: readonly Position[]): string {
  return points
    .map((corner, index) => {
      const [before, after] = [points[index - 1], points[index + 1]]
      if (!before) return `M${corner.x} ${corner.y}`
      if (!after) return `L${corner.x} ${corner.y}`
      const [start, end] = [towards(corner, before), towards(corner, after)]
      return `L${start.x} ${start.y}Q${corner.x} ${corner.y} ${end.x} ${end.y}`
    })
    .join('')
}

/** A little way along a straight piece, never beyond its middle. */
function towards(from: Position, to: Position): Position {
  const length = Math.hypot(to.x - from.x, to.y - from.y)
  const share = length > 0 ? Math.min(RADIUS, length / 2) / length : 0
  return { x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share }
}
