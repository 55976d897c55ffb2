import type { Point } from './pattern-geometry.ts'

export type Line = readonly Point[]

/** Far finer than print: a hundredth of a millimetre. */
const TOLERANCE = 0.02

/** The same drawing with few long lines, without points that make no difference. Ends within the `gap` meet. */
export function joinedLines(pieces: readonly Line[], gap: number): Line[] {
  return joinPieces(pieces, gap).map(withoutIdlePoints)
}

function joinPieces(pieces: readonly Line[], gap: number): Line[] {
  const byEnd = new Map<number, Set<Line>>()
  for (const piece of pieces) {
    for (const end of endsOf(piece, gap)) byEnd.set(end, (byEnd.get(end) ?? new Set()).add(piece))
  }
  const left = new Set(pieces)
  const take = (piece: Line) => {
    left.delete(piece)
    for (const end of endsOf(piece, gap)) byEnd.get(end)?.delete(piece)
  }
  const extend = (line: Point[]) => {
    for (;;) {
      const [, end] = endsOf(line, gap)
      const meeting = NEIGHBOURS.map((step) => end + step).find((field) => byEnd.get(field)?.size)
      const [next] = byEnd.get(meeting ?? end) ?? []
      if (!next) return line
      take(next)
      const [start] = endsOf(next, gap)
      for (const point of (start === meeting ? next : next.toReversed()).slice(1)) line.push(point)
    }
  }
  return pieces.flatMap((piece) => {
    if (!left.has(piece)) return []
    take(piece)
    return [extend(extend([...piece]).toReversed())]
  })
}

const COLUMN = 1e7
const NEIGHBOURS = [0, 1, -1, COLUMN, -COLUMN, COLUMN + 1, COLUMN - 1, 1 - COLUMN, -1 - COLUMN]

/** The fields in which the ends lie, on a raster as fine as the gap. */
function endsOf(line: Line, gap: number): [start: number, end: number] {
  const fieldOf = ({ x, y } = { x: 0, y: 0 }) => Math.round(x / gap) * COLUMN + Math.round(y / gap)
  return [fieldOf(line.at(0)), fieldOf(line.at(-1))]
}

/** Keeps the ends, and every point that the line would miss by more than the tolerance. */
function withoutIdlePoints(line: Line): Line {
  const kept = new Set([0, line.length - 1])
  const spans: [from: number, to: number][] = [[0, line.length - 1]]
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [from, to] = span
    let [farthest, distance] = [from, TOLERANCE]
    for (let index = from + 1; index < to; index += 1) {
      const away = distanceFromPiece(line[index], line[from], line[to])
      if (away > distance) [farthest, distance] = [index, away]
    }
    if (farthest === from) continue
    kept.add(farthest)
    spans.push([from, farthest], [farthest, to])
  }
  return line.filter((_, index) => kept.has(index))
}

function distanceFromPiece(point?: Point, start?: Point, end?: Point): number {
  if (!point || !start || !end) return 0
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  const along = ((point.x - start.x) * dx + (point.y - start.y) * dy) / (dx * dx + dy * dy || 1)
  const nearest = Math.min(1, Math.max(0, along))
  return Math.hypot(point.x - start.x - nearest * dx, point.y - start.y - nearest * dy)
}
