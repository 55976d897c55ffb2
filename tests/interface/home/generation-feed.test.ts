/*
 * The feed on the home screen is run against a fake bridge that notes each order and lets the test
 * decide what becomes of it. An order returns two job ids, each gets a tile, and a settled event
 * makes the feed bring that tile up to date. Each test opens the feed in a scope of its own and
 * stops it at the end. The bridge and its records are shared by all tests, so what one leaves
 * behind has to be cleared or expected by the next.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { effectScope } from 'vue'
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'

const requests: GenerationBatchRequest[] = []
const settledListeners = new Set<(event: { id: string; status?: string }) => void>()
const records = new Map<string, Partial<GenerationRecord>>()

const appBridge = {
  getGenerationPaused: async () => ({ ok: true, paused: false }),
  setGenerationPaused: async (paused: boolean) => ({ ok: true, paused }),
  listAdminModels: async () => ({ ok: true, models: [{ id: 'maker/one', name: 'One' }] }),
  startGenerationBatch: async (request: GenerationBatchRequest) => {
    requests.push(request)
    // Each order gets the same two ids, so ordering twice also shows that tiles are not doubled.
    return { ok: true, jobIds: ['a', 'b'] }
  },
  getGeneration: async (id: string) => ({ ok: true, image: { id, prompt: 'A hill', ...records.get(id) } }),
  listGenerations: async () => ({
    ok: true,
    images: [{ id: 'old', status: 'completed', prompt: 'A lake', fileName: 'lake.jpg' }],
    hasMore: false,
  }),
  // Only a can be deleted. The refusal for b lets a test see that its tile stays.
  deleteGeneration: async (id: string) => (id === 'a' ? { ok: true } : { ok: false, error: 'Running.' }),
  onGenerationSettled: (listener: (event: { id: string; status?: string }) => void) => {
    settledListeners.add(listener)
    return () => settledListeners.delete(listener)
  },
}
Object.defineProperty(globalThis, 'window', { value: { appBridge } })
const { forgetDeletedImage } = await import('#interface/generation/seen-feed.ts')
const { useGenerationFeed } = await import('#interface/home/use-generation-feed.ts')
const { useGenerationKillSwitch } = await import('#interface/account/generation-pause.ts')

const batch: PromptSubmit = {
  prompt: 'A hill',
  enriched: false,
  ownReferenceCount: 0,
  modelId: 'maker/one',
  aspectRatio: '3:2',
  generations: 2,
  format: 'jpg',
  referenceFileNames: [],
  brandIds: [],
}
const settle = async (id: string, record: Partial<GenerationRecord>) => {
  // The record is stored before the event goes out, because the feed may read it as soon as it
  // hears of it.
  records.set(id, record)
  for (const listener of settledListeners) listener({ id, ...record })
  // Lets the reads that the event set off finish before the tiles are checked.
  await new Promise(setImmediate)
}

test('an order becomes one tile for each image, which follows its record', async () => {
  const scope = effectScope()
  const feed = scope.run(() => useGenerationFeed()) ?? assert.fail()
  const tiles = () => feed.blocks.value.map(({ id, generation }) => `${id} ${generation?.status}`)
  assert.deepEqual(await feed.enqueueGeneration(batch), { ok: true })
  // The repetition differs from order to order, so it is taken out before the rest is compared. An
  // empty list of references is not sent at all.
  const { repetition, ...request } = requests.pop() ?? assert.fail()
  assert.deepEqual(request, {
    prompt: 'A hill',
    enriched: false,
    ownReferenceCount: 0,
    modelId: 'maker/one',
    aspectRatio: '3:2',
    brandIds: [],
    count: 2,
    outputFormat: 'jpg',
  })
  assert.deepEqual(tiles(), ['a processing', 'b processing'])
  assert.equal(feed.blocks.value[0]?.generation?.modelName, 'One')

  // Whoever orders once more means other images. What is here already may be told of again.
  await feed.enqueueGeneration({ ...batch, transparentBgColor: 'auto' })
  const second = requests.pop()
  // A transparent background overrides the jpg of the batch.
  assert.equal(second?.outputFormat, 'png')
  assert.notEqual(second.repetition, repetition)
  feed.trackExternalRow({ id: 'b', status: 'processing' } as GenerationRecord)
  assert.deepEqual(tiles(), ['a processing', 'b processing'])

  await settle('a', { status: 'completed', fileName: 'gen-1.jpg' })
  await settle('b', { status: 'failed' })
  assert.deepEqual(tiles(), ['a completed', 'b failed'])
  assert.equal(feed.blocks.value[0]?.thumbSrc, '/app-media/thumb/gen-1.jpg')

  await feed.removeBlockById('a')
  await feed.removeBlockById('b')
  // The bridge refused to delete b, so its tile must not vanish.
  assert.deepEqual(tiles(), ['b failed'])
  // A new picture has taken its place.
  await settle('b', { status: 'dismissed' })
  assert.deepEqual(tiles(), [])
  scope.stop()
})

test('a picture that comes after all is shown: it was given up, or another was ordered in its place', async () => {
  const scope = effectScope()
  const feed = scope.run(() => useGenerationFeed()) ?? assert.fail()
  const tiles = () => feed.blocks.value.map(({ id, generation }) => `${id} ${generation?.status}`)
  // The first test left records for the same two ids, which would otherwise be merged into the
  // answers here.
  records.clear()
  await feed.enqueueGeneration(batch)
  // The next test expects this list to be empty, so the order above is removed.
  requests.length = 0
  for (const id of ['a', 'b']) await settle(id, { status: 'failed' })
  await settle('b', { status: 'dismissed' })
  // The picture of b returns although its tile was gone, and it takes its old place after a
  // although it comes first. An id that this feed never ordered gets no tile.
  for (const id of ['b', 'a', 'elsewhere']) await settle(id, { status: 'completed', fileName: `${id}.jpg` })
  assert.deepEqual(tiles(), ['a completed', 'b completed'])
  scope.stop()
})

test('while generations are paused nothing is ordered', async () => {
  const scope = effectScope()
  const feed = scope.run(() => useGenerationFeed()) ?? assert.fail()
  // The pause is set through another composable than the feed, so both must share it. The order is
  // then refused before it reaches the bridge.
  await useGenerationKillSwitch().setPaused(true)
  const answer = await feed.enqueueGeneration(batch)
  assert.deepEqual([answer, requests], [{ ok: false, error: 'Generations are paused.' }, []])
  scope.stop()
})

test('an image that is started elsewhere while the feed is loading stays in it', async () => {
  const scope = effectScope()
  const feed = scope.run(() => useGenerationFeed()) ?? assert.fail()
  // Not awaited yet, so that the new row arrives while the list is on its way. If loading simply
  // replaced the rows, it would be lost.
  const loading = feed.loadInitial()
  feed.trackExternalRow({ id: 'new', status: 'processing', prompt: 'A hill' } as GenerationRecord)
  await loading
  assert.deepEqual(
    feed.blocks.value.map(({ id }) => id),
    ['old', 'new'],
  )
  scope.stop()
})

test('the feed opens as it was left, without an image that has been deleted meanwhile', async () => {
  const visit = effectScope()
  const feed = visit.run(() => useGenerationFeed()) ?? assert.fail()
  await feed.loadInitial()
  feed.trackExternalRow({ id: 'new', status: 'completed', prompt: 'A hill' } as GenerationRecord)
  visit.stop()
  // The deleted image is known by its file name, which is that of the old row in the list.
  forgetDeletedImage('lake.jpg')
  const nextVisit = effectScope()
  // Nothing is loaded on this visit, so the tiles can only come from what the first one left.
  const { blocks } = nextVisit.run(() => useGenerationFeed()) ?? assert.fail()
  assert.deepEqual(
    blocks.value.map(({ id }) => id),
    ['new'],
  )
  nextVisit.stop()
})
