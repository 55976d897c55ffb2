import type { Point } from './pattern-geometry.ts'
import { decimal } from './pattern-paths.ts'

export type Piece = [start: Point, end: Point]

/** A point as it is written: lines meet where the texts are the same. */
interface Place extends Point {
  text: string
}

/** Far finer than print: a hundredth of a millimetre. */
const TOLERANCE = 0.02

/** Path data that draws the pieces as few long lines, without points that make no difference. */
export function joinedPath(pieces: readonly Piece[]): string {
  const written = pieces.map((piece) =>
    piece.map(({ x, y }) => ({ x, y, text: `${decimal(x)} ${decimal(y)}` })),
  )
  return joinPieces(written)
    .map(
      (line) =>
        `M${withoutIdlePoints(line)
          .map(({ text }) => text)
          .join('L')}`,
    )
    .join('')
}

function joinPieces(pieces: readonly Place[][]): Place[][] {
  const byEnd = new Map<string, Set<Place[]>>()
  const endsOf = (piece: Place[]) => [piece.at(0), piece.at(-1)].map((end) => end?.text ?? '')
  for (const piece of pieces) {
    for (const end of endsOf(piece)) byEnd.set(end, (byEnd.get(end) ?? new Set()).add(piece))
  }
  const left = new Set(pieces)
  const take = (piece: Place[]) => {
    left.delete(piece)
    for (const end of endsOf(piece)) byEnd.get(end)?.delete(piece)
  }
  const extend = (line: Place[]) => {
    for (;;) {
      const end = line.at(-1)?.text ?? ''
      const [next] = byEnd.get(end) ?? []
      if (!next) return line
      take(next)
      line.push(...(next[0]?.text === end ? next : next.toReversed()).slice(1))
    }
  }
  return pieces.flatMap((piece) => {
    if (!left.has(piece)) return []
    take(piece)
    return [extend(extend([...piece]).toReversed())]
  })
}

/** Keeps the ends, and every point that the line would miss by more than the tolerance. */
function withoutIdlePoints(line: readonly Place[]): Place[] {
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

function distanceFromPiece(point?: Place, start?: Place, end?: Place): number {
  if (!point || !start || !end) return 0
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  const along = ((point.x - start.x) * dx + (point.y - start.y) * dy) / (dx * dx + dy * dy || 1)
  const nearest = Math.min(1, Math.max(0, along))
  return Math.hypot(point.x - start.x - nearest * dx, point.y - start.y - nearest * dy)
}
