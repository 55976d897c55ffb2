/*
 * Checks the byte encodings of vector shapes: path commands, the network of vertices, segments and
 * regions, and the outline of a stroke. Corners given as pairs become subpaths, the functions
 * under test turn these into bytes, and read() decodes command bytes back into points. The network
 * is looked at as 32-bit words instead. Stroke outlines are judged by their pieces, four points
 * for a stretch of line and sixteen for a disc.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { FigmaDomPoint, FigmaDomSubpath } from '#shared/figma/dom-tree.ts'
import { figmaPathCommands, figmaStrokeOutline, figmaVectorNetwork } from '#shared/figma/vector-geometry.ts'

type Corner = [x: number, y: number]

/**
 * Handles are offsets from their point, so zeros give straight sides. ARC overrides two of them:
 * its first handle ends at (100, 55.23).
 */
const corner = ([x, y]: Corner): FigmaDomPoint => ({ x, y, ix: 0, iy: 0, ox: 0, oy: 0 })
const line = (...corners: Corner[]): FigmaDomSubpath => ({ closed: false, points: corners.map(corner) })
const shape = (...corners: Corner[]): FigmaDomSubpath => ({ ...line(...corners), closed: true })

const TRIANGLE = shape([0, 0], [8, 0], [0, 6])
/** A quarter of a circle around the origin, with a radius of 100. */
const ARC: FigmaDomSubpath = {
  closed: false,
  points: [
    { ...corner([100, 0]), oy: 55.23 },
    { ...corner([0, 100]), ix: 55.23 },
  ],
}

/** Each polygon or path as its points, without the handles of its curves. */
function read(commands: Uint8Array): { points: Corner[]; closed: boolean }[] {
  const view = new DataView(commands.buffer, commands.byteOffset, commands.byteLength)
  const paths: { points: Corner[]; closed: boolean }[] = []
  // Bytes per command, indexed by the command's first byte: 1 + 8 for a point, 1 + 24 for a curve.
  // The 0 for command 3 is falsy like a missing entry, so the loop's step fails instead of
  // standing still.
  const lengths = [1, 9, 9, 0, 25]
  for (let at = 0; at < commands.length; at += lengths[commands[at] ?? 3] || assert.fail('unknown command')) {
    const command = commands[at] ?? 3
    if (command === 1) paths.push({ points: [], closed: false })
    const path = paths.at(-1) ?? assert.fail('nothing was begun')
    if (command === 0) path.closed = true
    else {
      // A command's end point is its last 8 bytes. For a curve at byte 9, x is read at 9 + 25 - 8
      // = 26, past both handles.
      const end = at + (lengths[command] ?? 0) - 8
      path.points.push([view.getFloat32(end, true), view.getFloat32(end + 4, true)])
    }
  }
  return paths
}

test('a filled drawing is written as its lines and curves', () => {
  const [triangle, arc] = [figmaPathCommands([TRIANGLE]), figmaPathCommands([ARC])]
  // One begin and three lines take 9 bytes each, the close takes 1.
  assert.equal(triangle.length, 37)
  assert.deepEqual(read(triangle), [
    {
      closed: true,
      points: [
        [0, 0],
        [8, 0],
        [0, 6],
        [0, 0],
      ],
    },
  ])
  assert.equal(arc.length, 9 + 25)
  assert.deepEqual(read(arc), [
    {
      closed: false,
      points: [
        [100, 0],
        [0, 100],
      ],
    },
  ])
})

test('what is closed and filled is a region of the network, and an open line never is', () => {
  // slice() copies the bytes into a buffer of their own, because .buffer alone ignores the view's
  // offset and length.
  const integers = (bytes: Uint8Array) => Array.from(new Uint32Array(bytes.slice().buffer))
  const open = line([1, 1], [2, 2])
  const both = integers(figmaVectorNetwork([open, TRIANGLE], true, true))
  // Vertices (2 + 3), segments (1 + 3) and regions. The open line holds vertices 0 and 1, so the
  // triangle starts at vertex 2.
  assert.deepEqual(both.slice(0, 3), [5, 4, 1])
  // Even-odd, one loop of three segments: those after the open line's.
  assert.deepEqual(both.slice(-6), [0, 1, 3, 1, 2, 3])
  // The last segment leads back to the triangle's first corner.
  assert.deepEqual([both.at(-6 - 6), both.at(-6 - 3)], [4, 2])
  // With the last argument false, the region's first word is 1 instead of the 0 for even-odd.
  assert.equal(integers(figmaVectorNetwork([TRIANGLE], true, false)).at(-6), 1)
  // A region needs a closed subpath and filling switched on; each of these lacks one of the two.
  for (const bytes of [
    figmaVectorNetwork([open], true, false),
    figmaVectorNetwork([TRIANGLE], false, false),
  ]) {
    assert.equal(integers(bytes)[2], 0)
  }
})

test('a stroke covers its line, its ends as its cap says, and its bends', () => {
  const straight = line([10, 10], [10, 10], [30, 10])
  // A repeated point adds no quad, but a line of one spot still gets both round ends. A
  // right-angled bend gets a disc, while the bend of about 6 degrees at (100, 0) gets none. A
  // closed shape has no ends, so its three discs sit at its corners whatever the cap.
  const cases: [subpath: FigmaDomSubpath, cap: 'butt' | 'round' | 'square', quads: number, discs: number][] =
    [
      [straight, 'butt', 1, 0],
      [straight, 'round', 1, 2],
      [line([5, 5], [5, 5]), 'round', 0, 2],
      [line([0, 0], [10, 0], [10, 10]), 'butt', 2, 1],
      [line([0, 0], [100, 0], [200, 10]), 'butt', 2, 0],
      [TRIANGLE, 'round', 3, 3],
      // Its last point lies on its first.
      [shape([0, 0], [8, 0], [0, 6], [0, 0]), 'butt', 3, 3],
    ]
  for (const [subpath, cap, quads, discs] of cases) {
    // The expected list relies on the order within a subpath: quads first, then discs.
    const sizes = read(figmaStrokeOutline([subpath], 4, cap)).map(({ points }) => points.length)
    assert.deepEqual(sizes, [...Array<number>(quads).fill(4), ...Array<number>(discs).fill(16)])
  }
  const [quad] = read(figmaStrokeOutline([straight], 4, 'square'))
  const across = quad?.points.map(([x]) => x) ?? []
  // A square cap adds half the width, 2, at both ends: 10 - 2 and 30 + 2.
  assert.deepEqual([Math.min(...across), Math.max(...across)], [8, 32])
})

test('the outline of a curve follows it without gaps, and all its pieces run the same way', () => {
  const [first, second] = read(figmaStrokeOutline([ARC], 40, 'butt'))
  // Where two steps meet, they share both corners.
  assert.deepEqual([first?.points[1], first?.points[2]], [second?.points[0], second?.points[3]])
  const pieces = read(figmaStrokeOutline([ARC, TRIANGLE], 4, 'round'))
  // The last 8 pieces are the arc's two end discs and the triangle's three quads and three discs.
  // The corners that remain lie 2 to either side of radius 100, with 0.1 of slack for the
  // approximated curve.
  for (const [x, y] of pieces.slice(0, -8).flatMap(({ points }) => points)) {
    const radius = Math.hypot(x, y)
    assert.ok(radius > 97.9 && radius < 102.1, `${radius}`)
  }
  for (const { points } of pieces) {
    // The shoelace sum is twice the signed area, and its sign tells the direction. Under a nonzero
    // fill, overlapping pieces that run opposite ways would cancel out and leave holes.
    const area = points.reduce((sum, [x, y], index) => {
      const [nextX, nextY] = points[(index + 1) % points.length] ?? [0, 0]
      return sum + x * nextY - nextX * y
    }, 0)
    assert.ok(area > 0)
  }
})
