/*
 * Checks that nodes and lines taken off a canvas can be brought back, also when work was underway
 * on them. The tests remove with takeAway, restore with bringBack, and in between run chains,
 * connect other lines or let a job finish. A shared studio object records the jobs and deleted
 * files, and its hooks hold, refuse or delay work so that a removal falls at a chosen moment.
 * Canvases are either built directly or opened from a stored document, and the opened ones are
 * left again at the end of their test.
 */
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { nextTick } from 'vue'
import type { CanvasNodeType, NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { finish, MODELS, publishedRecipe, resetStudio, studio } from '../../support/canvas-jobs.ts'
import { type CanvasParts, storedCanvas } from '../../support/stored-canvas.ts'
import { until } from '../../support/until.ts'

const { createLivingCanvas } = await import('#interface/canvas/living-canvas.ts')
const { leaveCanvas, openCanvas } = await import('#interface/canvas/open-canvases.ts')
const { analyzeMockupSource, mockupStateOf } = await import('#interface/canvas/recipes/mockup-state.ts')
const { findRecipe, readRecipesAnew } = await import('#interface/canvas/recipes/recipe-lists.ts')
const { bringBack, takeAway } = await import('#interface/canvas/removals.ts')
const { connect } = await import('#interface/canvas/rules/connections.ts')
const { computeOnwardMetrics } = await import('#interface/canvas/runner/chain-plan.ts')
const { runChain } = await import('#interface/canvas/runner/chain-run.ts')
const { runPrompt } = await import('#interface/canvas/runner/prompt-run.ts')

/**
 * Raised before each test, so the first one uses 101 and no test opens a canvas under the number
 * of an earlier one.
 */
let lastId = 100
beforeEach(async () => {
  resetStudio()
  lastId += 1
  studio.recipes = [publishedRecipe('ink')]
  // The recipes have to be set before this call, which reads them into the lists. A test that
  // replaces studio.recipes must call it again.
  await readRecipesAnew()
})

type Canvas = ReturnType<typeof createLivingCanvas>
const canvasOf = (parts: CanvasParts, lines: string[]) =>
  createLivingCanvas(storedCanvas(parts, lines, lastId), MODELS)
async function openedCanvas(parts: CanvasParts, lines: string[]): Promise<Canvas> {
  studio.documents.set(lastId, storedCanvas(parts, lines, lastId))
  const open = await openCanvas(lastId)
  assert(open.ok)
  return open.canvas
}
/**
 * The type is the caller's claim and is not checked, and an id that is not on the canvas makes
 * this throw.
 */
const dataOf = <Type extends CanvasNodeType>(canvas: Canvas, id: string) =>
  (canvas.node(id) as NodeOf<Type>).data
const outputs = (canvas: Canvas) => canvas.nodes.filter((node) => node.type === 'output')

const tea: CanvasParts[string] = ['prompt', { prompt: 'Tea' }]
const ink: CanvasParts[string] = ['function', { recipeId: 'ink', inputMode: 'per-image' }]
const glass: CanvasParts[string] = ['function', { recipeId: 'bundled-glass' }]
const led: CanvasParts[string] = ['function', { recipeId: 'bundled-led' }]
/**
 * For prompt and ink this gives "prompt.chain-out > ink.image-in". The same text describes a line
 * when a canvas is stored and serves as its id in takeAway.
 */
const chain = (from: string, to: string) => `${from}.chain-out > ${to}.image-in`

test('what was removed comes back one by one, in its old order, with the lines whose places are free', () => {
  const references = ['one', 'two', 'three'].map((id) => `${id}.image-out > prompt.image-in`)
  const canvas = canvasOf(
    {
      one: ['image', { fileNames: ['1.png'] }],
      two: ['image', { fileNames: ['2.png'] }],
      three: ['image', { fileNames: ['3.png'] }],
      settings: ['promptSettings', { model: 'cheap' }],
      others: ['promptSettings', { model: 'fine' }],
      prompt: tea,
      again: tea,
      last: tea,
    },
    [
      ...references,
      'settings.settings-out > prompt.settings-in',
      chain('prompt', 'again'),
      chain('again', 'last'),
    ],
  )
  const all = () => [canvas.nodes.map(({ id }) => id), canvas.edges.map(({ id }) => id)]
  const before = all()
  const one = canvas.node('one')
  takeAway(canvas, ['one', 'prompt'])
  takeAway(canvas, [], [chain('again', 'last')])
  takeAway(canvas, ['two'])
  // There were three removals, one of them of a line alone, so the fourth call finds nothing left
  // and must change nothing.
  for (let count = 0; count < 4; count += 1) bringBack(canvas)
  assert.deepEqual(all(), before)
  // This compares identity, not content: the very same node has to return, so that work still
  // holding on to it writes to what is shown.
  assert.equal(canvas.node('one'), one)

  takeAway(canvas, ['settings'])
  takeAway(canvas, ['again'])
  const line = {
    source: 'others',
    sourceHandle: 'settings-out',
    target: 'prompt',
    targetHandle: 'settings-in',
  }
  connect(canvas, line as Parameters<typeof connect>[1])
  // With both of its lines, the step between them would close a circle.
  const back = { source: 'last', sourceHandle: 'chain-out', target: 'prompt', targetHandle: 'image-in' }
  connect(canvas, back as Parameters<typeof connect>[1])
  // The place at settings-in now belongs to "others", so "settings" returns without its line. The
  // step "again" gets back its line from prompt, but not the one to last, because last > prompt >
  // again > last would be a circle. That leaves no line from it and one into it.
  bringBack(canvas)
  bringBack(canvas)
  assert.deepEqual(
    ['settings', 'again'].map((id) => [canvas.edgesFrom(id).length, canvas.edgesInto(id).length]),
    [
      [0, 0],
      [0, 1],
    ],
  )
})

test('a node makes way for what has come to its place, and for nothing that it lay on before', () => {
  const canvas = canvasOf({ one: tea, two: tea }, [])
  takeAway(canvas, ['one'])
  bringBack(canvas)
  // Both nodes lie at 0, 0 from the start. Lying on "two" was already so before the removal and is
  // no reason to move "one".
  assert.deepEqual(canvas.node('one')?.position, { x: 0, y: 0 })
  takeAway(canvas, ['one', 'two'])
  canvas.add({ nodes: [{ id: 'new', type: 'splitter', position: { x: 0, y: 0 }, data: {} }] })
  bringBack(canvas)
  const [one, two, added] = ['one', 'two', 'new'].map((id) => canvas.node(id)?.position)
  // Both have to move by the same distance, so that nodes removed together keep their arrangement.
  assert.deepEqual(one, two)
  assert.notDeepEqual(one, added)
})

test('work that is underway on removed nodes reaches them, and bringing them back orders nothing', async () => {
  const canvas = canvasOf({ prompt: tea, ink }, [chain('prompt', 'ink')])
  studio.holds = () => true
  const run = runChain(canvas, 'prompt')
  // The removal has to wait until the job is ordered. Before that point it would call the work
  // off, as the next test shows.
  await until(() => studio.jobs.length === 1)
  takeAway(
    canvas,
    canvas.nodes.map(({ id }) => id),
  )
  // The held job ends while its nodes are off the canvas, so its result has to reach the removed
  // output.
  finish(studio.jobs[0])
  await run
  bringBack(canvas)
  const [output] = outputs(canvas)
  assert(output?.type === 'output')
  assert.deepEqual([output.data.status, output.data.fileName], ['completed', 'job-1.png'])
  assert.deepEqual([dataOf<'prompt'>(canvas, 'prompt').isGenerating, canvas.isWorking], [false, false])
  // Its chain has ended there, and can be run from there.
  assert.deepEqual([studio.jobs.length, computeOnwardMetrics(canvas, output)], [1, { runs: 1, cents: 10 }])
})

test('an image that was called off by its removal says so when it comes back, and does not seem to be coming', async () => {
  for (const takesPrompt of [true, false]) {
    const canvas = canvasOf({ prompt: tea }, [])
    const run = runPrompt(canvas, 'prompt')
    // The second way works only because runPrompt puts its output on the canvas before it first
    // waits; otherwise there would be no id to remove.
    takeAway(canvas, takesPrompt ? ['prompt'] : outputs(canvas).map(({ id }) => id))
    // The prompt returns while its run is still pending, and the run must stay called off all the
    // same. In the other way the output returns only after the run has ended.
    if (takesPrompt) bringBack(canvas)
    await run
    if (!takesPrompt) bringBack(canvas)
    const [output] = outputs(canvas)
    assert(output?.type === 'output')
    assert.deepEqual([studio.jobs.length, output.data.status], [0, 'failed'])
    assert.match(output.data.error ?? '', /removed/)
  }
})

test('a result that was removed while the next step began with it does not offer that step again', async () => {
  const canvas = canvasOf({ prompt: tea, ink }, [chain('prompt', 'ink')])
  const takeFirst = () => takeAway(canvas, [outputs(canvas)[0]?.id ?? ''])
  // The refuse hook serves as a signal here. The prompt's own job has no files, so the first job
  // with files is the ink step, and its source is removed just as that step is being ordered.
  // Returning null lets the order go through.
  studio.refuse = ({ fileNames }) => {
    if (fileNames.length > 0) takeFirst()
    return null
  }
  await runChain(canvas, 'prompt')
  assert.equal(outputs(canvas).length, 1)
  bringBack(canvas)
  // The old order is restored, so the first output is again the prompt's. Its step onward was
  // already taken, hence null instead of a price.
  const [output] = outputs(canvas)
  assert(output?.type === 'output')
  assert.deepEqual([output.data.fileName, computeOnwardMetrics(canvas, output)], ['job-1.png', null])
})

test('pictures between two steps are kept for a removed node, and come back with the step that they came from', async () => {
  const canvas = await openedCanvas({ prompt: tea, glass, led, ink, other: glass }, [
    chain('prompt', 'glass'),
    chain('glass', 'led'),
    chain('glass', 'ink'),
  ])
  const shown = () => dataOf<'function'>(canvas, 'led').chainedRef
  await runChain(canvas, 'prompt')
  assert.equal(shown(), 'glass-job-1.png')
  // Each round removes one side of the line from glass to led, or both, and runs the chain without
  // it. In the first round glass makes a newer picture, yet led must come back with the one that
  // it had.
  for (const ids of [['led'], ['glass'], ['glass', 'led']]) {
    takeAway(canvas, ids)
    // Vue runs its pending watchers before this resolves, so reactions to the removal are over
    // when the chain starts.
    await nextTick()
    await runChain(canvas, 'prompt')
    bringBack(canvas)
    await nextTick()
    assert.equal(shown(), 'glass-job-1.png')
  }
  // That of the second run had no other place than the steps behind it.
  assert.deepEqual(studio.deleted, ['glass-job-3.png'])
  takeAway(canvas, ['glass'])
  await nextTick()
  const line = { source: 'other', sourceHandle: 'chain-out', target: 'led', targetHandle: 'image-in' }
  connect(canvas, line as Parameters<typeof connect>[1])
  await nextTick()
  // The old picture came from glass, so it must not be shown as if the newly connected step had
  // made it.
  assert.equal(shown(), null)
  await leaveCanvas(canvas)
})

test('scenes that are being suggested for a removed node are still on their way when it is back', async () => {
  const tasks = [{ key: 'look', kind: 'analysis', modelId: 'eye', label: { en: '', pl: '' } }]
  studio.recipes = [publishedRecipe('mockups', { analyzer: 'mockup-maker', tasks } as object)]
  await readRecipesAnew()
  const canvas = await openedCanvas({ mockups: ['function', { recipeId: 'mockups' }] }, [])
  const status = () => mockupStateOf(canvas.node('mockups') as NodeOf<'function'>)?.status
  const recipe = findRecipe('mockups')
  assert(recipe)
  const answer = Promise.withResolvers<void>()
  // The suggestion stays open until this promise is resolved, which leaves time to remove the node
  // and bring it back in between.
  studio.suggesting = answer.promise
  const analysis = analyzeMockupSource(canvas, 'mockups', recipe, 'a.png')
  takeAway(canvas, ['mockups'])
  await nextTick()
  bringBack(canvas)
  await nextTick()
  // Without this check in the middle, a state that was lost on removal and filled in again by the
  // answer would go unnoticed.
  assert.equal(status(), 'analyzing')
  answer.resolve()
  await analysis
  assert.equal(status(), 'ready')
  await leaveCanvas(canvas)
})
