/*
 * Feeds the sanitizer pages that are malformed, too large or out of bounds and checks what is left
 * of them. Most cases put a single layer into an empty page through clean and look at that layer
 * alone. The limits on nodes and depth are tested on whole pages, the latter together with
 * figmaDomWalk. The last test concerns the position strings that keep layers in order.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { MAX_DEPTH, MAX_NODES, sanitizeFigmaDomPayload } from '#shared/figma/dom-sanitizer.ts'
import { figmaDomWalk, type FigmaDomNode } from '#shared/figma/dom-tree.ts'
import { position } from '#shared/figma/placement.ts'

const BLACK = { r: 0, g: 0, b: 0, a: 1 }

/** What remains of a layer in an otherwise empty page. */
function clean(layer: object): FigmaDomNode | undefined {
  return sanitizeFigmaDomPayload({ root: { kind: 'frame', children: [layer] } })?.root.children[0]
}

test('only a page with a frame at its root is taken', () => {
  for (const payload of [null, 'page', {}, { root: [] }, { root: { kind: 'text' } }]) {
    assert.equal(sanitizeFigmaDomPayload(payload), null)
  }
  // Missing fields get their defaults, and clip has to be a real boolean: 1 becomes false.
  assert.deepEqual(sanitizeFigmaDomPayload({ root: { kind: 'frame', clip: 1 } }), {
    root: {
      kind: 'frame',
      name: 'Layer',
      box: { x: 0, y: 0, w: 0, h: 0 },
      opacity: 1,
      clip: false,
      children: [],
    },
  })
})

test('a page that is too large keeps what comes first', () => {
  const frames = (length: number) => Array.from({ length }, () => ({ kind: 'frame' }))
  const parts = [1000, MAX_NODES, 1000].map((length, index) => ({
    kind: 'frame',
    name: `Part ${index}`,
    children: frames(length),
  }))
  const incomplete = new Set<string>()
  const page = sanitizeFigmaDomPayload({ root: { kind: 'frame', children: parts } }, incomplete)
  const [, cut] = page?.root.children ?? []
  // Before the children of Part 1 are reached, 1,003 nodes are used: the root, Part 0 with its
  // 1,000 frames, and Part 1 itself. The rest of the limit goes to those children.
  assert.equal(cut?.kind === 'frame' && cut.children.length, MAX_NODES - 1003)
  // Part 1 lost some of its children and Part 2 comes after the limit, so both are reported by
  // name.
  assert.deepEqual([...incomplete], ['Part 1', 'Part 2'])

  let root: object = { kind: 'frame' }
  // Wraps the page in itself 3,000 times, far deeper than is allowed.
  for (let depth = 0; depth < 3000; depth += 1) root = { kind: 'frame', children: [root] }
  const paths: string[] = []
  const tree = sanitizeFigmaDomPayload({ root })
  if (tree) figmaDomWalk(tree.root, (_node, path) => paths.push(path))
  // The root lies at depth 0, so one more layer remains than MAX_DEPTH says. Paths grow by one
  // index per level, which makes the third '0.0.0'.
  assert.equal(paths.length, MAX_DEPTH + 1)
  assert.equal(paths[2], '0.0.0')

  const line = { points: Array.from({ length: 4000 }, () => ({ x: 1 })) }
  const drawing = { kind: 'vector', subpaths: Array.from({ length: 60 }, () => line) }
  const vector = clean(drawing)
  assert.equal(vector?.kind === 'vector' && vector.subpaths.length, 50)
})

test('what a layer says is brought into its bounds, and a layer that says too little is left out', () => {
  // Each value breaks a bound: red 7 comes back as 1, weight 950 as 900, and a size that is no
  // number as 16.
  const font = { color: { ...BLACK, r: 7 }, weight: 950, size: NaN }
  // An expected undefined means that the layer is left out. Letter and dot are joined to one
  // character, so the entry of the dot has to go from xs and line as well: [0, 5, 9] becomes [0,
  // 9]. For "Hi" both lists are cut to two entries; a place that is no number becomes null, while
  // line numbers become whole and not negative.
  const cases: [layer: object, expected: object | undefined][] = [
    [{ kind: 'frame', fill: { r: 1 }, radius: [1, 2, 3] }, { fill: { r: 1, g: 0, b: 0, a: 0 } }],
    [
      { kind: 'frame', stroke: { color: BLACK, width: -1, sides: [1, 1, 1] } },
      { stroke: { color: BLACK, width: 0 } },
    ],
    [{ kind: 'vector', subpaths: [{ points: [{ x: 1 }] }] }, undefined],
    [{ kind: 'image', source: { file: '' } }, undefined],
    [
      { kind: 'image', source: { file: 'a.png' }, fit: 'stretch' },
      { source: { file: 'a.png' }, fit: 'cover' },
    ],
    [{ kind: 'text', text: ' \n ', xs: [], line: [], font }, undefined],
    // z and a dot.
    [
      { kind: 'text', text: 'z\u0307a', xs: [0, 5, 9], line: [0, 0, 1], font },
      { text: '\u017ca', xs: [0, 9], line: [0, 1] },
    ],
    [
      { kind: 'text', text: 'Hi', xs: [0, 'x', 9], line: [-1, 1.5, 0], font },
      {
        xs: [0, null],
        line: [0, 1],
        font: {
          family: 'Inter',
          weight: 900,
          italic: false,
          size: 16,
          lineHeight: 19,
          letterSpacing: 0,
          color: { ...BLACK, r: 1 },
        },
      },
    ],
  ]
  for (const [layer, expected] of cases) {
    const cleaned = clean(layer)
    if (!expected) assert.equal(cleaned, undefined)
    else assert.partialDeepStrictEqual(cleaned, expected)
  }
})

test('positions sort like the layers they stand for', () => {
  // The 93 signs from ! to } serve as digits. Index 93 starts again behind a ~, and 186 = 2 × 93
  // behind two. As ~ sorts after all of those signs, longer strings come after shorter ones.
  assert.deepEqual([0, 92, 93, 186].map(position), ['!', '}', '~!', '~~!'])
  const positions = Array.from({ length: 500 }, (_, index) => position(index))
  // Without a comparator the strings are sorted by their code units.
  assert.deepEqual(positions.toSorted(), positions)
})
