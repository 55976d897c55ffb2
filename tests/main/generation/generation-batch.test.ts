/*
 * Tests what happens between an order for images and its records: which requests are refused,
 * which count as a repeat, and what is stored. startGenerationBatch answers at once with job ids
 * while the jobs go on, so each test that starts some waits for finishedRecords before it ends.
 * The image service answers with 503 throughout, since the answer and the record are what counts
 * here. Database, events and pause switch are shared by all tests, which is why prompts differ
 * from test to test and the switch is put back.
 */
import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, beforeEach, test } from 'node:test'
import sharp from 'sharp'
import { setCreativeStores } from '#main/generation/creative-stores.ts'
import { type PreparedBatchRequest, startGenerationBatch } from '#main/generation/generation-batch.ts'
import { deleteGeneratedImage } from '#main/generation/generation-board.ts'
import { prepareGenerationRequest } from '#main/generation/generation-request.ts'
import { readGeneratedImageRow, type GeneratedImageRow } from '#main/generation/generation-records.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { recordKnownBalance, setGenerationPaused } from '#main/spending/account/spend-guard.ts'
import {
  NATIVE_TRANSPARENT_DIRECTIVE,
  transparentBackgroundDirective,
} from '#shared/generation/key-colors.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { finishedRecords } from '../../support/generations.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const { openRouter, events, close } = await openSpendingStudio()
// The key is added before the first test, and the list of events is emptied before each one, so
// that a test sees just its own. void keeps the hook from returning the 0 of the assignment.
before(() => addOpenRouterKey(STAND_IN_KEY))
after(close)
beforeEach(() => void (events.length = 0))
// What comes back doesn't matter here.
openRouter.answer('POST /api/v1/images', { status: 503 })

/**
 * The spaces around the prompt are there on purpose: the record has to hold "A cat" without them.
 */
const REQUEST: PreparedBatchRequest = {
  prompt: ' A cat ',
  modelId: 'google/gemini-3.1-flash-image',
  aspectRatio: '1:1',
}

/**
 * The rows are read right after the start, before the jobs have ended, and show what the order
 * itself wrote. Waiting afterwards keeps jobs of one test from running into the next.
 */
async function startedRows(request: Partial<PreparedBatchRequest>): Promise<GeneratedImageRow[]> {
  const answer = startGenerationBatch({ ...REQUEST, ...request })
  assert.ok(answer.ok, answer.ok ? '' : answer.error)
  const rows = answer.jobIds.map((id) => readGeneratedImageRow(id)).filter((row) => row !== null)
  await finishedRecords(answer.jobIds)
  return rows
}

test('a request that cannot become images says why and leaves no record', async () => {
  // An empty prompt is refused even if a fullPrompt is there. A reference is judged by its name as
  // well: notes.txt is called invalid, while gone.png has a fitting name and is called missing.
  const cases: [Partial<PreparedBatchRequest>, string][] = [
    [{ prompt: '  ', fullPrompt: 'A cat' }, 'Prompt is required.'],
    [{ modelId: 7 as never }, 'Model is required.'],
    [{ aspectRatio: '' }, 'Aspect ratio is required.'],
    [{ referenceFileNames: ['gone.png'] }, 'Reference file not found: gone.png'],
    [{ referenceFileNames: ['notes.txt'] }, 'Invalid reference file: notes.txt'],
    [{ modelId: 'no/model' }, 'Model "no/model" is not in this device\'s catalogue.'],
  ]
  for (const [request, error] of cases) {
    const answer = startGenerationBatch({ ...REQUEST, ...request })
    assert.equal(answer.ok ? '' : answer.error, error)
  }
  // Drops whatever the refusals above may have sent, so that the list below belongs to the pause.
  events.length = 0
  setGenerationPaused(true)
  const paused = startGenerationBatch(REQUEST)
  // Switched back before the checks, so that a failing one doesn't leave the following tests
  // paused.
  setGenerationPaused(false)
  assert.deepEqual(paused, { ok: false, error: 'Generation is paused.', reason: 'paused' })
  assert.deepEqual(
    events.map(({ channel }) => channel),
    ['generation:guard-tripped'],
  )
})

test('an account that was topped up draws again at once', async () => {
  // The last known balance is zero, which would be out of date after a top-up. The order passes
  // once prepareGenerationRequest has been awaited; startGenerationBatch itself answers without
  // waiting for anything.
  recordKnownBalance({ usd: 0, of: 'account' })
  const answer = startGenerationBatch(await prepareGenerationRequest({ ...REQUEST, prompt: 'A paid cat' }))
  assert.ok(answer.ok, answer.ok ? '' : answer.error)
  await finishedRecords(answer.jobIds)
})

// The bounds are 1 and 8. Fractions are cut off, so 2.9 gives 2, and what isn't a number counts as
// 1. The count is part of the prompt, so that no order looks like a repeat of the one before.
test('the number of images is brought into its bounds', async () => {
  const cases: [unknown, number][] = [
    [0, 1],
    ['abc', 1],
    [undefined, 1],
    [2.9, 2],
    [20, 8],
    [-3, 1],
  ]
  for (const [count, expected] of cases) {
    const rows = await startedRows({ prompt: `Cats: ${String(count)}`, count: count as number })
    assert.equal(rows.length, expected, String(count))
    // All images of one order share one time of creation.
    assert.equal(new Set(rows.map((row) => row.created_at)).size, 1)
  }
})

// A list keeps its strings alone, so [7, null] is stored as "[]", and a string in place of a list
// gives "[]" too. The single values become null. None of this refuses the order.
test('optional fields of a wrong type count as left out', async () => {
  const [row] = await startedRows({
    prompt: 'A careless request',
    referenceFileNames: [7, null] as never,
    ownReferenceCount: '2' as never,
    brandIds: 'b' as never,
    promptBar: 'x' as never,
    styleId: null,
    quality: 3 as never,
    orchestrationId: 'c' as never,
  })
  assert.deepEqual(
    [row?.reference_file_names, row?.brand_ids, row?.prompt_bar, row?.quality, row?.orchestration_id],
    ['[]', '[]', null, null, null],
  )
  // null in place of the list mustn't count as a reference either, so no feature is noted.
  const [bare] = await startedRows({ prompt: 'A bare request', referenceFileNames: null as never })
  assert.equal(bare?.telemetry_features, '')
})

test('an order that failed at once can be given again at once, also when its failure was removed', async () => {
  // Once with the failed records still there, once with them deleted. The prompt contains the
  // flag, so that the second round doesn't meet the orders of the first.
  for (const remove of [false, true]) {
    const request = { ...REQUEST, prompt: `A cat, in spite of everything ${remove}`, count: 2 }
    const first = startGenerationBatch(request)
    assert.ok(first.ok)
    // The first order has to be over before it is given again; while it runs, the same order would
    // get the same jobs.
    await finishedRecords(first.jobIds)
    if (remove) for (const id of first.jobIds) assert.deepEqual(deleteGeneratedImage(id), { ok: true })
    const second = startGenerationBatch(request)
    assert.ok(second.ok)
    assert.equal(second.deduplicated, undefined)
    assert.notDeepEqual(second.jobIds, first.jobIds)
    await finishedRecords(second.jobIds)
  }
})

test('a double click gets the same images, anything different its own', async () => {
  const prompt = 'One cat, please'
  const first = startGenerationBatch({ ...REQUEST, prompt })
  // Nothing is awaited between the two orders, so the first is still running when the second
  // comes, and the second gets its job ids instead of new ones.
  const second = startGenerationBatch({ ...REQUEST, prompt })
  assert.ok(first.ok && second.ok)
  await finishedRecords(first.jobIds)
  assert.deepEqual(second, { ok: true, jobIds: first.jobIds, deduplicated: true })
  // Each entry changes one field of the order, and that alone must lead to another image.
  const variations: Partial<PreparedBatchRequest>[] = [
    { transparentBgColor: 'green' },
    { transparentBgColor: 'blue' },
    { transparentNative: true },
    { resolution: '2K' },
    { quality: 'high' },
    { orchestrationId: 3 },
    { brandIds: ['b'] },
    { count: 2 },
    { think: true },
    { repetition: 1 },
  ]
  for (const variation of variations) {
    const [row] = await startedRows({ prompt, ...variation })
    assert.notEqual(row?.id, first.jobIds[0], JSON.stringify(variation))
  }
})

// Both orders are the same to the letter. What differs is the content of pose-a.png, first black
// and then its negative, so the file name alone can't tell whether an order is a repeat.
test('a pose that was drawn anew under its name makes another image', async () => {
  const order = { prompt: 'A dancer', referenceFileNames: ['pose-a.png'] }
  const picture = sharp({ create: { width: 9, height: 9, channels: 3, background: '#000' } }).png()
  await writeGeneratedMediaFile('pose-a.png', await picture.toBuffer())
  const [first] = await startedRows(order)
  writeFileSync(join(getMediaDirectory(), 'pose-a.png'), await picture.negate().toBuffer())
  const [second] = await startedRows(order)
  assert.notEqual(first?.id, second?.id)
})

test('the model gets notes and background wishes, the record also what the user wrote', async () => {
  // With nothing to add to the prompt, full_prompt stays null.
  const [plain] = await startedRows({ prompt: ' A dog ' })
  assert.deepEqual([plain?.prompt, plain?.full_prompt, plain?.output_format], ['A dog', null, 'jpg'])
  const [keyed] = await startedRows({
    fullPrompt: 'A cat in oil',
    sceneNotes: '- Scene: dusk',
    transparentBgColor: 'orange',
    keyColorDecision: 'chosen',
  })
  // Three parts with a blank line between them: the prompt, the notes under a heading line, the
  // background. Orange isn't taken as a key colour, and magenta stands in for it both in the
  // directive and in the record.
  const [intro, notes, background] = keyed?.full_prompt?.split('\n\n') ?? []
  assert.deepEqual([intro, background], ['A cat in oil', transparentBackgroundDirective('magenta')])
  assert.match(notes ?? '', /^Scene notes[^\n]+\n- Scene: dusk$/)
  assert.deepEqual([keyed?.transparent_bg_color, keyed?.key_color_decision], ['magenta', 'chosen'])
  // Native transparency wins over a key colour that was sent along: the colour is dropped, and the
  // format becomes PNG, as JPEG has no transparency.
  const [native] = await startedRows({ transparentNative: true, transparentBgColor: 'green' })
  assert.equal(native?.full_prompt, `A cat\n\n${NATIVE_TRANSPARENT_DIRECTIVE}`)
  assert.deepEqual([native.transparent_bg_color, native.output_format], [null, 'png'])
})

test('a character brings its sheets along, and its refusal is the answer', async () => {
  const sheet = await sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  // The sheet has to exist, because an order with a missing reference file is refused.
  await writeGeneratedMediaFile('character-face-1.png', sheet)
  // The resolver may change the request, here by adding the sheet, or throw. Its message then
  // becomes the error of the answer, and nothing is thrown at the caller.
  setCreativeStores({
    resolveGenerationCharacter: (request) => {
      if (request.characterId === 'x') throw new Error('Character not found.')
      return { ...request, referenceFileNames: ['character-face-1.png'] }
    },
  })
  const [row] = await startedRows({ prompt: 'Ada in the rain' })
  assert.equal(row?.reference_file_names, '["character-face-1.png"]')
  assert.equal(row.telemetry_features, 'character')
  const refused = startGenerationBatch({ ...REQUEST, characterId: 'x' })
  assert.deepEqual(refused, { ok: false, error: 'Character not found.' })
})
