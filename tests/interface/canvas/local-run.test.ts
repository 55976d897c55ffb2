/*
 * Checks the queue in which pictures are enlarged: one at a time across all documents, with nodes
 * taking turns. The jobs wait in `studio.jobs` until a test finishes them, which makes the order
 * visible. The tests also cover stopping a node midway and a picture that is refused.
 */
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { finish, MODELS, resetStudio, studio } from '../../support/canvas-jobs.ts'
import { storedCanvas } from '../../support/stored-canvas.ts'
import { until } from '../../support/until.ts'

const { createLivingCanvas } = await import('#interface/canvas/living-canvas.ts')
const { builtInRecipes } = await import('#interface/canvas/recipes/canvas-recipes.ts')
const { cancelLocalRun, runUpscaleRecipe } = await import('#interface/canvas/runner/local-run.ts')

beforeEach(() => {
  resetStudio()
  // Jobs stay open until `finish` is called. The last test turns this off.
  studio.holds = () => true
})

const recipe = builtInRecipes().find(({ id }) => id === 'bundled-upscale')!
/**
 * Every document gets a node with the same id `up`, so two nodes can only be told apart by their
 * document.
 */
const canvasOf = () => createLivingCanvas(storedCanvas({ up: ['function', { recipeId: recipe.id }] }), MODELS)
type Canvas = ReturnType<typeof canvasOf>
const enlarge = (canvas: Canvas, ...refs: string[]) =>
  runUpscaleRecipe(canvas, 'up', { recipe, refs, scale: 4 })
const activeRuns = (canvas: Canvas) => (canvas.node('up') as NodeOf<'function'>).data.activeRuns
const taken = () => studio.jobs.flatMap(({ fileNames }) => fileNames)

/** Finishes one job after the other until so many have begun. */
async function work(count: number): Promise<void> {
  for (let done = 0; done < count; done += 1) {
    await until(() => studio.jobs.length > done)
    // Whoever wanted to begin at the same time would have.
    await new Promise((resolve) => setTimeout(resolve, 5))
    // The exact number shows that no second job began while one was open.
    assert.equal(studio.jobs.length, done + 1)
    finish(studio.jobs[done])
  }
}

test('nodes of all documents take turns picture by picture, however often a chain runs one of them', async () => {
  const [chained, other] = [canvasOf(), canvasOf()]
  // A step of a chain runs once for every picture that arrives, all at once.
  const runs = ['a1', 'a2', 'a3'].map((name) => enlarge(chained, name))
  runs.push(enlarge(other, 'b1', 'b2'))
  await work(5)
  await Promise.all(runs)
  // Three runs of one node count as one party in the queue. Taking turns by run would give a1, b1,
  // a2, a3, b2 instead.
  assert.deepEqual(taken(), ['a1', 'b1', 'a2', 'b2', 'a3'])
  assert.equal(studio.jobs[0]?.request['label'], 'upscaleNode.title ×4')
})

test('stopping lets the current picture finish, ends all runs of the node, and counts for none that comes later', async () => {
  const canvas = canvasOf()
  // Nothing is running yet, and this must not stop the runs that start afterwards.
  cancelLocalRun(canvas, 'up')
  const runs = [enlarge(canvas, 'a1', 'a2'), enlarge(canvas, 'b1')]
  await until(() => studio.jobs.length === 1)
  // Counts pictures and not runs: two from the first and one from the second.
  assert.equal(activeRuns(canvas), 3)
  cancelLocalRun(canvas, 'up')
  finish(studio.jobs[0])
  const results = await Promise.all(runs)
  // a1 was under way and is delivered. a2 is dropped from the first run, and the second run ends
  // with nothing.
  assert.deepEqual(
    results.map((list) => list.map(({ status }) => status)),
    [['completed'], []],
  )
  assert.deepEqual([taken(), activeRuns(canvas)], [['a1'], 0])
})

test('a refused picture holds up nobody', async () => {
  studio.holds = () => false
  studio.refuse = ({ fileNames }) => (fileNames[0] === 'a1' ? 'Invalid file name.' : null)
  const results = await enlarge(canvasOf(), 'a1', 'a2')
  assert.deepEqual(
    results.map(({ error }) => error),
    ['Invalid file name.', null],
  )
})
