import type { FigmaDomLine, FigmaDomPoint, FigmaDomSubpath } from './dom-tree.ts'

interface Point {
  x: number
  y: number
}

/** Start, the handle that leaves it, the handle that reaches the end, end. */
type Piece = [Point, Point, Point, Point]

type Step = [start: Point, end: Point]

const CLOSE = 0
const MOVE = 1
const LINE = 2
const CUBIC = 4

/** An outline as Figma keeps it, to be filled. */
export function figmaPathCommands(subpaths: readonly FigmaDomSubpath[]): Uint8Array {
  const out = writer()
  for (const subpath of subpaths) {
    const [start] = subpath.points
    if (!start) continue
    out.byte(MOVE).point(start)
    for (const piece of piecesOf(subpath)) {
      const [, leaving, reaching, end] = piece
      if (isStraight(piece)) out.byte(LINE).point(end)
      else out.byte(CUBIC).point(leaving).point(reaching).point(end)
    }
    if (subpath.closed) out.byte(CLOSE)
  }
  return out.bytes()
}

/** The points and curves that somebody who changes the drawing gets hold of. */
export function figmaVectorNetwork(
  subpaths: readonly FigmaDomSubpath[],
  filled: boolean,
  evenOdd: boolean,
): Uint8Array {
  const vertices = subpaths.flatMap(({ points }) => points)
  const segments: [from: number, to: number][] = []
  const loops: number[][] = []
  let first = 0
  for (const subpath of subpaths) {
    const { length } = subpath.points
    const loop = piecesOf(subpath).map(
      (_, index) => segments.push([first + index, first + ((index + 1) % length)]) - 1,
    )
    if (subpath.closed && loop.length > 0) loops.push(loop)
    first += length
  }
  const hasRegion = filled && loops.length > 0

  const out = writer()
  out
    .integer(vertices.length)
    .integer(segments.length)
    .integer(hasRegion ? 1 : 0)
  for (const vertex of vertices) out.integer(0).point(vertex)
  for (const [from, to] of segments) {
    const [start, end] = [vertices[from], vertices[to]] as [FigmaDomPoint, FigmaDomPoint]
    out.integer(0).integer(from).point({ x: start.ox, y: start.oy })
    out.integer(to).point({ x: end.ix, y: end.iy })
  }
  if (hasRegion) {
    out.integer(evenOdd ? 0 : 1).integer(loops.length)
    for (const loop of loops) {
      out.integer(loop.length)
      for (const segment of loop) out.integer(segment)
    }
  }
  return out.bytes()
}

/** In radians. A disc covers the gap that a sharper turn leaves on its outer side. */
const GENTLE_TURN = 0.14

/**
 * What a stroke covers. Figma fills it and draws no lines itself: polygons that all run the same way, one for each step
 * of the line, with a disc at every bend.
 */
export function figmaStrokeOutline(
  subpaths: readonly FigmaDomSubpath[],
  width: number,
  cap: FigmaDomLine['cap'],
): Uint8Array {
  const half = width / 2
  const polygons = subpaths.flatMap((subpath) => {
    const line = flatten(subpath)
    const corners = subpath.closed ? [...line, ...line.slice(0, 1)] : line
    const steps = corners.slice(1).map((end, index): Step => [corners[index]!, end])
    const before = (index: number) => steps[index - 1] ?? (subpath.closed ? steps.at(-1) : undefined)
    const after = (index: number) => steps[index + 1] ?? (subpath.closed ? steps[0] : undefined)
    const beyond = cap === 'square' ? half : 0
    const quads = steps.map((step, index) => {
      const [start, end] = step
      const [atStart, atEnd] = [edgeBetween(step, before(index), half), edgeBetween(step, after(index), half)]
      const first = before(index) ? start : moved(start, step, -beyond)
      const last = after(index) ? end : moved(end, step, beyond)
      return [plus(first, atStart), plus(last, atEnd), plus(last, atEnd, -1), plus(first, atStart, -1)]
    })
    const bends = steps.flatMap((step, index) => {
      const previous = before(index)
      return previous && turnBetween(previous, step) > GENTLE_TURN ? [step[0]] : []
    })
    const ends = cap === 'round' && !subpath.closed ? [line[0], line.at(-1)] : []
    return [...quads, ...[...ends, ...bends].flatMap((centre) => (centre ? [disc(centre, half)] : []))]
  })

  const out = writer()
  for (const [start, ...rest] of polygons.map(wound)) {
    if (!start) continue
    out.byte(MOVE).point(start)
    for (const point of rest) out.byte(LINE).point(point)
    out.byte(CLOSE)
  }
  return out.bytes()
}

/** How far a step may be off its curve, in pixels: invisible, also when somebody looks closer. */
const TOLERANCE = 0.05

/** The line in straight steps, none of them without a length. It doesn't return to its start. */
export function flatten(subpath: FigmaDomSubpath): Point[] {
  const points: Point[] = subpath.points.slice(0, 1)
  for (const piece of piecesOf(subpath)) {
    const steps = isStraight(piece) ? 1 : stepsFor(piece)
    for (let step = 1; step < steps; step += 1) points.push(cubicAt(piece, step / steps))
    points.push(piece[3])
  }
  const distinct = points.filter((point, index) => index === 0 || distance(points[index - 1]!, point) >= 1e-6)
  const [first, last] = [distinct[0], distinct.at(-1)]
  const returns = subpath.closed && distinct.length > 1 && distance(first!, last!) < 1e-6
  return returns ? distinct.slice(0, -1) : distinct
}

/** A curve is off its chord by an eighth of its second derivative at most. */
function stepsFor([start, leaving, reaching, end]: Piece): number {
  const bend = (a: Point, b: Point, c: Point) => Math.hypot(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y)
  const sharpest = 6 * Math.max(bend(start, leaving, reaching), bend(leaving, reaching, end))
  return Math.max(1, Math.ceil(Math.sqrt(sharpest / (8 * TOLERANCE))))
}

export function cubicAt([a, b, c, d]: Piece, t: number): Point {
  const u = 1 - t
  const [wa, wb, wc, wd] = [u ** 3, 3 * u * u * t, 3 * u * t * t, t ** 3]
  return { x: wa * a.x + wb * b.x + wc * c.x + wd * d.x, y: wa * a.y + wb * b.y + wc * c.y + wd * d.y }
}

function piecesOf({ closed, points }: FigmaDomSubpath): Piece[] {
  const followers = closed ? [...points.slice(1), ...points.slice(0, 1)] : points.slice(1)
  return followers.map((end, index) => {
    const start = points[index]!
    return [
      start,
      { x: start.x + start.ox, y: start.y + start.oy },
      { x: end.x + end.ix, y: end.y + end.iy },
      end,
    ]
  })
}

function isStraight([start, leaving, reaching, end]: Piece): boolean {
  return leaving.x === start.x && leaving.y === start.y && reaching.x === end.x && reaching.y === end.y
}

/**
 * From the middle of the line to its edge, where a step meets the next one. At a gentle turn both share that corner:
 * otherwise a curve would have teeth.
 */
function edgeBetween(step: Step, neighbour: Step | undefined, half: number): Point {
  const own = across(step)
  const other = neighbour && turnBetween(step, neighbour) <= GENTLE_TURN ? across(neighbour) : own
  const scale = half / (1 + own.x * other.x + own.y * other.y)
  return { x: (own.x + other.x) * scale, y: (own.y + other.y) * scale }
}

/** At a right angle to the step, with a length of 1. */
function across([start, end]: Step): Point {
  const length = distance(start, end)
  return { x: (start.y - end.y) / length, y: (end.x - start.x) / length }
}

function moved(point: Point, step: Step, by: number): Point {
  const { x, y } = across(step)
  return plus(point, { x: y, y: -x }, by)
}

function plus(point: Point, way: Point, times = 1): Point {
  return { x: point.x + times * way.x, y: point.y + times * way.y }
}

const DISC_POINTS = 16

function disc({ x, y }: Point, radius: number): Point[] {
  return Array.from({ length: DISC_POINTS }, (_, index) => {
    const angle = (index / DISC_POINTS) * 2 * Math.PI
    return { x: x + radius * Math.cos(angle), y: y + radius * Math.sin(angle) }
  })
}

/** Two that run against each other would leave a hole where they overlap. */
function wound(polygon: Point[]): Point[] {
  const area = polygon.reduce((sum, a, index) => {
    const b = polygon[(index + 1) % polygon.length]!
    return sum + a.x * b.y - b.x * a.y
  }, 0)
  return area < 0 ? polygon.toReversed() : polygon
}

/** How far the line changes its direction between two steps, in radians. */
function turnBetween(before: Step, after: Step): number {
  const turn = Math.abs(direction(after) - direction(before))
  return Math.min(turn, 2 * Math.PI - turn)
}

function direction([start, end]: Step): number {
  return Math.atan2(end.y - start.y, end.x - start.x)
}

function distance(a: Point, b: Point): number {
  return Math.hypot(b.x - a.x, b.y - a.y)
}

interface Writer {
  byte: (value: number) => Writer
  integer: (value: number) => Writer
  point: (point: Point) => Writer
  bytes: () => Uint8Array
}

/** Packs values without gaps, the lowest byte first. */
function writer(): Writer {
  let view = new DataView(new ArrayBuffer(256))
  let end = 0
  const grow = (size: number): number => {
    const at = end
    end += size
    if (end > view.byteLength) view = new DataView(view.buffer.transfer(2 * end))
    return at
  }
  const self: Writer = {
    byte(value) {
      const at = grow(1)
      view.setUint8(at, value)
      return self
    },
    integer(value) {
      const at = grow(4)
      view.setUint32(at, value, true)
      return self
    },
    point({ x, y }) {
      const at = grow(8)
      view.setFloat32(at, x, true)
      view.setFloat32(at + 4, y, true)
      return self
    },
    bytes: () => new Uint8Array(view.buffer, 0, end),
  }
  return self
}
