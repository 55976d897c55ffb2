/*
 * Turns the shapes of a Figma document into strings for the `d` of an SVG path. Stored path
 * commands are decoded byte by byte, for geometry as it stands and for glyphs moved and scaled to
 * their place in the text. Rectangles and ellipses are computed from a node's size and corner
 * radii instead. Vector networks have a binary layout of their own, read strictly from front to
 * back, since each count says how much follows. Damaged data throws, while a blob that is not in
 * the list gives an empty path.
 */
import type { ReadNode, ReadPath, ReadPoint } from './read-archive.ts'

/**
 * Both constants are indexed by the command byte: command 4 is followed by 6 floats, so three
 * points, and is written as `C`.
 */
const COORDINATES = [0, 2, 2, 4, 6]
const LETTERS = 'ZMLQC'

/** Path commands as Figma keeps them, for the `d` of an SVG path. */
export function pathOf(
  blob: Uint8Array,
  place: (x: number, y: number) => ReadPoint = (x, y) => ({ x, y }),
): string {
  // The blob may be a window into a larger buffer, so its offset has to go along; without it the
  // view would start at the buffer's beginning.
  const view = new DataView(blob.buffer, blob.byteOffset, blob.length)
  const parts: string[] = []
  let at = 0
  while (at < blob.length) {
    const command = view.getUint8(at)
    const count = COORDINATES[command]
    // The number of floats follows from the command, so nothing after an unknown one could be
    // located.
    if (count === undefined) throw new Error(`Command ${command} at ${at} is unknown.`)
    at += 1
    const points: string[] = []
    for (let index = 0; index < count; index += 2) {
      const { x, y } = place(view.getFloat32(at, true), view.getFloat32(at + 4, true))
      points.push(`${round(x)} ${round(y)}`)
      at += 8
    }
    // Glyphs open with a close.
    if (parts.length > 0 || command !== 0) parts.push(LETTERS[command] + points.join(' '))
  }
  return parts.join('')
}

export interface Outline {
  d: string
  evenOdd: boolean
}

/** A rectangle with its corners, or an ellipse. A positive `inset` makes it smaller on each side. */
export function shapeOutline(
  node: ReadNode,
  insets: [number, number, number, number] = [0, 0, 0, 0],
): string {
  const [top, right, bottom, left] = insets
  const { x: w, y: h } = node.size ?? { x: 0, y: 0 }
  const [x1, y1, x2, y2] = [left, top, w - right, h - bottom]
  // Insets that use up the whole width or height leave nothing: a width of 10 with 5 on both sides
  // gives x1 = x2 = 5 and an empty path.
  if (x2 <= x1 || y2 <= y1) return ''
  if (node.type === 'ELLIPSE') {
    // Two half arcs, because SVG draws nothing for an arc that ends where it starts.
    const [rx, ry] = [(x2 - x1) / 2, (y2 - y1) / 2]
    const middle = (y1 + y2) / 2
    return `M${x1} ${middle}A${rx} ${ry} 0 1 1 ${x2} ${middle}A${rx} ${ry} 0 1 1 ${x1} ${middle}Z`
  }
  const radii = cornerRadii(node)
  // One factor shrinks all radii together until no side is shorter than its two corners. At 100 by
  // 40 with radii of 30, the left and right sides need 60, so the factor is 40 / 60 and each
  // radius becomes 20. Even sides are top and bottom, measured against the width.
  const limit = Math.min(
    1,
    ...sides(radii).map((sum, side) => (sum > 0 ? (side % 2 === 0 ? w : h) / sum : 1)),
  )
  const [tl, tr, br, bl] = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
  ].map(([across = 0, down = 0], index) => {
    // An inset takes its share off the radius, which keeps the inner curve parallel: radius 8 with
    // insets of 3 leaves 5. Different insets on the two sides make the corner elliptical.
    const radius = (radii[index] ?? 0) * limit
    return [Math.max(0, radius - across), Math.max(0, radius - down)]
  }) as [Corner, Corner, Corner, Corner]
  return [
    `M${x1 + tl[0]} ${y1}H${x2 - tr[0]}${arc(tr, x2, y1 + tr[1])}`,
    `V${y2 - br[1]}${arc(br, x2 - br[0], y2)}`,
    `H${x1 + bl[0]}${arc(bl, x1, y2 - bl[1])}`,
    `V${y1 + tl[1]}${arc(tl, x1 + tl[0], y1)}Z`,
  ].join('')
}

type Corner = [number, number]

function arc([rx, ry]: Corner, x: number, y: number): string {
  return rx > 0 && ry > 0 ? `A${rx} ${ry} 0 0 1 ${x} ${y}` : ''
}

/** What both corners of a side take of it: top, right, bottom, left. */
function sides([tl = 0, tr = 0, br = 0, bl = 0]: number[]): number[] {
  return [tl + tr, tr + br, br + bl, bl + tl]
}

/**
 * The order, clockwise from the top left, is what `sides` and the corner pairs in `shapeOutline`
 * count on.
 */
function cornerRadii(node: ReadNode): number[] {
  if (!node.rectangleCornerRadiiIndependent) return Array.from({ length: 4 }, () => node.cornerRadius ?? 0)
  return [
    node.rectangleTopLeftCornerRadius ?? 0,
    node.rectangleTopRightCornerRadius ?? 0,
    node.rectangleBottomRightCornerRadius ?? 0,
    node.rectangleBottomLeftCornerRadius ?? 0,
  ]
}

export function geometryOutlines(paths: ReadPath[] = [], blobs: Uint8Array[]): Outline[] {
  return paths.map(({ commandsBlob, windingRule }) => ({
    d: pathOf(blobs[commandsBlob] ?? new Uint8Array()),
    evenOdd: windingRule === 'ODD',
  }))
}

/** All letters of a text, each where it stands. */
export function glyphOutline(node: ReadNode, blobs: Uint8Array[]): string {
  // Glyph coordinates are fractions of the font size with y pointing up, hence the minus: at size
  // 16 and position 20, a y of 0.5 lands on 12.
  return (node.derivedTextData?.glyphs ?? [])
    .map(({ commandsBlob, position, fontSize }) =>
      pathOf(blobs[commandsBlob] ?? new Uint8Array(), (x, y) => ({
        x: position.x + x * fontSize,
        y: position.y - y * fontSize,
      })),
    )
    .join('')
}

export interface Network {
  /** The regions, which are filled. */
  regions: Outline[]
  /** Every line, which is stroked. */
  lines: string
}

/** What Figma works with as soon as somebody touches the drawing. */
export function readNetwork(blob: Uint8Array): Network {
  const view = new DataView(blob.buffer, blob.byteOffset, blob.length)
  let at = 0
  // Each call moves `at` on by four bytes and reads the ones it passed, so the order of the calls
  // is the file format. Reordering them, even within an object literal, misreads everything after.
  const whole = () => view.getUint32((at += 4) - 4, true)
  const real = () => view.getFloat32((at += 4) - 4, true)
  const [vertexCount, segmentCount, regionCount] = [whole(), whole(), whole()]
  const vertices = Array.from({ length: vertexCount }, () => {
    // The value isn't used, but its four bytes must be passed to reach the coordinates.
    whole()
    return { x: real(), y: real() }
  })
  const segments = Array.from({ length: segmentCount }, () => {
    whole()
    // Here x and y are the curve's handle relative to its vertex; `draw` adds the two up.
    const start = { vertex: whole(), x: real(), y: real() }
    return { start, end: { vertex: whole(), x: real(), y: real() } }
  })
  const pointOf = (vertex: number): ReadPoint => {
    const point = vertices[vertex]
    if (!point) throw new Error(`There is no vertex ${vertex}.`)
    return point
  }
  const draw = (indexes: number[]) => {
    // No vertex has the index -1, so the first segment opens with a move. A segment that starts
    // where the last one ended goes on without one, and `Z` follows once the start is reached:
    // 0→1, 1→2, 2→0 gives one `M`, three `C` and a `Z`.
    let [first, last] = [-1, -1]
    return indexes
      .map((index) => {
        const segment = segments[index]
        if (!segment) throw new Error(`There is no segment ${index}.`)
        const { start, end } = segment
        const [from, to] = [pointOf(start.vertex), pointOf(end.vertex)]
        const goesOn = start.vertex === last
        if (!goesOn) first = start.vertex
        last = end.vertex
        const move = goesOn ? '' : `M${from.x} ${from.y}`
        const handles = `${from.x + start.x} ${from.y + start.y} ${to.x + end.x} ${to.y + end.y}`
        return `${move}C${handles} ${to.x} ${to.y}${last === first ? 'Z' : ''}`
      })
      .join('')
  }
  const regions = Array.from({ length: regionCount }, (): Outline => {
    const evenOdd = whole() === 0
    // Each count is read just before what it counts: first the number of loops, then for each loop
    // its length and its segment indexes.
    const loops = Array.from({ length: whole() }, () => Array.from({ length: whole() }, whole))
    return { d: loops.map(draw).join(''), evenOdd }
  })
  // A remainder means that the layout was misread somewhere, even if all indexes happened to fit.
  if (at !== blob.length) throw new Error(`The network ends at ${at}, its blob at ${blob.length}.`)
  return { regions, lines: draw(segments.map((_, index) => index)) }
}

function round(value: number): number {
  return Math.round(value * 1000) / 1000
}
