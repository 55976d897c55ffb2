/*
 * Pins down which lines between canvas nodes are accepted, what a new line displaces and how
 * pictures are merged. The cases are tables in a short text notation, which `line` turns into
 * edges and `linesOf` turns back. Questions that change nothing are put to a plain graph built
 * from sanitized nodes and edges, while drawing and merging happen on a living canvas with saving
 * stopped. Each case builds its own graph or canvas, so no case sees the lines of another.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type CanvasEdge, emptyGlobals, sanitizeCanvas } from '#shared/canvas/canvas-document.ts'
import { canvasGraph } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNodeType } from '#shared/canvas/canvas-nodes.ts'

// Has to run before the two imports below. They are dynamic for that reason: static imports would
// be evaluated before this statement.
Object.defineProperty(globalThis, 'window', { value: { appBridge: {} } })
const { createLivingCanvas } = await import('#interface/canvas/living-canvas.ts')
const { connect, isValidConnection, mergePictures, mergeTarget } =
  await import('#interface/canvas/rules/connections.ts')

/**
 * Numbers from 1, so `files('f', 2)` is `f-1.png` and `f-2.png`.
 */
const files = (prefix: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${prefix}-${index + 1}.png`)
const node = (id: string, type: CanvasNodeType, data: object = {}, x = 0) => ({
  id,
  type,
  position: { x, y: 0 },
  data,
})
/** `a image-out > b image-in` */
function line(text: string): CanvasEdge {
  // Splitting at single spaces gives five parts, and the hole skips the `>`. The whole text serves
  // as id, so the same text written twice is the same edge with the same id.
  const [source, sourceHandle, , target, targetHandle] = text.split(' ')
  return { id: text, source, sourceHandle, target, targetHandle } as CanvasEdge
}
/**
 * The ids are what the texts of the tables refer to. Some nodes exist for one property: `full`
 * already holds ten pictures, `pair` more than one, `coming` has no file yet, and `last-recipe`
 * may not be chained any further.
 */
const NODES = [
  node('prompt', 'prompt'),
  node('next', 'prompt'),
  node('settings', 'promptSettings'),
  node('other-settings', 'promptSettings'),
  node('image', 'image', { fileNames: ['a.png'] }),
  node('other-image', 'image', { fileNames: ['b.png'] }),
  node('pair', 'image', { fileNames: ['a.png', 'b.png'] }),
  node('full', 'image', { fileNames: files('f', 10) }),
  node('result', 'output', { status: 'completed', fileName: 'r.png', promptNodeId: 'prompt' }),
  node('coming', 'output', { status: 'processing', imageId: 'job' }),
  node('splitter', 'splitter'),
  node('other-splitter', 'splitter'),
  node('brand', 'function', { recipeId: 'bundled-brand' }),
  node('recipe', 'function', { recipeId: 'custom-1' }),
  node('last-recipe', 'function', { recipeId: 'custom-2', chainable: false }),
  node('shader', 'function', { recipeId: 'bundled-glass' }),
]

test('a line is accepted where it carries something, and never in a circle', () => {
  const accepted = (wanted: string, ...there: string[]) => {
    // Only the lines already there are sanitized. The wanted one goes to `isValidConnection` as
    // written, so even a line to a node that doesn't exist, such as `gone`, has to be turned down
    // there.
    const { nodes, edges } = sanitizeCanvas({ nodes: NODES, edges: there.map(line) })
    return isValidConnection(canvasGraph(nodes, edges), line(wanted))
  }
  // A row reads: wanted line, verdict, then the lines already there. `result` may feed `next`, for
  // example, but not `prompt` once `prompt` has produced `result`, because that closes a circle.
  // The same wanted line often appears twice with different neighbours, which shows that the
  // neighbour decides.
  const rules: [wanted: string, isAccepted: boolean, ...there: string[]][] = [
    ['settings settings-out > prompt settings-in', true],
    ['settings settings-out > prompt image-in', false],
    ['image image-out > prompt image-in', true],
    ['image image-out > prompt settings-in', false],
    ['result image-out > next image-in', true],
    ['result image-out > prompt image-in', false, 'prompt prompt-out > result output-in'],
    ['prompt chain-out > next image-in', true],
    ['prompt prompt-out > next image-in', false],
    ['prompt chain-out > next image-in', false, 'next chain-out > prompt image-in'],
    ['last-recipe chain-out > prompt image-in', false],
    ['brand function-out > prompt image-in', true],
    ['brand function-out > recipe image-in', false],
    ['brand function-out > result output-in', false],
    ['recipe function-out > result output-in', true],
    ['prompt prompt-out > image output-in', false],
    ['image image-out > splitter split-in', true],
    ['image image-out > splitter split-in', false, 'settings settings-out > splitter split-in'],
    ['settings settings-out > splitter split-in', false, 'image image-out > splitter split-in'],
    ['splitter split-out > prompt settings-in', true],
    ['splitter split-out > prompt image-in', true],
    ['splitter split-out > prompt settings-in', false, 'image image-out > splitter split-in'],
    ['splitter split-out > other-splitter split-in', false],
    // An empty one hands out what the port takes that it leads into.
    ['settings settings-out > splitter split-in', false, 'splitter split-out > prompt image-in'],
    ['image image-out > splitter split-in', true, 'splitter split-out > prompt image-in'],
    ['image image-out > splitter split-in', false, 'splitter split-out > prompt settings-in'],
    ['settings settings-out > splitter split-in', true, 'splitter split-out > prompt settings-in'],
    ['settings settings-out > splitter split-in', false, 'splitter split-out > recipe image-in'],
    ['image image-out > shader image-in', true],
    ['pair image-out > shader image-in', false],
    ['splitter split-out > shader image-in', false],
    ['image image-out > pair image-merge-in', true, 'pair image-out > image image-merge-in'],
    ['image image-out > other-image image-merge-in', false, 'other-image image-out > shader image-in'],
    ['coming image-out > image image-merge-in', false],
    ['image image-out > full image-merge-in', false],
    ['image image-out > image image-merge-in', false],
    ['image image-out > gone image-in', false],
  ]
  for (const [wanted, isAccepted, ...there] of rules) {
    assert.equal(accepted(wanted, ...there), isAccepted, `${wanted} beside [${there.join()}]`)
  }
})

/**
 * Saving is stopped before any change is made, because the bridge above is an empty object and a
 * write would find nothing to call.
 */
function openCanvas(nodes: readonly object[], ...edges: string[]) {
  const stored = { id: 1, title: 'Tea', globals: emptyGlobals(), createdAt: 1, updatedAt: 1 }
  const canvas = createLivingCanvas({ ...stored, nodes: [...nodes], edges: edges.map(line) }, [])
  canvas.stopSaving()
  return canvas
}
/**
 * Leaves out the id, so lines are compared by their ends and their order alone.
 */
const linesOf = ({ edges }: { edges: readonly CanvasEdge[] }) =>
  edges.map((edge) => `${edge.source} ${edge.sourceHandle} > ${edge.target} ${edge.targetHandle}`)

test('a new line replaces those that can only be there once', () => {
  const drawn = (wanted: string, ...there: string[]) => {
    const canvas = openCanvas(NODES, ...there)
    connect(canvas, line(wanted))
    return linesOf(canvas)
  }
  const settings = 'settings settings-out > prompt settings-in'
  const image = 'image image-out > prompt image-in'
  // `left` names the lines that survive beside the wanted one. Settings give way to settings on
  // the same prompt while its picture line stays, and a second picture joins the first on a
  // prompt. The effect and the recipe give up the line they had.
  const cases: [wanted: string, there: string[], left: string[]][] = [
    ['other-settings settings-out > prompt settings-in', [settings, image], [image]],
    ['other-image image-out > prompt image-in', [image], [image]],
    ['next chain-out > recipe image-in', ['prompt chain-out > recipe image-in'], []],
    ['other-image image-out > shader image-in', ['image image-out > shader image-in'], []],
    ['other-splitter split-out > prompt image-in', [image, 'splitter split-out > prompt image-in'], [image]],
  ]
  // The wanted line is expected at the end, so the order of the edges is checked as well.
  for (const [wanted, there, left] of cases) assert.deepEqual(drawn(wanted, ...there), [...left, wanted])
  assert.deepEqual(drawn(image, image), [image], 'the same line twice is one')
  assert.deepEqual(drawn('image image-out > settings settings-in'), [], 'a line that fits nowhere')
})

test('pictures dropped onto others become one set of ten at most, each once', () => {
  // `set` holds seven pictures and `six` holds six, one of which `set` already has. That makes 7 +
  // 5 = 12 different ones, two more than fit.
  const canvas = openCanvas(
    [
      node('prompt', 'prompt'),
      node('set', 'image', { sourceType: 'upload', fileNames: files('old', 7) }),
      node('six', 'image', { fileNames: ['old-1.png', ...files('new', 5)] }),
      node('result', 'output', { status: 'completed', fileName: 'r.png', promptNodeId: 'prompt' }),
      node('wired', 'image', { sourceType: 'gallery', fileNames: ['w.png'] }),
    ],
    'prompt prompt-out > result output-in',
    'result image-out > prompt image-in',
    'wired image-out > prompt image-in',
  )
  // The second id takes in the pictures of the first.
  mergePictures(canvas, 'six', 'set')
  // Spreading the node's own data into the expected value limits the check to the two fields named
  // after it. The old pictures keep their places and the new ones follow until there are ten, so
  // `new-4.png` and `new-5.png` are left out.
  assert.deepEqual(canvas.node('set')?.data, {
    ...canvas.node('set')?.data,
    fileNames: [...files('old', 7), ...files('new', 3)],
    sourceType: 'upload',
  })
  // Nothing was wired to `six`, so it goes once its picture has been handed over. `wired` below
  // still feeds the prompt and has to stay.
  assert.equal(canvas.node('six'), undefined)

  // A line into the merge port is carried out as a merge and isn't kept as an edge. The result
  // turns into an image node, with its own picture first.
  connect(canvas, line('wired image-out > result image-merge-in'))
  const merged = canvas.node('result')
  assert(merged?.type === 'image')
  assert.deepEqual([merged.data.fileNames, merged.data.sourceType], [['r.png', 'w.png'], 'gallery'])
  assert(canvas.node('wired'), 'what still feeds others stays')
  // The line from `prompt` into the former result is gone too, as an image node takes no
  // `output-in`. Its outgoing line survives the change of type.
  assert.deepEqual(linesOf(canvas), [
    'result image-out > prompt image-in',
    'wired image-out > prompt image-in',
  ])
})

test('a dragged picture merges into the one under its middle, unless that feeds an effect', () => {
  // All nodes lie at the same height. `dragged` at 100 is as far from `feeds` at 0 as from `below`
  // at 200, so the line from `feeds` into the effect is what tells the two apart.
  const { nodes, edges } = sanitizeCanvas({
    nodes: [
      node('dragged', 'image', { fileNames: ['a.png'] }, 100),
      node('empty', 'image', {}, 1000),
      node('feeds', 'image', { fileNames: ['b.png'] }, 0),
      node('shader', 'function', { recipeId: 'bundled-led' }, 2000),
      node('below', 'image', { fileNames: ['c.png'] }, 200),
    ],
    edges: [line('feeds image-out > shader image-in')],
  })
  const graph = canvasGraph(nodes, edges)
  assert.equal(mergeTarget(graph, 'dragged'), 'below')
  assert.equal(mergeTarget(graph, 'empty'), null, 'it has nothing to give')
})
