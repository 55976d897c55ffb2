import type { Position } from '#shared/canvas/canvas-nodes.ts'
import { FIRST_COLUMN_X } from '#shared/canvas/node-sizes.ts'
import { resultColumn } from './result-places.ts'

interface Ends {
  source: Position
  /** The result's upper left corner. */
  target: Position
  /** Where the line begins and ends. */
  from: Position
  to: Position
}

/** Where lines to the first column turn too. */
const TURN = FIRST_COLUMN_X - 48
const ABOVE_ROW = 9
const BEFORE_COLUMN = 16
const RADIUS = 5

/**
 * The way to a result that has others before it: above the first row, then down beside its column. Else it would go in
 * behind the first picture and come out before the next, or pass behind a card below the source. Null for all that can be
 * reached directly.
 */
export function lineAroundResults({ source, target, from, to }: Ends): string | null {
  if (resultColumn(source, target) < 1) return null
  const [turn, before] = [source.x + TURN, target.x - BEFORE_COLUMN]
  const above = Math.min(source.y, target.y) - ABOVE_ROW
  return roundedLine([
    from,
    { x: turn, y: from.y },
    { x: turn, y: above },
    { x: before, y: above },
    { x: before, y: to.y },
    to,
  ])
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
