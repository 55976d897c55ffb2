/*
 * Runs image recipes against a shared studio object and checks what would be ordered and what
 * appears on the canvas. A recipe card and its images are planned first, with adminRecipeCard and
 * recipeImages, and runFunctionRecipe then turns that plan into jobs, which the studio records
 * with their files, model and request. The studio is reset before each test, and its table of
 * sizes decides the shapes that are taken from pictures. Outcomes are read from the recorded jobs,
 * the returned results and the output nodes.
 */
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { DRAWN_SIZES } from '#shared/canvas/node-sizes.ts'
import type { AdminRecipe } from '#shared/maker/admin-recipes.ts'
import { MODELS, model, publishedRecipe, resetStudio, studio } from '../../support/canvas-jobs.ts'
import { storedCanvas } from '../../support/stored-canvas.ts'

const { createLivingCanvas } = await import('#interface/canvas/living-canvas.ts')
const { adminRecipeCard } = await import('#interface/canvas/recipes/canvas-recipes.ts')
const { chosenScenes, freshMockupState } = await import('#interface/canvas/recipes/mockup-state.ts')
const { recipeImages } = await import('#interface/canvas/runner/recipe-plan.ts')
const { runFunctionRecipe } = await import('#interface/canvas/runner/recipe-run.ts')

beforeEach(() => {
  resetStudio()
  // A size of 1080 by 1350 is expected to give 4:5, and 1920 by 1080 to give 16:9. The fourth name
  // in REFS has no entry here, and its job falls back to 1:1.
  studio.sizes = { 'square.png': [1024, 1024], 'post.png': [1080, 1350], 'wide.png': [1920, 1080] }
})

const canvasOf = () => createLivingCanvas(storedCanvas({ ink: ['function', { recipeId: 'ink' }] }), MODELS)
const REFS = ['square.png', 'post.png', 'wide.png', 'unreadable.png']
const [CHEAP = null, FINE = null] = MODELS

test('each way of a recipe with its images gives the jobs, shapes and texts that it stands for', async () => {
  type Order = { refs?: string[]; scenes?: string[]; recipePromptExtra?: string; userPrompt?: string }
  type Expected = [refs: string[], aspectRatio: string, modelId: string, prompt: string][]
  // Scene b has no aspect ratio, so its job takes the shape of the source picture, 4:5 for
  // post.png, while scene a keeps its own 9:16.
  const options = [
    { id: 'a', slot: '', title: '', prompt: 'On a wall.', aspectRatio: '9:16' },
    { id: 'b', slot: '', title: '', prompt: 'In a hand.', aspectRatio: '' },
  ]
  // The outer spaces and the line break must not reach the request, where the texts are joined by
  // blank lines. The one-to-many case gets the same wishes, but its prompts hold only the recipe's
  // and the scene's text.
  const wishes = { recipePromptExtra: ' Thick. ', userPrompt: 'Blue.\n' }
  const cases: [recipe: Partial<AdminRecipe>, order: Order, expected: Expected][] = [
    [
      {},
      wishes,
      REFS.map((name, at) => [
        [name],
        ['1:1', '4:5', '16:9', '1:1'][at]!,
        'fine',
        'Make it ink.\n\nThick.\n\nBlue.',
      ]),
    ],
    [{ inputMode: 'combined' }, { refs: REFS.slice(1) }, [[REFS.slice(1), '4:5', 'fine', 'Make it ink.']]],
    [
      { inputMode: 'one-to-many' },
      { refs: ['post.png'], scenes: ['b', 'a'], ...wishes },
      [
        [['post.png'], '4:5', 'cheap', 'Make it ink.\n\nIn a hand.'],
        [['post.png'], '9:16', 'fine', 'Make it ink.\n\nOn a wall.'],
      ],
    ],
    [
      { inputMode: 'no-input', prompt: ' ' },
      { refs: [], userPrompt: 'A fox' },
      [[[], '1:1', 'fine', 'A fox']],
    ],
    [{ inputMode: 'combined' }, { refs: [] }, []],
    [{ inputMode: 'one-to-many' }, {}, []],
  ]
  for (const [more, { refs = REFS, scenes: selectedIds = [], ...texts }, expected] of cases) {
    // The hook before each test does not run between cases, so jobs of an earlier case would
    // otherwise be counted again.
    studio.jobs = []
    const canvas = canvasOf()
    const recipe = adminRecipeCard(publishedRecipe('ink', more))
    // The order of selectedIds counts: with b before a, scene b gets the cheap model on the next
    // line and a falls back to FINE. Without a selection the list has to stay empty, which is
    // expected to order nothing.
    const [first, ...others] = chosenScenes({ ...freshMockupState(), options, selectedIds }, recipe)
    const scenes = first ? [{ ...first, model: CHEAP }, ...others] : []
    const images = recipeImages(recipe, refs, FINE, scenes)
    const results = await runFunctionRecipe(canvas, 'ink', { recipe, images, ...texts })
    assert.deepEqual(
      studio.jobs.map(({ fileNames, modelId, request }) => [
        fileNames,
        request['aspectRatio'],
        modelId,
        request['prompt'],
      ]),
      expected,
    )
    assert.equal(results.filter(({ fileName }) => fileName).length, expected.length)
    assert.equal((canvas.node('ink') as NodeOf<'function'>).data.activeRuns ?? 0, 0)
  }
})

test('results have room for the shape that their model makes of the wanted one', async () => {
  const supportedParameters = { aspect_ratio: { values: ['1:1', '2:3'] } }
  const tall = { ...model('tall', 4), supportedParameters }
  const canvas = createLivingCanvas(storedCanvas({ ink: ['function', { recipeId: 'ink' }] }), [tall])
  const recipe = adminRecipeCard(publishedRecipe('ink', { inputMode: 'one-to-many' }))
  const scenes = ['a', 'b', 'c'].map((prompt) => ({ prompt, aspectRatio: '4:5' }))
  await runFunctionRecipe(canvas, 'ink', {
    recipe,
    images: recipeImages(recipe, ['post.png'], tall, scenes),
  })
  const rows = canvas.nodes.flatMap(({ type, position }) => (type === 'output' ? position.y : []))
  // The model offers only 1:1 and 2:3, so a wanted 4:5 is nearest to 2:3. At a width of 200 that
  // is a height of 300 instead of 250, and rows spaced for the wanted shape could overlap.
  const picture = (DRAWN_SIZES.output.width * 3) / 2
  assert.ok(Math.max(...rows) - Math.min(...rows) > picture, String(rows))
})

test('a drawing that no line brings is read as a picture too', async () => {
  const recipe = adminRecipeCard(publishedRecipe('ink'))
  await runFunctionRecipe(canvasOf(), 'ink', { recipe, images: recipeImages(recipe, ['mark.svg'], FINE) })
  assert.deepEqual(studio.jobs[0]?.fileNames, ['mark.jpg'])
})

test('what was refused or went wrong says so in its place, and the others go on', async () => {
  // A refusal is a message, with null for consent, whereas a failure is only true or false and
  // gets its text elsewhere.
  studio.refuse = ({ fileNames }) => (fileNames[0] === 'post.png' ? 'No credit.' : null)
  studio.fails = ({ fileNames }) => fileNames[0] === 'wide.png'
  const canvas = canvasOf()
  const recipe = adminRecipeCard(publishedRecipe('ink'))
  await runFunctionRecipe(canvas, 'ink', { recipe, images: recipeImages(recipe, REFS.slice(0, 3), FINE) })
  const outputs = canvas.nodes.flatMap((node) => (node.type === 'output' ? node.data : []))
  // The set makes the order of the outputs irrelevant, yet still counts them: each pair is a new
  // array, so equal pairs would not merge.
  assert.deepEqual(
    new Set(outputs.map(({ status, error }) => [status, error])),
    new Set([
      ['completed', null],
      ['failed', 'It went wrong.'],
      ['failed', 'No credit.'],
    ]),
  )
})

test('nobody pays for a node that was deleted while its images were looked at', async () => {
  const canvas = canvasOf()
  const recipe = adminRecipeCard(publishedRecipe('ink'))
  // The run is deliberately not awaited here, so that the node disappears while the run is still
  // pending.
  const run = runFunctionRecipe(canvas, 'ink', { recipe, images: recipeImages(recipe, REFS, FINE) })
  canvas.removeNodes(['ink'])
  assert.deepEqual([await run, studio.jobs], [[], []])
})
