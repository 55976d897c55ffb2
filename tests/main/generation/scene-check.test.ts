/*
 * Tests the check that looks at a prompt together with its reference images and returns short
 * scene notes, or null when there is nothing to say. sceneNotesForGeneration sends one chat
 * request and remembers its promise, so a repeated or simultaneous start of the same picture
 * shares it. That memory outlives a test, while the list of requests is emptied before each one.
 * Tests that count requests therefore use prompts of their own. Character mentions are resolved
 * through the creative stores, which also stay set until a later test replaces them.
 */
import assert from 'node:assert/strict'
import { after, before, beforeEach, test } from 'node:test'
import sharp from 'sharp'
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { setCreativeStores } from '#main/generation/creative-stores.ts'
import { startGenerationBatch } from '#main/generation/generation-batch.ts'
import { prepareGenerationRequest } from '#main/generation/generation-request.ts'
import { remember, sceneNotesForGeneration } from '#main/generation/scene-check.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { CHAT_ROUTE, chatAnswer, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { assertRoomToThink, readChatRequest } from '../../support/chat-requests.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const { openRouter, close } = await openSpendingStudio()
after(close)
/**
 * Pictures differ in width alone, so the width that arrives tells which reference was sent.
 */
const imageOf = (width: number) =>
  sharp({ create: { width, height: 300, channels: 3, background: '#808080' } })
    .png()
    .toBuffer()
before(async () => {
  await addOpenRouterKey(STAND_IN_KEY)
  await writeGeneratedMediaFile('cat.png', await imageOf(900))
  await writeGeneratedMediaFile('lamp.png', await imageOf(300))
})
beforeEach(() => {
  openRouter.requests.length = 0
})

/**
 * The blanks around the prompt are there on purpose: the text sent to the model must come out
 * trimmed.
 */
const RAIN: GenerationBatchRequest = {
  prompt: ' The cat under the lamp in the rain ',
  modelId: 'bytedance/seedream-5',
  aspectRatio: '1:1',
  think: true,
  referenceFileNames: ['cat.png', 'lamp.png'],
  source: 'mcp',
}
const checks = () => openRouter.requestsTo(CHAT_ROUTE).map(readChatRequest)

test('the same picture started twice is checked once, with its references in order', async () => {
  // The reply has a title line and a star as its bullet. Both are tidied away, so the notes read
  // "- Scene: wet ground".
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('Scene notes:\n* Scene: wet ground'))
  // The second call begins before the first has its answer. Sharing has to work on the pending
  // promise, as a finished result does not exist yet.
  const notes = await Promise.all([sceneNotesForGeneration(RAIN), sceneNotesForGeneration(RAIN)])
  assert.deepEqual(notes, ['- Scene: wet ground', '- Scene: wet ground'])

  const [check, ...more] = checks()
  assert.equal(more.length, 0)
  assertRoomToThink(openRouter.requestsTo(CHAT_ROUTE)[0])
  assert.equal(
    check?.user,
    'User prompt:\nThe cat under the lamp in the rain\n\nReference images attached below, in order: Ref 1, Ref 2.',
  )
  // The images travel as data URLs, so the part after the comma is decoded and measured. The 900
  // pixel cat arrives at 768 and the 300 pixel lamp keeps its size, which also proves the order.
  const sizes = check?.images.map(async (url) => {
    const { width } = await sharp(Buffer.from(url.split(',')[1] ?? '', 'base64')).metadata()
    return width
  })
  assert.deepEqual(await Promise.all(sizes ?? []), [768, 300])
  const row = getDatabase().prepare('SELECT source, status, reference_file_names FROM generated_images').get()
  // Strict deepEqual compares prototypes as well, so the row is first copied into a plain object.
  assert.deepEqual(
    { ...row },
    {
      source: 'mcp',
      status: 'completed',
      reference_file_names: '["cat.png","lamp.png"]',
    },
  )
})

test('of too many references the first ten are looked at', async () => {
  const referenceFileNames = Array.from({ length: 12 }, (_, index) => `view-${index + 1}.png`)
  for (const name of referenceFileNames) await writeGeneratedMediaFile(name, await imageOf(30))
  await sceneNotesForGeneration({ ...RAIN, prompt: 'The cat all round', referenceFileNames })
  // The $ makes sure that the list ends at Ref 10. Of the 12 files, view-11 and view-12 are
  // neither named nor attached.
  assert.match(checks()[0]?.user ?? '', /Ref 9, Ref 10\.$/)
  assert.equal(checks()[0]?.images.length, 10)
})

test('nothing is bought for an order that will be refused', async () => {
  // Eleven references are one more than an order may have. The check alone would cope by taking
  // ten, so preparing the request has to notice the coming refusal before it asks the model.
  const crowd = Array.from({ length: 11 }, (_, index) => `crowd-${index + 1}.png`)
  for (const name of crowd) await writeGeneratedMediaFile(name, await imageOf(30))
  const order = {
    ...RAIN,
    prompt: 'The cat in a crowd',
    referenceFileNames: crowd,
    transparentBgColor: 'auto',
  }
  const answer = startGenerationBatch(await prepareGenerationRequest(order))
  assert.deepEqual(answer, { ok: false, error: 'Maximum 10 reference images are allowed.' })
  assert.equal(openRouter.requests.length, 0)
})

test('a check that fails leaves no notes, and the next start tries again', async () => {
  const request = { ...RAIN, prompt: 'The cat in the snow' }
  // Three calls make two requests. The 500 gives null and is not remembered, so the second call
  // asks again. "NONE" also gives null but is a real answer, so the third call is served from
  // memory.
  openRouter.answerOnce(CHAT_ROUTE, { status: 500, body: {} })
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('NONE'))
  assert.equal(await sceneNotesForGeneration(request), null)
  assert.equal(await sceneNotesForGeneration(request), null)
  assert.equal(await sceneNotesForGeneration(request), null)
  assert.equal(checks().length, 2)
})

test('nothing is asked without the wish, a prompt or references', async () => {
  const cases = [
    { ...RAIN, think: false },
    { ...RAIN, prompt: ' ' },
    { ...RAIN, referenceFileNames: [] },
  ]
  for (const request of cases) assert.equal(await sceneNotesForGeneration(request), null)
  // The resolver throws here, yet the caller gets null: a scene with two characters ends the check
  // quietly and leaves the complaint to others.
  setCreativeStores({
    resolveGenerationCharacter: () => {
      throw new Error('Use one character per scene for now.')
    },
  })
  assert.equal(await sceneNotesForGeneration({ ...RAIN, prompt: '@Anna and @Jan' }), null)
  assert.equal(checks().length, 0)
})

test('a mentioned character alone gives references', async () => {
  // The order itself has no references. The resolver adds cat.png, and this happens before the
  // check decides whether there is anything to look at.
  setCreativeStores({
    resolveGenerationCharacter: (request) => ({ ...request, referenceFileNames: ['cat.png'] }),
  })
  assert.ok(await sceneNotesForGeneration({ ...RAIN, prompt: '@Anna at sea', referenceFileNames: [] }))
  assert.match(checks()[0]?.user ?? '', /in order: Ref 1\.$/)
})

test('old checks are forgotten, the earliest first', async () => {
  const request = { ...RAIN, prompt: '@Anna on ice' }
  await sceneNotesForGeneration(request)
  // Fifty newer entries are enough to push out the first one. The second call for the same request
  // therefore has to ask again, which makes two checks.
  for (let index = 0; index < 50; index += 1) remember(`other ${index}`, Promise.resolve(null))
  await sceneNotesForGeneration(request)
  assert.equal(checks().length, 2)
})
