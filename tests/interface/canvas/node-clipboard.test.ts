/*
 * Follows nodes from copying through the JSON text of the clipboard to their place on another
 * canvas. Copying and placing work on graphs, and parsing stands between them as the gate for
 * foreign text. Content that is wrong as a whole gives null, while single bad entries in a usable
 * list are dropped.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { sanitizeCanvas } from '#shared/canvas/canvas-document.ts'
import { canvasGraph } from '#shared/canvas/canvas-graph.ts'
import { copyNodes, parseNodeClipboard, placeCopied } from '#interface/canvas/rules/node-clipboard.ts'

const at = (x: number, y: number) => ({ position: { x, y } })
const edge = (source: string, sourceHandle: string, target: string, targetHandle: string) => {
  return { id: `${source}${target}`, source, sourceHandle, target, targetHandle }
}
/**
 * Two entries are there to be lost: the line to `s2`, a node that doesn't exist, and the `failed`
 * result, which has no picture to paste.
 */
const { nodes, edges } = sanitizeCanvas({
  nodes: [
    { id: 's', type: 'promptSettings', ...at(0, 100), data: { model: 'm' } },
    { id: 'p', type: 'prompt', ...at(300, 60), data: { prompt: 'A pot', error: 'No credit' } },
    {
      id: 'o',
      type: 'output',
      ...at(800, 60),
      data: { status: 'completed', imageId: 'job', fileName: 'o.png', promptNodeId: 'p' },
    },
    { id: 'failed', type: 'output', ...at(800, 400), data: { status: 'failed', promptNodeId: 'p' } },
  ],
  edges: [
    edge('s', 'settings-out', 'p', 'settings-in'),
    edge('p', 'prompt-out', 'o', 'output-in'),
    edge('o', 'image-out', 's2', 'image-in'),
    edge('failed', 'image-out', 'p', 'image-in'),
  ],
})
/**
 * Goes through text as a real clipboard does, so only what JSON can hold gets across.
 */
const copied = (ids: string[]) => JSON.stringify(copyNodes(canvasGraph(nodes, edges), ids))

test('copied nodes are pasted as new ones with their lines, and results as plain pictures', () => {
  const clipboard = parseNodeClipboard(copied(['s', 'p', 'o', 'failed']))
  assert(clipboard)
  // The given point becomes the top left corner of the whole group. That corner is (0, 60), x from
  // `s` and y from `p`, so everything moves by (10, -40) and `s` lands at (10, 60).
  const pasted = placeCopied(canvasGraph([], []), clipboard, { x: 10, y: 20 })
  assert.deepEqual(
    pasted.nodes.map(({ type, position }) => [type, position.x, position.y]),
    [
      ['promptSettings', 10, 60],
      ['prompt', 310, 20],
      ['image', 810, 20],
    ],
  )
  const [settings, prompt, picture] = pasted.nodes
  assert(prompt?.type === 'prompt' && picture?.type === 'image')
  assert.deepEqual([prompt.data.prompt, prompt.data.error], ['A pot', null])
  assert.deepEqual(picture.data.fileNames, ['o.png'])
  // A pasted picture must not stay tied to the job or the prompt it came from.
  assert(!('imageId' in picture.data || 'promptNodeId' in picture.data))
  // The line from the prompt to its result isn't pasted, since the result has become an image.
  assert.deepEqual(
    pasted.edges.map(({ source, target }) => [source, target]),
    [[settings?.id, prompt.id]],
  )

  // Without a point the nodes are set 40 to the right and 40 down from where they were. Pasting
  // the same clipboard twice gives two times three nodes, and no two share an id.
  const again = placeCopied(canvasGraph([], []), clipboard, null)
  assert.deepEqual(again.nodes[0]?.position, { x: 40, y: 140 })
  assert.equal(new Set([...pasted.nodes, ...again.nodes].map(({ id }) => id)).size, 6)
})

test('only what a canvas can show comes out of the clipboard', () => {
  const node = { id: 'p', type: 'prompt', x: 0, y: 0, data: {} }
  const text = (change: object) => JSON.stringify({ v: 1, nodes: [node], edges: [], ...change })
  // `constructor` is a name every plain object inherits, so a careless lookup by type would find
  // something. The 201 nodes have different ids, which leaves their number as the only reason to
  // refuse them.
  const unusable = [
    'no JSON',
    '[]',
    text({ v: 2 }),
    text({ edges: null }),
    text({ nodes: [] }),
    text({ nodes: [{ ...node, type: 'constructor' }] }),
    text({ nodes: Array.from({ length: 201 }, (_, index) => ({ ...node, id: `${index}` })) }),
  ]
  for (const content of unusable) assert.equal(parseNodeClipboard(content), null, content.slice(0, 80))

  const mixed = parseNodeClipboard(
    text({
      nodes: [node, { ...node, id: 'a', x: null }, { ...node, id: 'b', data: [] }, 7],
      edges: [edge('p', 'chain-out', 'a', 'image-in'), edge('p', 'nowhere', 'p', 'image-in'), null],
    }),
  )
  // The first edge goes because its target `a` was dropped, the second because it starts at an
  // unknown port.
  assert.deepEqual(mixed, { v: 1, nodes: [node], edges: [] })
})
