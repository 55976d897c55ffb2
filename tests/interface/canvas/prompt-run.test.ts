/*
 * Runs prompt nodes against a fake bridge and looks at what is ordered, at what price, and where
 * the results end up. The bridge records every order, answers with a job id and later tells its
 * listeners that the job has settled, whereupon the image can be fetched. Variables such as
 * `refusals`, `outcome` and `finishJobs` steer those answers and are read at the time of each
 * call, so a test can set them after loading. The last tests deal with the texts of a prompt,
 * which are kept as an original, an enriched version and a list of earlier ones.
 */
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import type { Orchestration } from '#shared/canvas/canvas-document.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import { type CanvasParts, storedCanvas } from '../../support/stored-canvas.ts'

const model = (id: string, estimatedPriceCents: number | null, isEnabled = true) =>
  ({ id, name: id, estimatedPriceCents, isEnabled, supportedParameters: null }) as AdminModel
/**
 * Two models that can be ordered, one that is switched off and one without a price.
 */
const MODELS = [model('cheap', 4), model('fine', 10), model('off', 4, false), model('unpriced', null)]
/**
 * Anna has both pictures a character needs. Boris has none, so using him has to fail.
 */
const ANNA = { id: 'anna', name: 'Anna', current: { faceFileName: 'face.png', bodyFileName: 'body.png' } }
const BORIS = { id: 'boris', name: 'Boris', current: null }

/** What was ordered, and what the next orders answer instead of a job. */
let ordered: GenerationBatchRequest[] = []
/**
 * Error texts by model id. A model that isn't listed gets its job.
 */
let refusals: Record<string, string> = {}
let flattened: string[] = []
let outcome: 'completed' | 'failed' = 'completed'
/**
 * When false, jobs stay open until the test calls `settle` itself.
 */
let finishJobs = true
const listeners = new Set<(event: { id: string }) => void>()
const settle = (id: string) => {
  for (const listener of listeners) listener({ id })
}
let stored: Orchestration

const appBridge = {
  startGenerationBatch: async (request: GenerationBatchRequest) => {
    // Recorded before a refusal is looked up, so refused orders count in `ordered` too and use up
    // a job number.
    ordered.push(request)
    const error = refusals[request.modelId]
    if (error) return { ok: false, error }
    const id = `job-${ordered.length}`
    // Put off by a timer so that the caller has the job id in hand before the event for it
    // arrives.
    if (finishJobs) setTimeout(() => settle(id))
    return { ok: true, jobIds: [id] }
  },
  // Any id gets an image named after it, so `job-1` always ends up as `job-1.png`.
  getGeneration: async (id: string) => ({
    ok: true,
    image: {
      id,
      status: outcome,
      fileName: `${id}.png`,
      outputFormat: 'jpg',
      aspectRatio: '1:1',
      error: null,
    },
  }),
  onGenerationSettled: (listener: (event: { id: string }) => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
  getGenerationPaused: async () => ({ ok: true, paused: false }),
  listCharacters: async () => ({ ok: true, characters: [ANNA, BORIS] }),
  getCharacter: async (id: string) => ({ ok: true, character: id === 'anna' ? ANNA : BORIS }),
  brandStyleEssence: async (id: string) =>
    id === 'gone'
      ? { ok: false, error: 'Brand not found.' }
      : { ok: true, essence: 'Warm', logoFileName: 'logo.png' },
  getStyle: async () => ({
    ok: true,
    style: { status: 'done', sheetFileName: 'sheet.png', directive: 'Ink', compositionHint: '', dna: null },
  }),
  flattenSvg: async (svg: string) => {
    flattened.push(svg)
    // Leaves time for a second run to ask for the same drawing while the first is still waiting.
    await new Promise((resolve) => setTimeout(resolve, 5))
    return svg === 'broken' ? { ok: false, error: 'Not an SVG.' } : { ok: true, fileName: `flat-${svg}.jpg` }
  },
  enrichPrompt: async (prompt: string) => ({ ok: true, enrichedPrompt: `Full brief: ${prompt}` }),
  getOpenRouterCredits: async () => ({ ok: false, error: '' }),
  getOrchestration: async () => ({ ok: true, orchestration: stored }),
  updateOrchestration: async () => ({ ok: true }),
  listAdminModels: async () => ({ ok: true, models: MODELS }),
  mediaFileExists: async () => ({ exists: false }),
}
// Bridge and `fetch` have to be in place before the modules below are loaded.
Object.defineProperty(globalThis, 'window', { value: { appBridge, addEventListener: () => {} } })
// A drawing's content is its name without the ending.
globalThis.fetch = (async (address: string) =>
  new Response(decodeURIComponent(address.split('/').at(-1) ?? '').replace('.svg', ''))) as typeof fetch
const { createLivingCanvas } = await import('#interface/canvas/living-canvas.ts')
const { leaveCanvas, openCanvas } = await import('#interface/canvas/open-canvases.ts')
const { runPrompt } = await import('#interface/canvas/runner/prompt-run.ts')
const { enrichPromptNode } = await import('#interface/canvas/runner/prompt-enrichment.ts')
const { chosenVersions } = await import('#interface/canvas/runner/prompt-versions.ts')
const { captureRegistry } = await import('#interface/canvas/runner/capture-registry.ts')
const { computePnCostCents, computePnRuns } = await import('#interface/canvas/runner/run-plan.ts')

beforeEach(() => {
  ordered = []
  refusals = {}
  flattened = []
  outcome = 'completed'
  finishJobs = true
})

/**
 * A document that isn't registered with `openCanvas`, with the models already known.
 */
const canvasOf = (...given: Parameters<typeof storedCanvas>) =>
  createLivingCanvas(storedCanvas(...given), MODELS)
type Canvas = ReturnType<typeof canvasOf>
/**
 * Looks the data up on each call, because an update gives the node new data and a kept reference
 * would show the old.
 */
const promptOf = (canvas: Canvas) => (canvas.node('prompt') as NodeOf<'prompt'>).data
const choose = (canvas: Canvas, version: { text: string; enriched: boolean }) =>
  canvas.updateNodeData(canvas.node('prompt') as NodeOf<'prompt'>, chosenVersions(promptOf(canvas), version))
/**
 * Other nodes give an empty list, which `flatMap` drops.
 */
const outputsOf = (canvas: Canvas) =>
  canvas.nodes.flatMap((node) => (node.type === 'output' ? node.data : []))

test('every settings entry, repetition and picture gives an image of its own, at the price shown before', async () => {
  const canvas = canvasOf(
    {
      prompt: ['prompt', { prompt: 'Tea' }],
      twice: ['promptSettings', { model: 'cheap', numberOfRuns: 2 }],
      again: ['promptSettings', { model: 'cheap', numberOfRuns: 1 }],
      once: ['promptSettings', { model: 'fine', aspectRatio: '16:9' }],
      off: ['promptSettings', { model: 'off' }],
      unpriced: ['promptSettings', { model: 'unpriced' }],
      settings: ['splitter', {}],
      fan: ['splitter', {}],
      images: ['image', { fileNames: ['a.png', 'b.png', 'c.png'] }],
    },
    [
      'twice.settings-out > settings.split-in',
      'again.settings-out > settings.split-in',
      'once.settings-out > settings.split-in',
      'off.settings-out > settings.split-in',
      'unpriced.settings-out > settings.split-in',
      'settings.split-out > prompt.settings-in',
      'images.image-out > fan.split-in',
      'fan.split-out > prompt.image-in',
    ],
  )
  // For each picture there are 2 + 1 + 1 = 4 runs, and the splitter hands out three pictures one
  // by one, so 12. The switched-off and the unpriced model add nothing.
  assert.deepEqual([computePnRuns(canvas, 'prompt'), computePnCostCents(canvas, 'prompt')], [12, 71])
  const run = runPrompt(canvas, 'prompt')
  // Looked at before anything is awaited: the cards and the flag are there as soon as the run is
  // called.
  assert.deepEqual([outputsOf(canvas).length, promptOf(canvas).isGenerating], [12, true])
  const results = await run
  assert.equal(new Set(results.map(({ fileName }) => fileName)).size, 12)
  // The same once more, a moment later.
  await runPrompt(canvas, 'prompt')
  // No two orders are alike, neither repetitions of the same settings nor the first run and the
  // second.
  assert.equal(new Set(ordered.map((request) => JSON.stringify(request))).size, 24)
  // Three of the four runs for each picture use `cheap`, which makes 3 × 3 pictures × 2 rounds =
  // 18.
  assert.equal(ordered.filter(({ modelId }) => modelId === 'cheap').length, 18)
  assert(outputsOf(canvas).every(({ status, fileName }) => status === 'completed' && fileName))
  assert.equal(promptOf(canvas).isGenerating, false)
})

test('a canvas names the price that the prompt box names for the same order', () => {
  const resolution = { values: ['1K', '2K', '4K'] }
  const sharp = { ...model('sharp', 8), resolution: '1K', supportedParameters: { resolution } }
  // Without settings or references of their own the defaults cost 12 cents. A wired picture raises
  // that to 17, whether it is there or still being made, and an image node without files leaves it
  // at 12. At 4K two runs come to 36, so 18 each.
  const cases: { settings?: object; references?: CanvasParts; cents: number }[] = [
    { cents: 12 },
    { settings: { resolution: '4K', numberOfRuns: 2 }, cents: 36 },
    { references: { seen: ['image', { fileNames: ['a.png'] }] }, cents: 17 },
    // The price doesn't change when it arrives.
    { references: { seen: ['output', { status: 'processing', imageId: 'job' }] }, cents: 17 },
    { references: { seen: ['image', { fileNames: [] }] }, cents: 12 },
    {
      settings: { think: true, numberOfRuns: 3 },
      references: { seen: ['function', { recipeId: 'bundled-style', styleId: 'noir' }] },
      cents: 42,
    },
  ]
  // The line for references is only drawn if the case has any, since `seen` doesn't exist
  // otherwise.
  for (const { settings, references = {}, cents } of cases) {
    const document = storedCanvas(
      {
        prompt: ['prompt', { prompt: 'Tea' }],
        own: ['promptSettings', { model: 'sharp', ...settings }],
        ...references,
      },
      [
        'own.settings-out > prompt.settings-in',
        ...(references['seen'] ? ['seen.image-out > prompt.image-in'] : []),
      ],
    )
    assert.equal(computePnCostCents(createLivingCanvas(document, [sharp]), 'prompt'), cents)
  }
})

test('references, their numbers and the texts about them agree', async () => {
  const canvas = canvasOf(
    {
      prompt: ['prompt', { prompt: 'Tea at dawn' }],
      anna: ['function', { recipeId: 'bundled-character', characterId: 'anna' }],
      brand: ['function', { recipeId: 'bundled-brand', brandId: 'b', brandLogo: true }],
      style: ['function', { recipeId: 'bundled-style', styleId: 's' }],
      pose: ['function', { recipeId: 'bundled-reposer' }],
      // The style's sheet is also wired in as a picture.
      images: ['image', { fileNames: ['sheet.png', 'pot.png', 'cup.png'] }],
    },
    ['images.image-out > prompt.image-in'].concat(
      ['style', 'pose', 'brand', 'anna'].map((id) => `${id}.function-out > prompt.image-in`),
    ),
  )
  // Stands in for the drawn figure that a visible node would supply. It has to be registered under
  // the node's id before the run starts.
  captureRegistry.register('pose', async () => ({
    fileName: 'pose.png',
    mode: 'person',
    description: 'Sitting.',
  }))
  await runPrompt(canvas, 'prompt')
  // The registry is shared by all tests here, so a capture left behind would reach the later ones
  // that use a node `pose`.
  captureRegistry.unregister('pose')

  const [request] = ordered
  assert(request?.fullPrompt)
  // The order goes by kind and not by wiring: character, logo, pictures, pose, style sheet. The
  // pictures were wired first and still come fourth. `sheet.png` arrives twice, as a picture and
  // as the style's sheet, but is sent once and in the last place.
  assert.deepEqual(request.referenceFileNames, [
    'face.png',
    'body.png',
    'logo.png',
    'pot.png',
    'cup.png',
    'pose.png',
    'sheet.png',
  ])
  const { ownReferenceCount, characterId, styleId, brandIds } = request
  assert.deepEqual([ownReferenceCount, characterId, styleId, brandIds], [3, 'anna', 's', ['b']])
  // The sections are separated by blank lines, and the first 30 characters are enough to tell them
  // apart. The pose text speaks of reference 6, which is where `pose.png` stands in the list
  // above.
  assert.deepEqual(
    request.fullPrompt.split('\n\n').map((part) => part.slice(0, 30)),
    [
      'Tea at dawn',
      'INPUT REFERENCES, in the order',
      'POSE — input reference 6, the ',
      'Warm',
      'The saved style decides techni',
      'STYLE REFERENCE: the last atta',
    ],
  )
  // Collects the lines that begin with a digit, up to the first colon. Their numbers have to match
  // the positions in `referenceFileNames`: 1 and 2 are face and body, 3 the logo, 4 and 5 pot and
  // cup, 6 the pose, 7 the sheet.
  assert.deepEqual(request.fullPrompt.match(/^\d.*?:/gm), [
    '1-2. Character sheets:',
    '3. Brand logo:',
    '4-5. Source images:',
    '6. Pose mannequin:',
    '7. Style sheet:',
  ])
})

test('a posed figure that was scrolled out of view still tells its pose', async () => {
  // No capture is registered in this test, so the description can only come from these stored
  // settings. `L` has to turn into LEFT in the text.
  const reposer = { mode: 'hand', hand: { side: 'L' } }
  const canvas = canvasOf(
    {
      prompt: ['prompt', { prompt: 'A cup' }],
      pose: ['function', { recipeId: 'bundled-reposer', reposer }],
    },
    ['pose.function-out > prompt.image-in'],
  )
  await runPrompt(canvas, 'prompt')
  // Nothing can be drawn here: the words count alone.
  assert.match(
    ordered[0]?.fullPrompt ?? '',
    /^A cup\n\nHAND POSE\. Place the subject .*\nThis is the subject's own LEFT hand\./,
  )
})

test('a pose whose picture could not be stored says so on its card, until it can be', async () => {
  const canvas = canvasOf(
    { prompt: ['prompt', { prompt: 'A dancer' }], pose: ['function', { recipeId: 'bundled-reposer' }] },
    ['pose.function-out > prompt.image-in'],
  )
  // Runs the prompt with a capture that has the given picture or failure, and returns the error
  // that is then on the pose node. The spread comes last so that it supplies the file name.
  const errorWith = async (picture: { fileName: string | null; failure?: string }) => {
    captureRegistry.register('pose', async () => ({ mode: 'person', description: 'Sitting.', ...picture }))
    await runPrompt(canvas, 'prompt')
    captureRegistry.unregister('pose')
    return (canvas.node('pose') as NodeOf<'function'>).data.error
  }
  assert.equal(await errorWith({ fileName: null, failure: 'The disk is full.' }), 'The disk is full.')
  // The failure didn't stop the order: the first request went out with the pose in words.
  assert.match(ordered[0]?.fullPrompt ?? '', /POSE\. Place the subject.*\nSitting\./)
  // The next capture that has a file takes the old error off the card.
  assert.equal(await errorWith({ fileName: 'pose.png' }), null)
})

test('somebody who is only named in the prompt counts as wired in', async () => {
  // The full stop right after the name must not become part of it.
  const images: CanvasParts[string] = ['image', { fileNames: ['pot.png'] }]
  const canvas = canvasOf({ prompt: ['prompt', { prompt: 'Tea with @Anna.' }], images }, [
    'images.image-out > prompt.image-in',
  ])
  await runPrompt(canvas, 'prompt')
  assert.deepEqual(
    [ordered[0]?.characterId, ordered[0]?.referenceFileNames],
    ['anna', ['face.png', 'body.png', 'pot.png']],
  )
  // Anna's two pictures take the first numbers although she has no node, and the wired one moves
  // to 3.
  assert.match(ordered[0]?.fullPrompt ?? '', /^1-2\. Character sheets.*\n3\. Source image:/m)
})

test('what is wrong with the context stops the run before anything is ordered', async () => {
  const anna: CanvasParts[string] = ['function', { recipeId: 'bundled-character', characterId: 'anna' }]
  // In the first case Anna is wired in and Boris is mentioned, which makes two characters. In the
  // second Boris is alone but has no pictures. In the third the bridge refuses the brand.
  const cases: [prompt: string, nodes: CanvasParts, error: RegExp][] = [
    ['With @Boris', { anna }, /^You can attach only one character/],
    ['With @Boris', {}, /^This character isn't ready/],
    ['Tea', { brand: ['function', { recipeId: 'bundled-brand', brandId: 'gone' }] }, /^Brand not found/],
  ]
  for (const [prompt, nodes, error] of cases) {
    const lines = Object.keys(nodes).map((id) => `${id}.function-out > prompt.image-in`)
    const canvas = canvasOf({ prompt: ['prompt', { prompt }], ...nodes }, lines)
    // A failure in the context gives an empty list of results and no rejection.
    assert.deepEqual(await runPrompt(canvas, 'prompt'), [])
    assert.match(promptOf(canvas).error ?? '', error)
    // One failed card stays behind and carries the same text as the prompt node.
    assert.deepEqual(
      outputsOf(canvas).map((output) => [output.status, output.error]),
      [['failed', promptOf(canvas).error]],
    )
    assert.deepEqual([promptOf(canvas).isGenerating, ordered.length], [false, 0])
  }
})

test('a drawing becomes a picture once, for all runs that need it', async () => {
  // `prompt` gets all three pictures in one order and `other` gets them one by one through the
  // splitter, so four orders are expected. The ending in capitals has to be recognised as a
  // drawing too.
  const canvas = canvasOf(
    {
      prompt: ['prompt', { prompt: 'Tea' }],
      other: ['prompt', { prompt: 'Coffee' }],
      fan: ['splitter', {}],
      images: ['image', { fileNames: ['pot.png', 'mark.SVG', 'cup.svg'] }],
    },
    [
      'images.image-out > prompt.image-in',
      'images.image-out > fan.split-in',
      'fan.split-out > other.image-in',
    ],
  )
  // Both runs start together and both need both drawings. Two conversions instead of four show
  // that they share the work.
  await Promise.all([runPrompt(canvas, 'prompt'), runPrompt(canvas, 'other')])
  assert.equal(flattened.length, 2)
  assert.deepEqual(
    ordered.map(({ referenceFileNames }) => referenceFileNames),
    [['pot.png', 'flat-mark.SVG.jpg', 'flat-cup.jpg'], ['pot.png'], ['flat-mark.SVG.jpg'], ['flat-cup.jpg']],
  )

  const broken = canvasOf(
    { prompt: ['prompt', { prompt: 'Tea' }], images: ['image', { fileNames: ['broken.svg'] }] },
    ['images.image-out > prompt.image-in'],
  )
  assert.deepEqual(await runPrompt(broken, 'prompt'), [])
  // The fault is reported on the image node, where the drawing lives, and the file stays in its
  // list.
  const { isUploading, uploadError, fileNames } = (broken.node('images') as NodeOf<'image'>).data
  assert.deepEqual([isUploading, uploadError, fileNames], [false, 'Not an SVG.', ['broken.svg']])
})

test('one refused image leaves the others alone, and a deleted one is not ordered', async () => {
  const canvas = canvasOf(
    {
      prompt: ['prompt', { prompt: 'Tea' }],
      cheap: ['promptSettings', { model: 'cheap', numberOfRuns: 2 }],
      fine: ['promptSettings', { model: 'fine' }],
      settings: ['splitter', {}],
    },
    [
      'cheap.settings-out > settings.split-in',
      'fine.settings-out > settings.split-in',
      'settings.split-out > prompt.settings-in',
    ],
  )
  // Only `fine` is refused, so of the three images the two of `cheap` could still be made.
  refusals = { fine: 'Too many images.' }
  const run = runPrompt(canvas, 'prompt')
  // The cards exist as soon as the run is called, so the first one can be removed before its order
  // goes out.
  const [first] = canvas.nodes.filter(({ type }) => type === 'output')
  canvas.removeNodes([first?.id ?? ''])
  const results = await run
  // One order for the remaining `cheap` image and the refused one for `fine`, which is recorded as
  // well.
  assert.equal(ordered.length, 2)
  // The removed image keeps its place in the results, so these still line up with the three that
  // were planned.
  assert.deepEqual(
    results.map(({ status, error }) => [status, error]),
    [
      ['failed', 'Nothing was ordered: a node was removed in the meantime.'],
      ['completed', null],
      ['failed', 'Too many images.'],
    ],
  )
})

test('without text nothing happens, without a usable model the node says so', async () => {
  // Nothing but spaces counts as no text.
  const blank = canvasOf({ prompt: ['prompt', { prompt: '  ' }] })
  assert.deepEqual(await runPrompt(blank, 'prompt'), [])
  const unusable = canvasOf(
    { prompt: ['prompt', { prompt: 'Tea' }], off: ['promptSettings', { model: 'off' }] },
    ['off.settings-out > prompt.settings-in'],
  )
  assert.deepEqual(await runPrompt(unusable, 'prompt'), [])
  // The node counts are the same as before, so neither case leaves an output card. The blank
  // prompt stays without an error, while the one without a usable model gets a message.
  assert.deepEqual(
    [promptOf(blank).error, promptOf(unusable).error, blank.nodes.length, unusable.nodes.length],
    [null, 'No settings connected (link a Prompt settings node)', 1, 2],
  )
})

test('settings that a splitter leads past the prompt are not replaced by those of the canvas', async () => {
  // The settings are wired to a splitter that ends in the prompt's picture port. Elsewhere in
  // these tests a prompt without any settings node still orders an image, but here the run has to
  // stop and say so.
  const strayed = canvasOf(
    {
      prompt: ['prompt', { prompt: 'Tea' }],
      fine: ['promptSettings', { model: 'fine' }],
      splitter: ['splitter', {}],
    },
    ['splitter.split-out > prompt.image-in', 'fine.settings-out > splitter.split-in'],
  )
  assert.equal(computePnRuns(strayed, 'prompt'), 0)
  assert.deepEqual(await runPrompt(strayed, 'prompt'), [])
  assert.match(promptOf(strayed).error ?? '', /^A splitter leads to the wrong port/)
  assert.equal(ordered.length, 0)
})

test('images arrive in a document that was left, and in one that is opened again later', async () => {
  // `before` is waiting for a job from an earlier session. Nobody runs it here, so opening the
  // document has to be enough for its image to be fetched.
  stored = storedCanvas({
    prompt: ['prompt', { prompt: 'Tea' }],
    before: [
      'output',
      { status: 'processing', imageId: 'job-before', model: 'cheap', promptNodeId: 'prompt' },
    ],
  })
  // Both jobs have to stay open until the document has been left.
  finishJobs = false
  const first = await openCanvas(7)
  assert(first.ok)
  const run = runPrompt(first.canvas, 'prompt')
  await leaveCanvas(first.canvas)
  // `settle` reaches only those who are listening at that moment, so the order for `job-1` needs
  // time to go out and be waited for.
  await new Promise((resolve) => setTimeout(resolve, 10))
  settle('job-1')
  settle('job-before')
  await run
  const again = await openCanvas(7)
  assert(again.ok && again.canvas === first.canvas)
  // The older card comes first, as it was in the document before the run added its own.
  assert.deepEqual(
    outputsOf(again.canvas).map(({ status, fileName }) => [status, fileName]),
    [
      ['completed', 'job-before.png'],
      ['completed', 'job-1.png'],
    ],
  )
})

test('pictures dropped onto a result that is still coming keep it company', async () => {
  const canvas = canvasOf({ prompt: ['prompt', { prompt: 'Tea' }] })
  const run = runPrompt(canvas, 'prompt')
  const output = canvas.nodes.find(({ type }) => type === 'output')
  assert(output)
  // Turns the card into an image node while its job is still running. The result then has to join
  // the picture already there and not replace it.
  canvas.convertNode(output, 'image', {
    role: null,
    sourceType: 'gallery',
    fileName: 'own.png',
    fileNames: ['own.png'],
    error: null,
  })
  await run
  const image = canvas.node(output.id)
  assert(image?.type === 'image')
  assert.deepEqual(image.data.fileNames, ['own.png', 'job-1.png'])
})

test('what was written on in one version of a prompt is there again after a look at the other', async () => {
  const canvas = canvasOf({ prompt: ['prompt', { prompt: 'Tea' }] })
  const node = canvas.node('prompt') as NodeOf<'prompt'>
  // Switches to the other version with the text the node remembers for it.
  const use = (enriched: boolean) => {
    const text = (enriched ? node.data.enrichedPrompt : node.data.originalPrompt) ?? ''
    choose(canvas, { text, enriched })
  }
  await enrichPromptNode(canvas, 'prompt')
  // An edit to the enriched version. It must survive the two switches that follow.
  canvas.updateNodeData(node, { prompt: 'Full brief: Tea, with milk' })
  use(false)
  assert.deepEqual([promptOf(canvas).prompt, promptOf(canvas).enriched], ['Tea', false])
  canvas.updateNodeData(node, { prompt: 'Green tea' })
  use(true)
  assert.equal(promptOf(canvas).prompt, 'Full brief: Tea, with milk')
  // The change made to the original while it was shown has been kept as well.
  assert.equal(promptOf(canvas).originalPrompt, 'Green tea')

  // The enriched text was edited, so it now counts as an original of its own. It takes the place
  // of `Green tea`, which moves to the earlier prompts.
  await enrichPromptNode(canvas, 'prompt')
  assert.equal(promptOf(canvas).originalPrompt, 'Full brief: Tea, with milk')
  assert.deepEqual(promptOf(canvas).earlierPrompts, ['Green tea'])
})

test('no words of the user are lost when the other version is enriched anew, or one is taken back', async () => {
  const canvas = canvasOf({ prompt: ['prompt', { prompt: 'Tea' }] })
  const node = canvas.node('prompt') as NodeOf<'prompt'>
  await enrichPromptNode(canvas, 'prompt')
  canvas.updateNodeData(node, { prompt: 'My own brief' })
  choose(canvas, { text: 'Tea', enriched: false })
  // Writes a new enriched version over the one that the user had edited, so `My own brief` has to
  // be saved from being overwritten.
  await enrichPromptNode(canvas, 'prompt')
  assert.deepEqual(promptOf(canvas).earlierPrompts, ['My own brief'])

  // Leaves the enriched version untouched since it was made, so that text isn't added to the
  // earlier prompts.
  choose(canvas, { text: 'Tea', enriched: false })
  canvas.updateNodeData(node, { prompt: 'Coffee' })
  // Goes back to `Tea` while `Coffee` stands in the field. `Coffee` moves to the front of the
  // list, as the newest comes first.
  choose(canvas, { text: 'Tea', enriched: false })
  assert.deepEqual(promptOf(canvas).earlierPrompts, ['Coffee', 'My own brief'])
  choose(canvas, { text: 'My own brief', enriched: false })
  const { prompt, originalPrompt, earlierPrompts } = promptOf(canvas)
  assert.deepEqual([prompt, originalPrompt], ['My own brief', 'My own brief'])
  // Taking an earlier text back pushes out the original `Tea`, which goes to the front. The text
  // taken back keeps its entry.
  assert.deepEqual(earlierPrompts, ['Tea', 'Coffee', 'My own brief'])
})

test('enriching twice keeps the first original, and takes an edited text as a new one', async () => {
  const canvas = canvasOf({ prompt: ['prompt', { prompt: 'Tea' }] })
  const node = canvas.node('prompt') as NodeOf<'prompt'>
  const versions = () => [promptOf(canvas).originalPrompt, promptOf(canvas).prompt]
  await enrichPromptNode(canvas, 'prompt')
  assert.deepEqual(versions(), ['Tea', 'Full brief: Tea'])
  // The enriched text hasn't been edited, so it is enriched further while `Tea` remains the
  // original.
  await enrichPromptNode(canvas, 'prompt')
  assert.deepEqual(versions(), ['Tea', 'Full brief: Full brief: Tea'])
  canvas.updateNodeData(node, { prompt: 'Coffee' })
  // After an edit the text is the user's own again and becomes the new original.
  await enrichPromptNode(canvas, 'prompt')
  assert.deepEqual(versions(), ['Coffee', 'Full brief: Coffee'])
  // Who is mentioned stays in the picture.
  canvas.updateNodeData(node, { prompt: 'Tea with @character-Anna' })
  await enrichPromptNode(canvas, 'prompt')
  assert.equal(promptOf(canvas).prompt, 'Full brief: Tea with @Anna')
  assert.deepEqual([promptOf(canvas).enriched, promptOf(canvas).isEnriching], [true, false])
})
