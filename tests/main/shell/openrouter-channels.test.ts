import assert from 'node:assert/strict'
import { after, before, beforeEach, test } from 'node:test'
import { getDatabase } from '#main/core/database/database.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openBridge } from '../../support/bridge.ts'
import { finishedRecords } from '../../support/generations.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const CHAT = 'POST /api/v1/chat/completions'
const MODEL = 'anthropic/claude-haiku-4.5'

const { openRouter, events, close } = await openSpendingStudio()
const { bridge } = openBridge()
after(close)
before(() => bridge.addOpenRouterKey(STAND_IN_KEY))
beforeEach(() => {
  getDatabase().exec('DELETE FROM generated_images')
  openRouter.requests.length = 0
})

/**
 * Gives status and label of each log entry, the latest call first.
 */
async function loggedCalls() {
  const log = await bridge.listGenerationLog({})
  return log.ok ? log.entries.map(({ status, taskLabel }) => [status, taskLabel]) : []
}

test('a page may ask a model within limits, and each question ends in the log', async () => {
  const attachments = Array.from({ length: 12 }, () => ({ fileName: 'missing.png' }))
  // The unreadable file ends this question before the model is asked, yet it still gets a log
  // entry.
  const missing = await bridge.chatCompletion({ modelId: MODEL, user: 'Look', attachments })
  assert.match((!missing.ok && missing.error) || '', /Failed to read attachment "missing\.png"/)

  openRouter.answerOnce(CHAT, { body: { choices: [{ message: { content: ' Teal. ' } }] } })
  const log = { taskLabel: 'Colour' }
  // The spaces around the model id are dropped, and 99,999.5 tokens are cut to 32,000.
  const asked = { modelId: ` ${MODEL} `, user: ' Which colour? ', maxTokens: 99_999.5, log }
  assert.deepEqual(await bridge.chatCompletion(asked), { ok: true, content: 'Teal.' })
  assert.partialDeepStrictEqual(openRouter.requestsTo(CHAT)[0]?.json, { model: MODEL, max_tokens: 32_000 })

  // An answer without text counts as a failure, although the request itself went through.
  openRouter.answerOnce(CHAT, { body: { choices: [{ message: { content: '' } }] } })
  assert.deepEqual(await bridge.chatCompletion({ modelId: MODEL, user: 'Again' }), {
    ok: false,
    error: 'OpenRouter returned an empty response',
  })
  openRouter.answerOnce(CHAT, { status: 402, body: { error: { message: 'Insufficient credits' } } })
  const refused = await bridge.chatCompletion({ modelId: MODEL, user: 'Again' })
  assert.equal(!refused.ok && refused.errorCategory, 'no_credits')
  // Read from the end: the missing file, the labelled question, the empty answer and the refusal
  // for lack of credits.
  assert.deepEqual(await loggedCalls(), [
    ['failed', null],
    ['failed', null],
    ['completed', 'Colour'],
    ['failed', null],
  ])
})

test('nothing is asked without a question', async () => {
  // Both fields are blank and the model id is the one reported. A lone space counts as blank.
  const empty = { modelId: ' ', user: '' }
  assert.deepEqual(await bridge.chatCompletion(empty), { ok: false, error: 'modelId is required.' })
  assert.deepEqual(await bridge.enrichPrompt(' ', []), { ok: false, error: 'Prompt is required.' })
  const mockup = await bridge.analyzeMockup({ fileName: '', modelId: MODEL })
  assert.deepEqual(mockup, { ok: false, error: 'An image is required.' })
  assert.equal(openRouter.requests.length, 0)
})

test('a pause holds every batch back until it is lifted, and every window hears why', async () => {
  const request = { prompt: 'A teapot', modelId: 'google/gemini-3.1-flash-image', aspectRatio: '1:1' }
  await bridge.setGenerationPaused(true)
  const refused = await bridge.startGenerationBatch(request)
  assert.equal(!refused.ok && refused.reason, 'paused')
  assert.equal(events.at(-1)?.channel, 'generation:guard-tripped')
  // Only a real true pauses. The text 'true', which a page could send despite the type, lifts the
  // pause, so the batch after it can start.
  assert.deepEqual(await bridge.setGenerationPaused('true' as unknown as boolean), {
    ok: true,
    paused: false,
  })
  const started = await bridge.startGenerationBatch(request)
  assert.ok(started.ok)
  assert.equal(started.jobIds.length, 1)
  // The same request again starts no second batch but returns the job ids of the first, marked as
  // deduplicated.
  const again = await bridge.startGenerationBatch(request)
  assert.deepEqual(again, { ...started, deduplicated: true })
  assert.deepEqual(await bridge.startGenerationBatch({} as typeof request), {
    ok: false,
    error: 'Prompt is required.',
  })
  // Waits until the one job is done, so that the test ends with no generation still running.
  const [image] = await finishedRecords(started.jobIds)
  assert.equal(image?.status, 'completed')
})
