/*
 * Checks how a saved canvas is read and what its wires mean. Raw nodes and edges go through
 * sanitizeCanvas, which drops or repairs what is damaged; the graph test then builds canvasGraph
 * from that cleaned result and asks which files a prompt sees. The globals are tested on their
 * own, as values laid over those kept before.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { emptyGlobals, normalizeGlobals, sanitizeCanvas } from '#shared/canvas/canvas-document.ts'
import { canvasGraph, fanImages, imageInputFiles, splitterKind } from '#shared/canvas/canvas-graph.ts'
import { GENERATION_LOST_ERROR } from '#shared/generation/generation-rules.ts'

/**
 * The position differs from 0, 0 so that a replaced position can be told from a kept one.
 */
const node = (id: string, type: string, data: unknown = {}) => ({ id, type, position: { x: 1, y: 2 }, data })
/**
 * The id is made of both ends, so expected results can name an edge by it; two edges between the
 * same nodes would share one.
 */
const edge = (source: string, sourceHandle: string, target: string, targetHandle: string) => ({
  id: `${source}-${target}`,
  source,
  sourceHandle,
  target,
  targetHandle,
})

test('older and damaged documents open with what can be shown of them', () => {
  // The second "prompt" repeats an id, and chainTrigger is no type that is kept, so both go, and
  // the edge from "old" goes with its node. The splitter survives without a position. Its wire
  // into chain-in is moved to image-in, while the wire from trigger-out is dropped.
  const { nodes, edges } = sanitizeCanvas({
    nodes: [
      node('prompt', 'prompt', { prompt: 'Tea', isGenerating: true, runRefCount: 2, ownKey: 5 }),
      node('old', 'chainTrigger'),
      node('prompt', 'prompt'),
      node('settings', 'promptSettings', {
        model: { value: 'maker/one' },
        numberOfRuns: 7,
        outputFormat: 'webp',
      }),
      { ...node('place', 'splitter'), position: null },
      null,
      'text',
    ],
    edges: [
      edge('settings', 'settings-out', 'prompt', 'settings-in'),
      edge('place', 'split-out', 'prompt', 'chain-in'),
      edge('settings', 'trigger-out', 'place', 'split-in'),
      edge('old', 'image-out', 'prompt', 'image-in'),
    ],
  })
  assert.deepEqual(
    nodes.map(({ id }) => id),
    ['prompt', 'settings', 'place'],
  )
  const [prompt, settings, place] = nodes
  // Besides checking, these assertions narrow the node types, without which the fields of data
  // could not be read below.
  assert(prompt?.type === 'prompt' && settings?.type === 'promptSettings')
  // The mark of a running generation is not taken over, whereas a key the canvas does not know
  // stays.
  assert.deepEqual(
    [prompt.data.prompt, prompt.data.isGenerating, 'ownKey' in prompt.data],
    ['Tea', undefined, true],
  )
  const { model, numberOfRuns, outputFormat, resolution } = settings.data
  // Seven runs are limited to 4, webp falls back to jpg, and a model stored as an object is
  // reduced to its value.
  assert.deepEqual([model, numberOfRuns, outputFormat, resolution], ['maker/one', 4, 'jpg', '2K'])
  assert.deepEqual(place?.position, { x: 0, y: 0 })
  assert.deepEqual(
    edges.map(({ id, targetHandle }) => [id, targetHandle]),
    [
      ['settings-prompt', 'settings-in'],
      ['place-prompt', 'image-in'],
    ],
  )
})

test('one damaged value of a recipe leaves the others', () => {
  // Values of the wrong kind disappear one by one; a single number among earlierPrompts costs the
  // whole list. The unknown key "own" stays.
  const data = {
    recipeId: 'custom-1',
    userPrompt: 5,
    chainedRef: {},
    earlierPrompts: ['Tea', 5],
    brandId: 'b',
    brandLogo: 'yes',
    own: [1],
  }
  const [recipe] = sanitizeCanvas({ nodes: [node('recipe', 'function', data)], edges: [] }).nodes
  // The trip through JSON removes keys that are undefined, which a strict comparison would count
  // as a difference.
  assert.deepEqual(JSON.parse(JSON.stringify(recipe?.data)), {
    recipeId: 'custom-1',
    error: null,
    brandId: 'b',
    own: [1],
  })
})

test('an image that was never asked for is not waited for', () => {
  // Without an imageId there is no job that could still deliver, so "processing" becomes "failed".
  // With an id it may still arrive and stays as it is.
  const { nodes } = sanitizeCanvas({
    nodes: [
      node('lost', 'output', { status: 'processing', imageId: null }),
      node('coming', 'output', { status: 'processing', imageId: 'job' }),
      node('there', 'output', { status: 'dismissed', imageId: 'job', fileName: 'a.png' }),
    ],
    edges: [],
  })
  assert.deepEqual(
    nodes.map(({ data }) => ('status' in data ? [data.status, data.error] : null)),
    [
      ['failed', GENERATION_LOST_ERROR],
      ['processing', null],
      ['dismissed', null],
    ],
  )
})

test('globals take what is given and keep the rest', () => {
  const kept = { ...emptyGlobals(), brandId: 'b', brandLogo: true }
  // Each expected object names just the differences from kept. An invalid ratio such as 7:3 or a
  // null number of runs leaves the old value, but a blank model or a null brandId clears it.
  // Numbers are limited and rounded down: '9' gives 4, 2.9 gives 2.
  const cases: [given: unknown, expected: object][] = [
    [
      { numberOfRuns: '9', aspectRatio: '7:3', model: '  ' },
      { numberOfRuns: 4, model: null },
    ],
    [
      { numberOfRuns: null, brandId: null, brandLogo: 1 },
      { brandId: null, brandLogo: false },
    ],
    [
      { aspectRatio: ' 4:5 ', numberOfRuns: 2.9 },
      { aspectRatio: '4:5', numberOfRuns: 2 },
    ],
    [null, {}],
  ]
  for (const [given, expected] of cases) {
    assert.deepEqual(normalizeGlobals(given, kept), { ...kept, ...expected })
  }
})

test('a prompt sees the finished files that are wired in, and runs once for each behind a splitter', () => {
  const image = (id: string, ...fileNames: string[]) => node(id, 'image', { fileNames })
  const { nodes, edges } = sanitizeCanvas({
    nodes: [
      node('prompt', 'prompt'),
      node('split', 'splitter'),
      node('settings', 'promptSettings'),
      image('own', 'own.png'),
      image('fan', 'a.png', 'b.png'),
      image('again', 'a.png'),
      node('done', 'output', { status: 'completed', fileName: 'done.png', imageId: 'x' }),
      node('failed', 'output', { status: 'failed', fileName: 'old.png', imageId: 'x' }),
    ],
    edges: [
      edge('own', 'image-out', 'prompt', 'image-in'),
      edge('done', 'image-out', 'prompt', 'image-in'),
      edge('failed', 'image-out', 'prompt', 'image-in'),
      edge('split', 'split-out', 'prompt', 'image-in'),
      edge('fan', 'image-out', 'split', 'split-in'),
      edge('settings', 'settings-out', 'split', 'split-in'),
      edge('again', 'image-out', 'split', 'split-in'),
    ],
  })
  const graph = canvasGraph(nodes, edges)
  // The failed output is passed over although it has a file name, and what comes through the
  // splitter is not counted among the direct inputs.
  assert.deepEqual(imageInputFiles(graph, 'prompt'), ['own.png', 'done.png'])
  assert.equal(splitterKind(graph, 'split'), 'image')
  // a.png arrives from two nodes and stays twice, since each arrival stands for a run of its own.
  assert.deepEqual(fanImages(graph, 'prompt'), ['a.png', 'b.png', 'a.png'])
  // The same wires with that of the settings in front: the splitter now passes settings, and no
  // images fan out.
  const settingsFirst = canvasGraph(
    nodes,
    edges.toSorted((a) => (a.source === 'settings' ? -1 : 0)),
  )
  assert.equal(splitterKind(settingsFirst, 'split'), 'settings')
  assert.deepEqual(fanImages(settingsFirst, 'prompt'), [])
})
