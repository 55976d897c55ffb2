/*
 * Runs chains of connected canvas nodes and checks that the orders that reach `studio.jobs` match
 * the runs and cents computed beforehand. A test describes a canvas as named parts and connection
 * lines, lets `canvasOf` or `openCanvas` build it, and starts it with `runChain`, `launchNode` or,
 * from a finished or failed picture, `launchOnward`. The shared `studio` object steers what
 * happens to orders: `holds` keeps them open until `finish`, while `fails` and `refuse` make them
 * end badly. Since that object and the recipe lists outlive a single test, both are set anew
 * before each one. Expected file names such as `job-3.png` follow from the order in which jobs are
 * placed, so an extra order early in a test shifts the later names.
 */
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { nextTick } from 'vue'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import type { CustomRecipe } from '#shared/recipes/custom-recipes.ts'
import { finish, type Job, MODELS, publishedRecipe, resetStudio, studio } from '../../support/canvas-jobs.ts'
import { type CanvasParts, storedCanvas } from '../../support/stored-canvas.ts'
import { until } from '../../support/until.ts'

/**
 * Static imports are evaluated before the body of a module, so these awaited imports load the
 * canvas modules only after the support modules have run. Turned into static imports, they would
 * load in the order of the import list instead.
 */
const { createLivingCanvas } = await import('#interface/canvas/living-canvas.ts')
const { forgetCanvas, leaveCanvas, openCanvas } = await import('#interface/canvas/open-canvases.ts')
const { mockupStateOf } = await import('#interface/canvas/recipes/mockup-state.ts')
const { findRecipe, forgetRecipe, heardRecipe, readRecipesAnew } =
  await import('#interface/canvas/recipes/recipe-lists.ts')
const { computeOnwardMetrics, computeChainMetrics, computeShownLaunch } =
  await import('#interface/canvas/runner/chain-plan.ts')
const { mergePictures } = await import('#interface/canvas/rules/connections.ts')
const { recipeImages } = await import('#interface/canvas/runner/recipe-plan.ts')
const { runChain } = await import('#interface/canvas/runner/chain-run.ts')
const { launchOnward, launchNode } = await import('#interface/canvas/runner/launch.ts')

beforeEach(async () => {
  resetStudio()
  await publish('ink', 'wash')
})

/** What the canvas offers from now on, beside the built-in recipes. */
async function publish(...ids: string[]): Promise<void> {
  // The list is replaced and not added to, which is how a test withdraws a recipe:
  // `publish('wash')` leaves `ink` out.
  studio.recipes = ids.map((id) => publishedRecipe(id))
  await readRecipesAnew()
  // A timer fires only after the pending promise callbacks have run, so whatever reacts to the new
  // list in that way has settled before the test goes on.
  await new Promise((resolve) => setTimeout(resolve))
}

const ink: CanvasParts[string] = ['function', { recipeId: 'ink', inputMode: 'per-image' }]
/**
 * The settings node does nothing for the prompt until the `SETTINGS` line connects the two, so a
 * canvas that spreads these parts also lists that line. The keys `prompt` and `settings` are the
 * node ids that the lines refer to.
 */
const prompt = (numberOfRuns: number): CanvasParts => ({
  prompt: ['prompt', { prompt: 'Tea' }],
  settings: ['promptSettings', { model: 'cheap', numberOfRuns }],
})
const SETTINGS = 'settings.settings-out > prompt.settings-in'
/**
 * Each id is joined to the one before it: `ids.slice(1)` shifts the list by one, so `ids[at]` is
 * the predecessor of `id`. `chainOf('prompt', 'ink', 'up')` gives `prompt.chain-out >
 * ink.image-in` and `ink.chain-out > up.image-in`. A fork takes one call for each branch.
 */
const chainOf = (...ids: string[]) => ids.slice(1).map((id, at) => `${ids[at]}.chain-out > ${id}.image-in`)
const canvasOf = (parts: CanvasParts, lines: string[]) =>
  createLivingCanvas(storedCanvas(parts, lines), MODELS)
type Canvas = ReturnType<typeof canvasOf>

/**
 * The node is looked up at every call, so an assertion after a run reads the present data. The
 * cast isn't checked: an id of another kind of node would pass the compiler and fail only when its
 * data is read.
 */
const functionData = (canvas: Canvas, id: string) => (canvas.node(id) as NodeOf<'function'>).data
const outputsOf = (canvas: Canvas) =>
  canvas.nodes.flatMap((node) => (node.type === 'output' ? node.data : []))
/**
 * A job whose model isn't in `MODELS` counts as free instead of making the sum `NaN`. Surcharges
 * for reference pictures aren't part of this price, so the tests add them by hand.
 */
const priceOf = ({ modelId }: Job) => MODELS.find(({ id }) => id === modelId)?.estimatedPriceCents ?? 0
const ofModel = (id: string) => studio.jobs.filter(({ modelId }) => modelId === id)

test('a chain costs what was said before its launch', async () => {
  const canvas = canvasOf(
    {
      ...prompt(2),
      ink,
      own: ['image', { fileNames: ['own.png'] }],
      again: ['prompt', { prompt: 'At night' }],
      threefold: ['promptSettings', { model: 'cheap', numberOfRuns: 3 }],
      up: ['function', { recipeId: 'bundled-upscale', inputMode: 'per-image' }],
    },
    [
      SETTINGS,
      'own.image-out > ink.image-in',
      'threefold.settings-out > again.settings-in',
      ...chainOf('prompt', 'ink', 'again', 'up'),
    ],
  )
  // The figures are taken before the launch, because the comparison is between what a user is told
  // and what is then ordered. The run adds outputs to the same canvas, so figures taken afterwards
  // would describe another state.
  const { runs, cents } = computeChainMetrics(canvas, 'prompt')
  const shown = ['ink', 'again', 'up'].map((id) => computeShownLaunch(canvas, id).runs)
  await runChain(canvas, 'prompt')
  // Each of the two pictures, and the recipe's own picture beside it, goes on three times, and is enlarged.
  assert.deepEqual([runs, studio.jobs.length], [2 + 4 + 12 + 12, 30])
  // The prompt makes 2 pictures. Each goes through `ink` together with `own.png`, which gives 2 ×
  // 2 = 4 orders; `again` runs three times for each of those, 12 in all, and `up` enlarges each of
  // the 12. A node's shown launch is thus its share within the whole chain and not what it would
  // order alone.
  assert.deepEqual(shown, [4, 12, 12])
  // The four orders with references cost five cents more, as in the prompt box.
  assert.equal(cents, studio.jobs.reduce((sum, job) => sum + priceOf(job), 0) + 4 * 5)
  // Every order has its own output node, steps in the middle included, and the counter of active
  // runs has to be back at zero or the card would go on looking busy.
  assert.deepEqual([outputsOf(canvas).length, functionData(canvas, 'up').activeRuns], [30, 0])
})

// Two ways of lacking text are covered: a prompt that holds only a space, and a `no-input` recipe
// without a `userPrompt`. The blank `again` also takes `ink` behind it out of the count, which
// leaves the first prompt alone with 1 run at 4 cents.
test('a step that lacks its text counts nothing, costs nothing and ends its branch', async () => {
  studio.recipes = [publishedRecipe('ink'), publishedRecipe('logo', { inputMode: 'no-input' })]
  await readRecipesAnew()
  const canvas = canvasOf(
    { ...prompt(1), again: ['prompt', { prompt: ' ' }], ink, logo: ['function', { recipeId: 'logo' }] },
    [SETTINGS, ...chainOf('prompt', 'again', 'ink'), ...chainOf('prompt', 'logo')],
  )
  assert.deepEqual(computeChainMetrics(canvas, 'prompt'), { runs: 1, cents: 4 })
  await runChain(canvas, 'prompt')
  assert.equal(studio.jobs.length, 1)
  const again = canvas.node('again') as NodeOf<'prompt'>
  // With its text in place `again` counts, and so does `ink` behind it: 1 + 1 + 1 = 3. The logo
  // still has no text and adds nothing.
  canvas.updateNodeData(again, { prompt: 'At night' })
  assert.equal(computeChainMetrics(canvas, 'prompt').runs, 3)
})

test('a step begins when the one before has ended, once for each picture and target; a failure ends its own branch', async () => {
  const canvas = canvasOf({ ...prompt(3), ink, wash: ['function', { recipeId: 'wash' }] }, [
    SETTINGS,
    ...chainOf('prompt', 'ink'),
    ...chainOf('prompt', 'wash'),
  ])
  studio.holds = ({ id }) => id === 'job-3'
  studio.fails = ({ id }) => id === 'job-2'
  const run = runChain(canvas, 'prompt')
  // Two outputs are settled at this point, job 1 as completed and job 2 as failed, while job 3 is
  // held. That there are still only three jobs shows that a finished picture doesn't run ahead:
  // the next step waits for the whole run before it.
  await until(() => outputsOf(canvas).filter(({ status }) => status !== 'processing').length === 2)
  assert.equal(studio.jobs.length, 3)
  finish(studio.jobs[2])
  await run
  // The sets make the order of the parallel branches irrelevant, yet they don't hide a double
  // order: each array is an object of its own, so a repeated order would make the set larger. Two
  // surviving pictures times two targets make four entries.
  assert.deepEqual(
    new Set(ofModel('fine').map(({ request, fileNames }) => [request['recipeId'], ...fileNames])),
    new Set([
      ['ink', 'job-1.png'],
      ['wash', 'job-1.png'],
      ['ink', 'job-3.png'],
      ['wash', 'job-3.png'],
    ]),
  )
})

// The output node exists while its picture is still being made, so it can be deleted before
// anything has arrived. Job 1 still finishes, but its node is gone, and only `job-2.png` goes on
// to `ink`.
test('nothing is made of a picture that was deleted from the canvas', async () => {
  const canvas = canvasOf({ ...prompt(2), ink }, [SETTINGS, ...chainOf('prompt', 'ink')])
  studio.holds = ({ modelId }) => modelId === 'cheap'
  const run = runChain(canvas, 'prompt')
  await until(() => studio.jobs.length === 2)
  const coming = canvas.nodes.find(({ type }) => type === 'output')
  canvas.removeNodes([coming?.id ?? ''])
  // The loop goes over a copy, so that orders placed by the next step while it runs aren't
  // finished along with these two.
  for (const job of studio.jobs.slice()) finish(job)
  await run
  assert.deepEqual(
    ofModel('fine').map(({ fileNames }) => fileNames),
    [['job-2.png']],
  )
})

// Dropping a picture onto another removes its output node, just as deleting does, but here the
// picture lives on in `set`. The chain must tell the two cases apart: `job-1.png` goes on although
// its node has vanished before the run ended.
test('a picture that was dropped onto another one while its chain runs still goes on to the next step', async () => {
  const canvas = canvasOf({ ...prompt(2), ink, set: ['image', { fileNames: ['own.png'] }] }, [
    SETTINGS,
    ...chainOf('prompt', 'ink'),
  ])
  studio.holds = ({ id }) => id === 'job-2'
  const run = runChain(canvas, 'prompt')
  const arrived = () => canvas.nodes.find((node) => node.type === 'output' && node.data.fileName)
  await until(() => arrived() !== undefined)
  mergePictures(canvas, arrived()?.id ?? '', 'set')
  assert.equal(arrived(), undefined)
  finish(studio.jobs[1])
  await run
  assert.deepEqual(
    ofModel('fine').map(({ fileNames }) => fileNames),
    [['job-1.png'], ['job-2.png']],
  )
})

test('credit that ends in the middle leaves what was made, and a canvas at rest', async () => {
  const canvas = canvasOf({ ...prompt(3), ink, up: ['function', { recipeId: 'bundled-upscale' }] }, [
    SETTINGS,
    ...chainOf('prompt', 'ink', 'up'),
  ])
  // Jobs 1 to 3 are the prompt's pictures and jobs 4 to 6 the `ink` orders made of them. Refusing
  // 5 and 6 leaves one picture for the upscale step, hence two failures and a single enlargement.
  studio.refuse = ({ id }) => (id === 'job-5' || id === 'job-6' ? 'Insufficient credits.' : null)
  await runChain(canvas, 'prompt')
  const failures = outputsOf(canvas).flatMap(({ error }) => error ?? [])
  assert.deepEqual([failures.length, ofModel('upscale').length], [2, 1])
  assert.deepEqual([canvas.isWorking, functionData(canvas, 'ink').activeRuns], [false, 0])
})

test('a failed result is made again of its own picture, and its chain goes on at the price that was shown', async () => {
  const parts: CanvasParts = {
    ...prompt(1),
    glass: ['function', { recipeId: 'bundled-glass' }],
    ink,
    own: ['image', { fileNames: ['own.png'] }],
    again: ['prompt', { prompt: 'At night' }],
    twice: ['promptSettings', { model: 'cheap', numberOfRuns: 2 }],
  }
  const lines = [
    SETTINGS,
    'own.image-out > ink.image-in',
    'twice.settings-out > again.settings-in',
    ...chainOf('prompt', 'glass', 'ink', 'again'),
  ]
  // The first value names the input whose order is refused, the second the inputs of all orders
  // that the retry places. An empty string matches the prompt's own order, which has no files, so
  // the whole chain follows, `own.png` included. When `ink` fails on `glass-job-1.png`, only that
  // picture and its two follow-ups are ordered, since `own.png` has already been through. When a
  // run of the last prompt fails, nothing comes after it.
  const cases: [fails: string, made: string[]][] = [
    ['', ['', 'own.png', 'glass-job-2.png', 'job-3.png', 'job-3.png', 'job-4.png', 'job-4.png']],
    ['glass-job-1.png', ['glass-job-1.png', 'job-6.png', 'job-6.png']],
    ['job-2.png', ['job-2.png']],
  ]
  for (const [fails, made] of cases) {
    resetStudio()
    const canvas = canvasOf(parts, lines)
    let left = 1
    // The counter goes down only when the file names match, so exactly one matching order is
    // refused. Its retry passes, and so does the second run of the last prompt, which has the same
    // input.
    studio.refuse = ({ fileNames }) => (String(fileNames) === fails && left-- > 0 ? 'It went wrong.' : null)
    await runChain(canvas, 'prompt')
    const failed = canvas.nodes.find((node) => node.type === 'output' && node.data.status === 'failed')
    assert(failed?.type === 'output')
    const price = computeOnwardMetrics(canvas, failed)
    const before = studio.jobs.length
    // Launching twice at the same moment stands for a double click. The list of orders compared
    // below has room for one retry only, so the second call must find the work already taken.
    await Promise.all([launchOnward(canvas, failed), launchOnward(canvas, failed)])
    const jobs = studio.jobs.slice(before)
    // Both lists are sorted because parallel steps may place their orders in any sequence.
    // Repeated names stay in the lists, so the two runs on `job-3.png` are still checked as two.
    assert.deepEqual(jobs.map(({ fileNames }) => String(fileNames)).toSorted(), made.toSorted())
    // Each run of the last prompt has a reference, and costs five cents more.
    const references = jobs.filter(({ modelId }) => modelId === 'cheap').flatMap(({ fileNames }) => fileNames)
    // The surcharge is counted once for each distinct reference and not for each run, which is why
    // the names go through a set. In the first case five cheap orders cost 20, two fine ones 20
    // and two references 10, so 50 cents in all.
    const cents = jobs.reduce((sum, job) => sum + priceOf(job), 5 * new Set(references).size)
    // Only the first case contains `own.png`, and it is also the only one that passes through the
    // glass effect again. That effect counts as a run but places no order and costs nothing: 1
    // prompt + 1 glass + 2 ink + 4 again = 8 runs against 7 jobs.
    assert.deepEqual(price, { runs: jobs.length + (made.includes('own.png') ? 1 : 0), cents })
    // The retry fills the failed node itself, so the node the user clicked turns into the finished
    // picture.
    assert.deepEqual([failed.data.status, canvas.isWorking], ['completed', false])
  }
})

test('each kind of recipe buys what is said before, alone, in a chain, and again after a failure', async () => {
  const modes = { ink: 'per-image', collage: 'combined', logo: 'no-input' } as const
  const alone = [SETTINGS, 'own.image-out > it.image-in']
  const chained = [...alone, ...chainOf('prompt', 'it')]
  // Each row gives the recipe, its lines, the inputs of the orders it should place, and the order
  // that is refused once and then repeated. `per-image` recipes and the upscale order once for
  // each picture, `combined` puts all pictures into one order, and `no-input` likewise places a
  // single order with the pictures attached. In a chain the picture that arrives joins the node's
  // own ones.
  const cases: [recipeId: string, lines: string[], made: string[], again: string][] = [
    ['ink', alone, ['a.png', 'b.png'], 'a.png'],
    ['ink', chained, ['a.png', 'b.png', 'job-1.png'], 'a.png'],
    ['collage', alone, ['a.png,b.png'], 'a.png,b.png'],
    ['collage', chained, ['a.png,b.png,job-1.png'], 'a.png,b.png,job-1.png'],
    ['logo', alone, ['a.png,b.png'], 'a.png,b.png'],
    ['logo', chained, ['a.png,b.png,job-1.png'], 'a.png,b.png,job-1.png'],
    ['bundled-upscale', alone, ['a.png', 'b.png'], 'a.png'],
    ['bundled-upscale', chained, ['a.png', 'b.png', 'job-1.png'], 'a.png'],
  ]
  for (const [recipeId, lines, made, again] of cases) {
    resetStudio()
    studio.recipes = Object.entries(modes).map(([id, inputMode]) => publishedRecipe(id, { inputMode }))
    await readRecipesAnew()
    const canvas = canvasOf(
      {
        ...prompt(1),
        own: ['image', { fileNames: ['a.png', 'b.png'] }],
        it: ['function', { recipeId, userPrompt: 'Rye' }],
      },
      lines,
    )
    // The comparison is by identity, which works because the rows hold the very arrays declared
    // above. A row with a fresh copy of `alone` would be started from the prompt.
    const head = lines === alone ? 'it' : 'prompt'
    const bought = (jobs: Job[]) => ({
      runs: jobs.length,
      cents: jobs.reduce((sum, job) => sum + priceOf(job), 0),
    })
    let left = 1
    studio.refuse = ({ fileNames }) => (String(fileNames) === again && left-- > 0 ? 'It went wrong.' : null)
    const said = computeChainMetrics(canvas, head)
    await runChain(canvas, head)
    // Taking the jobs out with `splice` empties the studio's own list, so that after the retry it
    // holds the repeated order alone.
    const first = studio.jobs.splice(0)
    // The prompt's order has no files and becomes an empty string, which `|| []` drops. Only the
    // orders of the recipe under test are left to compare.
    assert.deepEqual(first.flatMap(({ fileNames }) => String(fileNames) || []).toSorted(), made)
    assert.deepEqual(bought(first), said)
    const failed = canvas.nodes.find((node) => node.type === 'output' && node.data.status === 'failed')
    assert(failed?.type === 'output')
    const saidAgain = computeOnwardMetrics(canvas, failed)
    await launchOnward(canvas, failed)
    assert.deepEqual(
      studio.jobs.map(({ fileNames }) => String(fileNames)),
      [again],
    )
    assert.deepEqual(bought(studio.jobs), saidAgain)
  }
})

// Two image nodes hold the same file, so the splitter hands the prompt two equal inputs and two
// orders are placed. A retry that searched by file name alone would match both; the expected price
// is one run at 4 cents and 5 for the reference, and the third job is the last.
test('a failed result of a picture that a splitter hands out twice is bought once', async () => {
  const canvas = canvasOf(
    {
      ...prompt(1),
      one: ['image', { fileNames: ['own.png'] }],
      same: ['image', { fileNames: ['own.png'] }],
      fan: ['splitter', {}],
    },
    [
      SETTINGS,
      'one.image-out > fan.split-in',
      'same.image-out > fan.split-in',
      'fan.split-out > prompt.image-in',
    ],
  )
  studio.refuse = ({ id }) => (id === 'job-1' ? 'It went wrong.' : null)
  await runChain(canvas, 'prompt')
  const failed = canvas.nodes.find((node) => node.type === 'output' && node.data.status === 'failed')
  assert(failed?.type === 'output')
  assert.deepEqual(computeOnwardMetrics(canvas, failed), { runs: 1, cents: 4 + 5 })
  await launchOnward(canvas, failed)
  assert.deepEqual([studio.jobs.length, failed.data.fileName], [3, 'job-3.png'])
})

// The offer is first checked to be one run, so the `null` afterwards is due to the removed
// picture. A combined order without its pictures would otherwise go out empty.
test('a failed result of pictures that were taken away since is not made again of none', async () => {
  studio.recipes = [publishedRecipe('collage', { inputMode: 'combined' })]
  await readRecipesAnew()
  const canvas = canvasOf(
    {
      collage: ['function', { recipeId: 'collage', inputMode: 'combined' }],
      own: ['image', { fileNames: ['own.png'] }],
    },
    ['own.image-out > collage.image-in'],
  )
  studio.refuse = () => 'It went wrong.'
  await runChain(canvas, 'collage')
  const failed = canvas.nodes.find(({ type }) => type === 'output')
  assert(failed?.type === 'output')
  assert.equal(computeOnwardMetrics(canvas, failed)?.runs, 1)
  canvas.removeNodes(['own'])
  assert.equal(computeOnwardMetrics(canvas, failed), null)
})

test('a failed result of a recipe that takes its pictures another way since is made again as it is now, or not at all', async () => {
  // A result that failed as one order of two pictures has no single picture to be repeated from
  // once the recipe works per image, so nothing is ordered. The other way round, the order for
  // `one.png` failed, and the recipe now takes both pictures together. The node keeps the old
  // `inputMode` in its data; the published recipe decides.
  const cases = [
    ['combined', 'per-image', null],
    ['per-image', 'combined', ['one.png', 'two.png']],
  ] as const
  for (const [before, now, made] of cases) {
    resetStudio()
    studio.recipes = [publishedRecipe('collage', { inputMode: before })]
    await readRecipesAnew()
    const canvas = canvasOf(
      {
        collage: ['function', { recipeId: 'collage', inputMode: before }],
        own: ['image', { fileNames: ['one.png', 'two.png'] }],
      },
      ['own.image-out > collage.image-in'],
    )
    studio.refuse = ({ id }) => (id === 'job-1' ? 'It went wrong.' : null)
    await runChain(canvas, 'collage')
    const failed = canvas.nodes.find((node) => node.type === 'output' && node.data.status === 'failed')
    assert(failed?.type === 'output')
    studio.recipes = [publishedRecipe('collage', { inputMode: now })]
    await readRecipesAnew()
    const ordered = studio.jobs.length
    await launchOnward(canvas, failed)
    const files = studio.jobs.slice(ordered).map(({ fileNames }) => fileNames)
    assert.deepEqual(files, made ? [made] : [])
  }
})

test('a step whose words are being enriched waits for the new ones', async () => {
  const canvas = canvasOf({ ...prompt(1), again: ['prompt', { prompt: 'At night' }] }, [
    SETTINGS,
    ...chainOf('prompt', 'again'),
  ])
  const again = canvas.node('again') as NodeOf<'prompt'>
  canvas.updateNodeData(again, { isEnriching: true })
  const run = runChain(canvas, 'prompt')
  await until(() => outputsOf(canvas)[0]?.status === 'completed')
  // The short pause gives a wrong order time to show up. Without it the count of one could be
  // right merely because the next step hadn't been reached yet.
  await new Promise((resolve) => setTimeout(resolve, 5))
  assert.equal(studio.jobs.length, 1)
  canvas.updateNodeData(again, { prompt: 'On a moonless night', isEnriching: false })
  await run
  assert.deepEqual(
    studio.jobs.map(({ request }) => request['prompt']),
    ['Tea', 'On a moonless night'],
  )
})

test('a picture of a large run that waits half an hour for its turn still comes, and its chain goes on', async (t) => {
  const canvas = canvasOf({ ...prompt(1), ink }, [SETTINGS, ...chainOf('prompt', 'ink')])
  studio.holds = ({ modelId }) => modelId === 'cheap'
  // Only `setTimeout` is mocked, so `setImmediate` still runs in real time and lets promise
  // callbacks finish. Each round needs this before the clock moves on, because a waiting loop sets
  // its next timer only after the last one has been handled. 360 rounds of 5 seconds make the half
  // hour.
  const moment = () => new Promise(setImmediate)
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const run = runChain(canvas, 'prompt')
  for (let seconds = 0; seconds < 1800; seconds += 5) {
    await moment()
    t.mock.timers.tick(5000)
  }
  await moment()
  // The real timers come back before the picture is released, as no one moves the mocked clock any
  // more and a timer set from here on would never fire.
  t.mock.timers.reset()
  finish(studio.jobs[0])
  await run
  assert.deepEqual(
    outputsOf(canvas).map(({ status }) => status),
    ['completed', 'completed'],
  )
})

test('a chain that was cut short goes on from each of its pictures, once', async () => {
  const lines = [SETTINGS, ...chainOf('prompt', 'ink')]
  const canvas = canvasOf({ ...prompt(2), ink }, lines)
  const line = canvas.edges.filter(({ target }) => target === 'ink')
  studio.holds = ({ modelId }) => modelId === 'cheap'
  const run = runChain(canvas, 'prompt')
  await until(() => studio.jobs.length === 2)
  // The line is cut while both pictures are on their way, so the run ends after the first step.
  // The edge objects are kept in `line`, so that the same connection can be put back later.
  canvas.removeEdges(line.map(({ id }) => id))
  for (const job of studio.jobs.slice()) finish(job)
  await run
  const pictures = canvas.nodes.flatMap((node) => (node.type === 'output' ? node : []))
  const prices = () => pictures.map((picture) => computeOnwardMetrics(canvas, picture))
  assert.deepEqual(prices(), [null, null])
  canvas.add({ edges: line })
  assert.deepEqual(
    prices(),
    pictures.map(() => ({ runs: 1, cents: 10 })),
  )
  await Promise.all(pictures.map((picture) => launchOnward(canvas, picture)))
  assert.deepEqual(
    ofModel('fine').map(({ fileNames }) => String(fileNames)),
    ['job-1.png', 'job-2.png'],
  )
  // Once a picture has gone on, it has nothing more to offer. This is what keeps a further click
  // from buying the same step again.
  assert.deepEqual(prices(), [null, null])
})

// The picture reaches `ink` by two ways: as a result of the prompt at the start of the chain, and
// over its own line. Counting both would give two runs and 20 cents.
test('a finished picture that is also wired into the next step goes through it once, for the price of one', async () => {
  const canvas = canvasOf(
    {
      ...prompt(1),
      one: [
        'output',
        { promptNodeId: 'prompt', status: 'completed', fileName: 'one.png', awaitsChain: true },
      ],
      ink,
    },
    [SETTINGS, ...chainOf('prompt', 'ink'), 'one.image-out > ink.image-in'],
  )
  const one = canvas.node('one') as NodeOf<'output'>
  assert.deepEqual(computeOnwardMetrics(canvas, one), { runs: 1, cents: 10 })
  await launchOnward(canvas, one)
  assert.deepEqual(
    studio.jobs.map(({ fileNames }) => fileNames),
    [['one.png']],
  )
})

test('a chain goes on in a document that was left, and ends with one that was deleted', async () => {
  const stored = storedCanvas({ ...prompt(1), ink }, [SETTINGS, ...chainOf('prompt', 'ink')])
  // The pairs are a document id and the number of orders expected in the end. Leaving alone lets
  // the chain go on to `ink`, which makes two; forgetting the canvas as well stops it after the
  // picture that was already ordered.
  for (const [id, orders] of [
    [1, 2],
    [2, 1],
  ] as const) {
    studio.jobs = []
    studio.holds = ({ modelId }) => modelId === 'cheap'
    studio.documents.set(id, { ...stored, id })
    const open = await openCanvas(id)
    assert(open.ok)
    const run = runChain(open.canvas, 'prompt')
    await until(() => studio.jobs.length === 1)
    await leaveCanvas(open.canvas)
    if (orders === 1) forgetCanvas(id)
    finish(studio.jobs[0])
    await run
    assert.equal(studio.jobs.length, orders)
  }
})

test('a withdrawn recipe ends the chain, costs nothing, and works again when it comes back', async () => {
  const node: CanvasParts[string] = [
    'function',
    { recipeId: 'ink', userPrompt: 'Blue', inputMode: 'per-image' },
  ]
  const canvas = canvasOf({ ...prompt(1), ink: node }, [SETTINGS, ...chainOf('prompt', 'ink')])
  const stored = functionData(canvas, 'ink')
  await publish('wash')
  // Without its recipe the `ink` step falls out of the count and only the prompt's 4 cents remain.
  // The node keeps its data, so once the recipe is published again the chain is back at 4 + 10 =
  // 14 cents.
  assert.deepEqual(computeChainMetrics(canvas, 'prompt'), { runs: 1, cents: 4 })
  await runChain(canvas, 'prompt')
  assert.deepEqual([studio.jobs.length, functionData(canvas, 'ink')], [1, stored])
  await publish('ink')
  assert.deepEqual(computeChainMetrics(canvas, 'prompt'), { runs: 2, cents: 14 })
})

test("a recipe of one's own that changes leaves all others as they are, or every card would be drawn anew", () => {
  const others = () => ['ink', 'bundled-upscale'].map(findRecipe)
  const before = others()
  heardRecipe({ id: 'own', name: 'Own', isEnabled: true, updatedAt: 1 } as CustomRecipe)
  assert.equal(findRecipe('own')?.title, 'Own')
  // The objects are compared by identity, since an equal copy would already count as a change. The
  // check for `undefined` matters too: two lookups that both found nothing would also be
  // identical.
  assert.ok(others().every((recipe, index) => recipe !== undefined && recipe === before[index]))
  forgetRecipe('own')
})

test('a picture between two steps lasts as long as a node needs it', async () => {
  const glass: CanvasParts[string] = ['function', { recipeId: 'bundled-glass' }]
  const dither: CanvasParts[string] = ['function', { recipeId: 'bundled-dither' }]
  const canvas = canvasOf(
    { ...prompt(1), glass, ink, dither, led: ['function', { recipeId: 'bundled-led' }] },
    [SETTINGS, ...chainOf('prompt', 'glass', 'ink'), ...chainOf('glass', 'dither', 'led')],
  )
  await runChain(canvas, 'prompt')
  assert.deepEqual(ofModel('fine')[0]?.fileNames, ['glass-job-1.png'])
  // Both are still shown: by the effect that got it, and by the one in which the way has ended.
  assert.deepEqual(studio.deleted, [])
  assert.equal(functionData(canvas, 'led').chainedRef, 'dither-glass-job-1.png')
  await runChain(canvas, 'prompt')
  assert.deepEqual(new Set(studio.deleted), new Set(['dither-glass-job-1.png', 'glass-job-1.png']))
  assert.equal(functionData(canvas, 'led')['rendering'] ?? 0, 0)
})

test('an effect forgets a picture that has been deleted since', async () => {
  studio.lost = ['gone.png']
  const led = (chainedRef: string): CanvasParts[string] => [
    'function',
    { recipeId: 'bundled-led', chainedRef },
  ]
  studio.documents.set(3, storedCanvas({ led: led('gone.png'), other: led('here.png') }, [], 3))
  const open = await openCanvas(3)
  assert(open.ok)
  // Opening doesn't wait for this check, so the test waits for the reference to be cleared. The
  // second effect shows that only the lost file is forgotten.
  await until(() => functionData(open.canvas, 'led').chainedRef === null)
  assert.equal(functionData(open.canvas, 'other').chainedRef, 'here.png')
})

test('scenes are suggested for one picture of a chain, and the user chooses', async () => {
  studio.recipes = [
    publishedRecipe('mockups', {
      inputMode: 'one-to-many',
      analyzer: 'mockup-maker',
      tasks: [{ key: 'analyzer', kind: 'analysis', modelId: 'eye', label: { en: 'Look', pl: 'Look' } }],
    }),
  ]
  await readRecipesAnew()
  const canvas = canvasOf({ ...prompt(3), mockups: ['function', { recipeId: 'mockups' }] }, [
    SETTINGS,
    ...chainOf('prompt', 'mockups'),
  ])
  await runChain(canvas, 'prompt')
  // Three pictures arrive at the mockup node, but only one analysis is ordered, and no mockup at
  // all: 3 + 1 = 4 jobs. The scenes have to be chosen before anything is made of them.
  assert.deepEqual([ofModel('analysis').length, studio.jobs.length], [1, 4])
})

test('scenes that were paid for stay until new ones are there, and the own scene stays with them', async () => {
  const tasks = [{ key: 'look', kind: 'analysis', modelId: 'eye', label: { en: '', pl: '' } }]
  studio.recipes = [publishedRecipe('mockups', { analyzer: 'mockup-maker', tasks } as object)]
  await readRecipesAnew()
  const recipeState = {
    kind: 'mockup-maker',
    status: 'ready',
    sourceFileName: 'old.png',
    options: [{ id: 'hero' }],
    selectedIds: ['hero'],
    customSelected: true,
    customText: 'On a ship',
  }
  const canvas = canvasOf({ ...prompt(1), mockups: ['function', { recipeId: 'mockups', recipeState }] }, [
    SETTINGS,
    ...chainOf('prompt', 'mockups'),
  ])
  const state = () => mockupStateOf(canvas.node('mockups') as NodeOf<'function'>)
  // Only the analysis is refused, so the prompt's picture still arrives. The old scenes, their
  // source and the selection must survive that failure; the second run succeeds and empties the
  // selection, while the user's own text stays.
  studio.refuse = ({ modelId }) => (modelId === 'analysis' ? 'The model is gone.' : null)
  await runChain(canvas, 'prompt')
  assert.deepEqual(
    [state()?.error, state()?.sourceFileName, state()?.selectedIds],
    ['The model is gone.', 'old.png', ['hero']],
  )
  studio.refuse = () => null
  await runChain(canvas, 'prompt')
  const { error, selectedIds, customText } = state() ?? {}
  assert.deepEqual([error, selectedIds, customText], [null, [], 'On a ship'])
})

test('damaged scenes of a mockup are read as far as they go', () => {
  const stateOf = (recipeState: unknown) =>
    mockupStateOf({ data: { recipeId: 'mockups', error: null, recipeState } })
  assert.equal(stateOf('text'), null)
  // Every field here is damaged in its own way. A wrong status falls back to `idle`, lists that
  // aren't arrays become empty, and text of another type becomes an empty string. Of the options
  // only the one with an id is kept, with its readable prompt.
  const state = stateOf({
    kind: 'mockup-maker',
    status: 5,
    options: [null, { id: 'hero', prompt: 'On a cup', slot: {} }, { title: 'No id' }],
    selectedIds: 'hero',
    earlier: {},
    customText: 7,
  })
  assert.deepEqual(
    [state?.status, state?.selectedIds, state?.earlier, state?.customText],
    ['idle', [], [], ''],
  )
  assert.deepEqual(state?.options, [{ id: 'hero', slot: '', title: '', prompt: 'On a cup', aspectRatio: '' }])
})

test('scenes come back with their picture when another one was only tried, and the own scene stays', async () => {
  studio.recipes = [publishedRecipe('mockups', { inputMode: 'one-to-many', analyzer: 'mockup-maker' })]
  await readRecipesAnew()
  const scenes = { sourceFileName: 'a.png', options: [{ id: 'hero' }], selectedIds: ['hero'] }
  const own = { ...scenes, customText: 'On a ship' }
  const parts: CanvasParts = {
    photo: ['image', { fileNames: ['a.png'] }],
    mockups: [
      'function',
      { recipeId: 'mockups', recipeState: { kind: 'mockup-maker', status: 'ready', ...own } },
    ],
  }
  studio.documents.set(5, storedCanvas(parts, ['photo.image-out > mockups.image-in'], 5))
  const opened = await openCanvas(5)
  assert(opened.ok)
  const { canvas } = opened
  const show = async (fileName: string) => {
    canvas.updateNodeData(canvas.node('photo') as NodeOf<'image'>, { fileName, fileNames: [fileName] })
    // The state follows the picture through Vue's reactivity, so it is read only after the pending
    // updates have run.
    await nextTick()
    const state = mockupStateOf(canvas.node('mockups') as NodeOf<'function'>)
    return [state?.status, state?.options.length, state?.selectedIds.length, state?.customText]
  }
  assert.deepEqual(await show('b.png'), ['idle', 0, 0, 'On a ship'])
  // A second foreign picture in a row is the harder case: the scenes of `a.png` must not be pushed
  // out by the empty state that `b.png` left behind.
  assert.deepEqual(await show('c.png'), ['idle', 0, 0, 'On a ship'])
  assert.deepEqual(await show('a.png'), ['ready', 1, 1, 'On a ship'])
})

test('a logo in a chain is of the kind that its card says, and follows the picture that has arrived', async () => {
  studio.recipes = [publishedRecipe('logo', { inputMode: 'no-input' })]
  await readRecipesAnew()
  const logo: CanvasParts[string] = [
    'function',
    { recipeId: 'logo', logoType: 'wordmark', userPrompt: 'Rye' },
  ]
  const canvas = canvasOf({ ...prompt(1), logo }, [SETTINGS, ...chainOf('prompt', 'logo')])
  await runChain(canvas, 'prompt')
  const text = String(studio.jobs[1]?.request['prompt'])
  // The pattern fixes the sequence of the text: the recipe's own words, the kind of logo, the note
  // on the attached picture, and the user's text at the very end. `[^]+` also matches line breaks,
  // which a dot wouldn't.
  assert.match(text, /^Make it logo\.\n\nProduce a WORDMARK[^]+A reference image is attached[^]+\n\nRye$/)
})

test('scenes for a drawing stay when a run makes a picture of it', async () => {
  studio.recipes = [publishedRecipe('mockups', { inputMode: 'one-to-many', analyzer: 'mockup-maker' })]
  await readRecipesAnew()
  const scene = { id: 'hero', slot: 'hero', title: 'Wall', prompt: 'On a wall.', aspectRatio: '1:1' }
  const recipeState = { kind: 'mockup-maker', status: 'ready', sourceFileName: 'mark.svg', options: [scene] }
  const parts: CanvasParts = {
    mark: ['image', { fileNames: ['mark.svg'] }],
    mockups: ['function', { recipeId: 'mockups', recipeState }],
    copy: ['image', { fileNames: ['mark.svg'] }],
    others: ['function', { recipeId: 'mockups', recipeState }],
  }
  const lines = ['mark.image-out > mockups.image-in', 'copy.image-out > others.image-in']
  studio.documents.set(4, storedCanvas(parts, lines, 4))
  const open = await openCanvas(4)
  assert(open.ok)
  const images = recipeImages(findRecipe('mockups')!, ['mark.svg'], MODELS[1]!, [scene])
  await runChain(open.canvas, 'mockups', { images })
  assert.deepEqual(studio.jobs[0]?.fileNames, ['mark.jpg'])
  const stateOf = (id: string) => mockupStateOf(open.canvas.node(id) as NodeOf<'function'>)
  // The run orders with `mark.jpg` in place of the drawing, so the scenes have to take over the
  // new name as their source, or they would seem to belong to another picture. The second mockup
  // node has its own image node and must stay with `mark.svg`.
  await until(() => stateOf('mockups')?.sourceFileName === 'mark.jpg')
  assert.deepEqual(stateOf('mockups')?.options, [scene])
  assert.deepEqual([stateOf('others')?.sourceFileName, stateOf('others')?.options], ['mark.svg', [scene]])
})

test('only a large launch that costs something is asked about', async () => {
  const files = (count: number) => Array.from({ length: count }, (_, at) => `${at}.png`)
  const ten: CanvasParts[string] = ['image', { fileNames: files(10) }]
  const one: CanvasParts[string] = ['image', { fileNames: ['last.png'] }]
  const up: CanvasParts[string] = ['function', { recipeId: 'bundled-upscale' }]
  const wired = (id: string) => [`ten.image-out > ${id}.image-in`, `one.image-out > ${id}.image-in`]
  const fork = ['ink', 'also', 'third'].flatMap((id) => chainOf('prompt', id))
  const six = ['a', 'b', 'c', 'd', 'e', 'f']
  // Ten pictures pass without a question and eleven are asked about, but eleven enlargements
  // aren't. In a chain, 4 + 4 + 4 = 12 orders pass, and a third branch makes 16 at 4 × 4 + 12 × 10
  // = 136 cents, which is asked about. The length of a chain counts as well: six steps in a row
  // raise the question with only six orders.
  const cases: [parts: CanvasParts, lines: string[], head: string, asked: object[]][] = [
    [{ ink, ten }, wired('ink').slice(0, 1), 'ink', []],
    [{ ink, ten, one }, wired('ink'), 'ink', [{ count: 11, cents: 110, chain: false }]],
    [{ up, ten, one }, wired('up'), 'up', []],
    [{ ...prompt(4), ink, also: ink }, [SETTINGS, ...fork.slice(0, 2)], 'prompt', []],
    [
      { ...prompt(4), ink, also: ink, third: ink },
      [SETTINGS, ...fork],
      'prompt',
      [{ count: 16, cents: 136, chain: true }],
    ],
    [
      Object.fromEntries(six.map((id) => [id, ink])),
      chainOf(...six),
      'a',
      [{ count: 6, cents: 60, chain: true }],
    ],
  ]
  studio.answers = () => false
  for (const [parts, lines, head, asked] of cases) {
    studio.jobs = []
    studio.asked = []
    let launches = 0
    await launchNode(canvasOf(parts, lines), head, () => (launches += 1))
    assert.deepEqual(studio.asked, asked)
    // The answer is always no, so a launch that was asked about must neither call back nor order
    // anything, while one without a question does both.
    assert.deepEqual([launches, studio.jobs.length > 0], asked.length > 0 ? [0, false] : [1, true])
  }
})

test('a launch makes what was agreed to: new figures are asked about, and a second click does nothing', async () => {
  const parts: CanvasParts = {
    ...prompt(4),
    more: ['promptSettings', { model: 'fine', numberOfRuns: 4 }],
    last: ['promptSettings', { model: 'cheap', numberOfRuns: 4 }],
    both: ['splitter', {}],
  }
  const lines = ['settings', 'more', 'last'].map((id) => `${id}.settings-out > both.split-in`)
  const canvas = canvasOf(parts, [...lines, 'both.split-out > prompt.settings-in'])
  // The first question is for 4 + 4 + 4 runs at 16 + 40 + 16 = 72 cents. Answering it lowers the
  // fine runs to three, so the figures agreed to no longer hold and a second question follows with
  // 11 runs at 62. The second answer sets the same number again, nothing changes, and the launch
  // goes ahead.
  studio.answers = () => {
    // While the question stands open, one of the settings asks for less.
    canvas.updateNodeData(canvas.node('more') as NodeOf<'promptSettings'>, { numberOfRuns: 3 })
    return true
  }
  await Promise.all([1, 2].map(() => launchNode(canvas, 'prompt', () => {})))
  assert.deepEqual(studio.asked, [
    { count: 12, cents: 72, chain: false },
    { count: 11, cents: 62, chain: false },
  ])
  assert.equal(studio.jobs.length, 11)
})

test('a run waits for connected pictures, and buys nothing without one that fails', async () => {
  const coming: CanvasParts[string] = ['image', { fileNames: [] }]
  const made: CanvasParts[string] = ['output', { status: 'processing', imageId: 'job-0' }]
  const parts: CanvasParts = { ...prompt(1), ink, coming, made, fan: ['splitter', {}] }
  // Each row is tried with a picture that arrives and with one that fails. The prompt's 13 cents
  // are two runs at 4 and one surcharge of 5 for the launch; `ink` pays 2 × 10. In the failing
  // round `up.png` is there and could be used, yet nothing is ordered, since the run would lack a
  // connected picture.
  const cases: [head: string, lines: string[], ordered: string[][], asked: object[]][] = [
    ['prompt', ['made.image-out > prompt.image-in'], [['made.png']], []],
    // What the button couldn't tell yet is asked about.
    [
      'prompt',
      ['coming.image-out > fan.split-in', 'made.image-out > fan.split-in', 'fan.split-out > prompt.image-in'],
      [['up.png'], ['made.png']],
      [{ count: 2, cents: 13, chain: false }],
    ],
    [
      'ink',
      ['coming.image-out > ink.image-in', 'made.image-out > ink.image-in'],
      [['up.png'], ['made.png']],
      [{ count: 2, cents: 20, chain: false }],
    ],
  ]
  for (const hasFailed of [false, true]) {
    for (const [head, lines, ordered, asked] of cases) {
      studio.jobs = []
      studio.asked = []
      const canvas = canvasOf(parts, [SETTINGS, ...lines])
      const upload = canvas.node('coming') as NodeOf<'image'>
      const output = canvas.node('made') as NodeOf<'output'>
      canvas.updateNodeData(upload, { isUploading: true })
      const launch = launchNode(canvas, head, () => {})
      // Neither picture has arrived yet, and the pause leaves time for an order placed too early
      // to appear before the count is checked.
      await new Promise((resolve) => setTimeout(resolve, 5))
      assert.equal(studio.jobs.length, 0)
      canvas.updateNodeData(upload, { isUploading: false, fileNames: ['up.png'], fileName: 'up.png' })
      canvas.updateNodeData(
        output,
        hasFailed ? { status: 'failed', error: 'No.' } : { status: 'completed', fileName: 'made.png' },
      )
      await launch
      assert.deepEqual(
        studio.jobs.map(({ fileNames }) => fileNames),
        hasFailed ? [] : ordered,
      )
      assert.deepEqual(studio.asked, hasFailed ? [] : asked)
      const launched = canvas.node(head) as NodeOf<'prompt'> | NodeOf<'function'>
      // The error belongs on the node that was launched, as that is where the user waits for a
      // result. When all went well there may be no error text, and `?? false` turns that into a
      // plain no.
      assert.equal(launched.data.error?.startsWith('A connected image is not there') ?? false, hasFailed)
    }
  }
})

test('a run that waits makes what was written when it was launched, and nothing without a picture taken away', async () => {
  const made: CanvasParts[string] = ['output', { status: 'processing', imageId: 'job-0' }]
  for (const isTakenAway of [false, true]) {
    studio.jobs = []
    const canvas = canvasOf({ ...prompt(1), made }, [SETTINGS, 'made.image-out > prompt.image-in'])
    const launch = launchNode(canvas, 'prompt', () => {})
    // The second output is the place kept for the waiting run. Once it is there the launch has
    // begun, so the change to "Coffee" comes too late for it and the order still says "Tea".
    await until(() => outputsOf(canvas).length === 2)
    canvas.updateNodeData(canvas.node('prompt') as NodeOf<'prompt'>, { prompt: 'Coffee' })
    const output = canvas.node('made') as NodeOf<'output'>
    if (isTakenAway) canvas.removeNodes(['made'])
    else canvas.updateNodeData(output, { status: 'completed', fileName: 'made.png' })
    await launch
    assert.deepEqual(
      studio.jobs.map(({ request }) => request['prompt']),
      isTakenAway ? [] : ['Tea'],
    )
  }
})
