/*
 * Drives a paid call from the checks before sending, through the wait for one of 20 slots and the
 * request, to its settled row in generated_images. runPaidCall writes the row, refuses or sends,
 * and notes the cost; the caller ends the row with settlePaidCall, and reconciliation prices calls
 * left without an answer. The tests share the keys, known balance, pause flag and slots, so a test
 * that changes them affects the next unless it puts them back. Rows and events are emptied before
 * each test, but model prices and registered answers carry over, which makes the order matter.
 */
import assert from 'node:assert/strict'
import { once } from 'node:events'
import { rmSync, writeFileSync } from 'node:fs'
import http2, { type ServerHttp2Stream } from 'node:http2'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { after, before, beforeEach, test } from 'node:test'
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises'
import { Agent, getGlobalDispatcher, setGlobalDispatcher } from 'undici'
import { endApplication } from '#desktop/life-cycle.ts'
import { getDatabase, inTransaction } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { setAdminModelEnabled } from '#main/core/maker/admin-models.ts'
import { deleteGeneratedImage, markGenerationClientTimeout } from '#main/generation/generation-board.ts'
import { failOrphanedGenerations, getGeneratedImage } from '#main/generation/generation-records.ts'
import { refreshAccountCredits } from '#main/spending/account/account-balance.ts'
import { insertOpenRouterLogRow } from '#main/spending/account/cost-log.ts'
import {
  addOpenRouterKey,
  deleteOpenRouterKey,
  listOpenRouterKeys,
  setActiveOpenRouterKey,
} from '#main/spending/account/openrouter-keys.ts'
import {
  type PaidCallRequest,
  type PaidCallResult,
  runPaidCall,
  settlePaidCall,
} from '#main/spending/account/paid-call.ts'
import { reconcileUnsettledGenerations } from '#main/spending/account/reconciliation.ts'
import {
  acquireSlot,
  concurrencyState,
  recordKnownBalance,
  releaseSlot,
  setGenerationPaused,
} from '#main/spending/account/spend-guard.ts'
import { OpenRouterRequestError } from '#main/spending/openrouter/openrouter-request-error.ts'
import {
  openRouterApiUrl,
  openRouterHeaders,
  postToOpenRouter,
} from '#main/spending/openrouter/openrouter-requests.ts'
import { failureSentence } from '#shared/failures.ts'
import { MANAGEMENT_KEY, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import type { Answering } from '#stand-ins/stand-in.ts'
import { openSpendingStudio } from '../../../support/spending.ts'

const { openRouter, events, userData, close } = await openSpendingStudio()
after(close)
before(() => addOpenRouterKey(STAND_IN_KEY))
beforeEach(() => {
  getDatabase().exec('DELETE FROM generated_images')
  // The array belongs to the studio, which goes on pushing to it, so it is emptied in place.
  events.length = 0
})

const CHAT_MODEL = 'anthropic/claude-haiku-4.5'
const CALL: PaidCallRequest = { kind: 'analysis', modelId: CHAT_MODEL, source: 'ui', prompt: 'Name it' }

/** The smallest way to spend money. */
async function ask(apiKey: string, timeoutMs = 5_000, path = '/chat/completions'): Promise<unknown> {
  const answer = await postToOpenRouter(openRouterApiUrl(path), {
    headers: openRouterHeaders(apiKey),
    body: JSON.stringify({ model: CHAT_MODEL, messages: [{ role: 'user', content: 'Name it' }] }),
    timeoutMs,
  })
  // The error carries status and body, from which runPaidCall derives the category of the failure.
  // A returned body is where it finds the generation id and the cost.
  if (!answer.ok) throw new OpenRouterRequestError(answer.status, answer.body)
  return answer.body
}

const answerOnce = (answering: Answering) => openRouter.answerOnce('POST /api/v1/chat/completions', answering)

/** The balance is read beside them. */
const calls = () => openRouter.requests.filter(({ method }) => method === 'POST').length

test('a call ends as one settled row with its cost', async () => {
  const result = await runPaidCall(CALL, ask)
  assert.ok(result.ok)
  // An answer does not complete the row. It stays in processing until the caller has used the
  // result and settles it; settling returns null on success and a category on failure.
  assert.equal(getGeneratedImage(result.logRowId)?.status, 'processing')
  assert.equal(settlePaidCall(result.logRowId, { ok: true }), null)
  const row = getGeneratedImage(result.logRowId)
  const [generationId = '', billed] = [...openRouter.billed].at(-1) ?? []
  assert.deepEqual(
    [row?.status, row?.costSource, row?.costUsd, row?.openrouterGenerationId],
    ['completed', 'reported', billed?.costUsd, generationId],
  )
  assert.equal(getDatabase().prepare('SELECT COUNT(*) AS n FROM generated_images').get()?.['n'], 1)
})

test('every refusal sends nothing, says why and leaves its row', async () => {
  const sent = calls()
  // Each entry holds the expected reason and category, what differs from the plain call, and
  // optionally a function that sets the scene and returns its undo.
  const refusals: [
    reason: string,
    category: string | null,
    request: Partial<PaidCallRequest>,
    arrange?: () => () => void,
  ][] = [
    ['paused', null, {}, () => (setGenerationPaused(true), () => setGenerationPaused(false))],
    ['model_missing', 'model_unavailable', { modelId: 'no/model' }],
    ['model_missing', 'model_unavailable', { kind: 'image', referenceFileNames: ['a.png'] }],
    [
      'model_disabled',
      'model_unavailable',
      { modelId: 'krea/krea-2-large' },
      () => (
        setAdminModelEnabled('krea/krea-2-large', false),
        () => setAdminModelEnabled('krea/krea-2-large', true)
      ),
    ],
    [
      'media_folder_unwritable',
      'write_error',
      // The folder is looked at before everything else.
      { kind: 'image', modelId: 'no/model' },
      () => {
        // With a plain file where a parent folder should be, the media folder cannot be created,
        // whatever rights the process has.
        const file = join(userData, 'a-file')
        writeFileSync(file, '')
        setSetting('media_directory', join(file, 'media'))
        return () => (setSetting('media_directory', ''), rmSync(file))
      },
    ],
  ]
  for (const [reason, category, request, arrange] of refusals) {
    const restore = arrange?.()
    const result = await runPaidCall({ ...CALL, ...request }, ask)
    // Undone before the first assertion, so a failing case does not leave the studio paused or a
    // model disabled.
    restore?.()
    assert.ok(!result.ok)
    const row = getGeneratedImage(result.logRowId)
    // The caller and the row get the same error text, and a refused call has a row like any other.
    assert.deepEqual(
      [result.denial?.reason, row?.status, row?.errorCategory, row?.error],
      [reason, 'failed', category, result.error],
    )
  }
  assert.equal(calls(), sent)
  assert.equal(events.filter((event) => event.channel === 'generation:settled').length, refusals.length)
})

test('whoever has topped up is not refused again, and orders that lack credit share one reading', async () => {
  const [ordinary] = listOpenRouterKeys()
  const rich = await addOpenRouterKey(MANAGEMENT_KEY)
  await setActiveOpenRouterKey(rich.id)
  const readings = () => openRouter.requests.filter(({ path }) => path === '/api/v1/credits').length
  const costly = { ...CALL, estimatedCostUsd: 2 }
  const reason = (result: PaidCallResult) => (result.ok ? 'sent' : result.denial?.reason)

  openRouter.setCredits(2)
  await refreshAccountCredits()
  const earlier = readings()
  // A refusal for lack of credit first reads the balance again. Three at once wait for the same
  // reading, so the count rises by one and not by three.
  const refused = await Promise.all([costly, costly, costly].map((call) => runPaidCall(call, ask)))
  assert.deepEqual(refused.map(reason), Array(3).fill('insufficient_balance'))
  assert.equal(readings(), earlier + 1)

  openRouter.setCredits(50)
  // The account now holds 50, but the one reading before the refusal fails, so the old balance
  // stands. The next order reads again, learns of the top-up and is sent.
  openRouter.answerOnce('GET /api/v1/credits', { status: 500, body: {} })
  assert.equal(reason(await runPaidCall(costly, ask)), 'insufficient_balance', 'nobody knows better')
  assert.equal(reason(await runPaidCall(costly, ask)), 'sent')

  // The ordinary key comes back, first with nothing left of its limit. Lifting the limit is
  // noticed in the same way, by reading again before refusing. Deleting the other key leaves this
  // one active for the tests that follow.
  await setActiveOpenRouterKey(ordinary?.id ?? '')
  openRouter.setKeyLimit(0)
  await refreshAccountCredits()
  assert.equal(reason(await runPaidCall(CALL, ask)), 'key_limit')
  openRouter.setKeyLimit(null)
  assert.equal(reason(await runPaidCall(CALL, ask)), 'sent')
  await deleteOpenRouterKey(rich.id)
})

test('a balance that nobody tells in time leaves the refusal as it is', async (t) => {
  const answer = openRouter.hold('GET /api/v1/credits')
  recordKnownBalance({ usd: 0, of: 'account' })
  // Just setTimeout is faked. nextTurn relies on setImmediate, which keeps running and lets the
  // call reach its time limit before the clock is moved on by 5 seconds.
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const refused = runPaidCall(CALL, ask)
  await nextTurn()
  t.mock.timers.tick(5_000)
  const result = await refused
  answer()
  assert.equal(!result.ok && result.denial?.reason, 'insufficient_balance')
  t.mock.timers.reset()
  // A remembered balance of 0 would get the following calls refused.
  recordKnownBalance(null)
})

test('an error answer fails the row under its category', async () => {
  // A body that is not JSON has no message to show, so the last case falls back to the status
  // code.
  const cases: [answer: Answering, category: string, text: RegExp][] = [
    [
      { status: 402, body: { error: { message: 'Insufficient credits', code: 402 } } },
      'no_credits',
      /Insufficient/,
    ],
    [{ status: 403, body: { error: { message: 'Flagged by moderation' } } }, 'content_rejected', /Flagged/],
    [{ status: 500, body: 'oops' }, 'provider_error', /status 500/],
  ]
  for (const [answer, category, text] of cases) {
    answerOnce(answer)
    const result = await runPaidCall(CALL, ask)
    assert.ok(!result.ok)
    const row = getGeneratedImage(result.logRowId)
    assert.deepEqual([row?.status, row?.errorCategory], ['failed', category])
    assert.match(row?.error ?? '', text)
  }
})

test('an answer that turns out to be useless still shows its cost', async () => {
  const result = await runPaidCall(CALL, ask)
  // The cost was noted when the answer arrived. Failing the row afterwards changes its status but
  // leaves the reported cost in place.
  assert.equal(
    settlePaidCall(result.logRowId, { ok: false, error: 'OpenRouter returned an empty response' }),
    'content_rejected',
  )
  const row = getGeneratedImage(result.logRowId)
  assert.deepEqual([row?.status, row?.costSource], ['failed', 'reported'])
})

test('a call without an answer may have been billed: its price is estimated', async () => {
  // Four ways to lose an answer: it comes later than the 100 ms allowed, its body never ends, the
  // connection drops, or the JSON breaks off after some blank lines. The service may have done the
  // work in all of them, so they share the category timeout.
  const lost: [answer: Answering, timeoutMs: number, error: RegExp][] = [
    [{ delayMs: 500, body: {} }, 100, /^Request timed out after 0\.1s$/],
    [{ stall: true, body: { long: 'answer' } }, 100, /^Request timed out after 0\.1s$/],
    [{ hangUp: true }, 10_000, /^fetch failed \(.+\)$/],
    [{ body: '\n   \n{"id": "gen-1", "choi' }, 10_000, /^Connection lost/],
  ]
  for (const [index, [answer, timeoutMs, error]] of lost.entries()) {
    // On a busy machine a call may be given up before it arrives: the next one must not get its answer.
    const path = `/lost/${index}`
    openRouter.answer(`POST /api/v1${path}`, answer)
    const result = await runPaidCall(CALL, (apiKey) => ask(apiKey, timeoutMs, path))
    assert.ok(!result.ok && result.errorCategory === 'timeout')
    assert.match(result.error, error)
    const row = getGeneratedImage(result.logRowId)
    // The cost is the model's estimated price, and the row is settled at once instead of waiting
    // for reconciliation.
    assert.deepEqual([row?.status, row?.costUsd, row?.costSource], ['failed', 0.01, 'estimated'])
    assert.ok(row?.settledAt)
  }
})

test('the same holds over HTTP/2, which the real service speaks', async () => {
  const { NGHTTP2_NO_ERROR, NGHTTP2_INTERNAL_ERROR, NGHTTP2_CANCEL } = http2.constants
  // The stream is closed without an answer, closed with an error, lost with its whole session, or
  // cancelled in the middle of a body that had begun with status 200.
  const lost: ((stream: ServerHttp2Stream) => void)[] = [
    (stream) => stream.close(NGHTTP2_NO_ERROR),
    (stream) => stream.close(NGHTTP2_INTERNAL_ERROR),
    (stream) => stream.session?.destroy(),
    (stream) => {
      stream.respond({ ':status': 200 })
      stream.write('{"id": "gen-1", "choi', () => stream.close(NGHTTP2_CANCEL))
    },
  ]
  let lose = lost[0]
  const service = http2.createServer().on('stream', (stream) => {
    // Without resume the request body is never read and 'end' never fires. The empty error
    // listener is needed because an unhandled stream error would end the process.
    stream.on('error', () => {}).resume()
    stream.on('end', () => lose?.(stream as ServerHttp2Stream))
  })
  await once(service.listen(0, '127.0.0.1'), 'listening')
  const usual = getGlobalDispatcher()
  // Its types don't know the option yet.
  const overHttp2 = new Agent({ useH2c: true } as object)
  setGlobalDispatcher(overHttp2)
  process.env['LUNET_OPENROUTER_ORIGIN'] = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  try {
    // The loop assigns the outer variable, which the server's handler reads when a request has
    // come in; a fresh loop variable would leave it at the first case.
    for (lose of lost) {
      const result = await runPaidCall(CALL, ask)
      assert.ok(!result.ok)
      assert.equal(result.errorCategory, 'timeout', result.error)
      assert.equal(getGeneratedImage(result.logRowId)?.costSource, 'estimated')
    }
  } finally {
    process.env['LUNET_OPENROUTER_ORIGIN'] = openRouter.origin
    setGlobalDispatcher(usual)
    await overHttp2.destroy()
    service.close()
  }
})

test('without a price a lost call stays open until its cost can be found', async () => {
  // No model has a price now, so nothing can be estimated. The row stays unsettled and no settling
  // is announced until reconciliation finds a price: 3 cents become 0.03.
  getDatabase().exec('UPDATE admin_models SET estimated_price_cents = NULL')
  answerOnce({ hangUp: true })
  const { logRowId } = await runPaidCall(CALL, ask)
  assert.equal(getGeneratedImage(logRowId)?.status, 'unsettled')
  assert.equal(
    events.some((event) => event.channel === 'generation:settled'),
    false,
  )
  getDatabase().exec('UPDATE admin_models SET estimated_price_cents = 3')
  assert.equal(await reconcileUnsettledGenerations(), 1)
  assert.deepEqual(
    [getGeneratedImage(logRowId)?.status, getGeneratedImage(logRowId)?.costUsd],
    ['failed', 0.03],
  )
})

test('after a restart the answered calls get their real cost', async () => {
  const [known, unknown] = [await runPaidCall(CALL, ask), await runPaidCall(CALL, ask)]
  // The two calls ran one after the other, so the last but one billed entry belongs to the first
  // of them.
  const [id = '', generation] = [...openRouter.billed].at(-2) ?? []
  assert.equal(failOrphanedGenerations(), 2)
  // The service knows the cost of the first call alone. Its row takes the 0.5 and counts as
  // reconciled; the second gets a 404 and keeps the cost that came with its answer. This reply
  // stays registered for the tests below.
  openRouter.answer('GET /api/v1/generation', ({ query }) =>
    query.get('id') === id ? { body: { data: { total_cost: 0.5 } } } : { status: 404, body: {} },
  )
  assert.equal(await reconcileUnsettledGenerations(), 2)
  const rows = [known, unknown].map((call) => getGeneratedImage(call.logRowId))
  assert.deepEqual(
    rows.map((row) => [row?.status, row?.costSource, row?.errorCategory]),
    [
      ['failed', 'reconciled', 'timeout'],
      ['failed', 'reported', 'write_error'],
    ],
  )
  assert.deepEqual([rows[0]?.costUsd, rows[1]?.costUsd], [0.5, generation?.costUsd])
})

test('a call that nobody waited for shows its cost, but stays where the user has put it', async () => {
  getDatabase().exec('UPDATE admin_models SET estimated_price_cents = NULL')
  answerOnce({ hangUp: true })
  const removed = await runPaidCall(CALL, ask)
  assert.ok(deleteGeneratedImage(removed.logRowId).ok)
  // A row written by hand and then given up stands for a call whose answer nobody waited for.
  const givenUp = insertOpenRouterLogRow(CALL)
  markGenerationClientTimeout(givenUp)
  getDatabase().exec('UPDATE admin_models SET estimated_price_cents = 3')
  await reconcileUnsettledGenerations()
  // A second pass finds nothing left to do, so a cost is not added twice. The removed row gets its
  // cost but stays dismissed.
  assert.equal(await reconcileUnsettledGenerations(), 0)
  const rows = [removed.logRowId, givenUp].map(getGeneratedImage)
  assert.deepEqual(
    rows.map((row) => [row?.status, row?.costUsd]),
    [
      ['dismissed', 0.03],
      ['failed', 0.03],
    ],
  )
})

test('what was given up and removed only returns from a failed call to say where its picture is', () => {
  const kept = failureSentence('errors.picture.kept', {
    reason: 'The disk is full.',
    path: '/there/gen-1.jpg',
  })
  // The error texts are the keys. A plain failure leaves the removed row dismissed; the sentence
  // that names the kept file brings it back as failed, since the user could not find the picture
  // otherwise.
  const cases = { 'It went wrong.': 'dismissed', [kept]: 'failed' }
  for (const [error, status] of Object.entries(cases)) {
    const id = insertOpenRouterLogRow(CALL)
    markGenerationClientTimeout(id)
    assert.ok(deleteGeneratedImage(id).ok)
    settlePaidCall(id, { ok: false, error })
    assert.equal(getGeneratedImage(id)?.status, status)
  }
})

test('a result is kept even when its cost cannot be written down at once', async () => {
  const database = getDatabase()
  const result = await runPaidCall(CALL, async (apiKey) => {
    const answer = await ask(apiKey)
    // Created after the answer and before runPaidCall notes the cost, the trigger makes exactly
    // that update fail. The row itself was inserted earlier.
    database.exec(
      "CREATE TEMP TRIGGER full BEFORE UPDATE ON generated_images BEGIN SELECT RAISE(ABORT, 'disk full'); END",
    )
    return answer
  })
  database.exec('DROP TRIGGER full')
  assert.ok(result.ok)
  // Settling inside a transaction that is rolled back loses the cost from the row. The next
  // settlePaidCall must still be able to write it, so it may not be forgotten on the first
  // attempt.
  const storeResult = () => {
    settlePaidCall(result.logRowId, { ok: true })
    throw new Error('disk full')
  }
  assert.throws(() => inTransaction(storeResult), /disk full/)
  settlePaidCall(result.logRowId, { ok: false, error: 'disk full' })
  assert.equal(getGeneratedImage(result.logRowId)?.costSource, 'reported')
})

test('a pause during the wait for a slot still stops the call', async () => {
  for (let taken = 0; taken < 20; taken += 1) await acquireSlot()
  const waiting = runPaidCall(CALL, ask)
  // There is no await since the call was started: it has written its row and joined the queue by
  // the time runPaidCall returns its promise.
  assert.deepEqual(concurrencyState(), { inFlight: 20, queued: 1, limit: 20 })
  const [{ payload } = { payload: null }] = events
  assert.equal((payload as { message: string }).message, 'Waiting for a free slot (1 in queue).')
  // The pause comes before the slot is freed, so the call wakes up to a paused studio and has to
  // check again.
  setGenerationPaused(true)
  releaseSlot()
  const result = await waiting
  setGenerationPaused(false)
  assert.ok(!result.ok && result.denial?.reason === 'paused')
  // One of the 20 was released above, and the refused call gives back the slot it received.
  // Reaching 0 shows that none was lost.
  for (let taken = 0; taken < 19; taken += 1) releaseSlot()
  assert.equal(concurrencyState().inFlight, 0)
  assert.equal(getDatabase().prepare('SELECT COUNT(*) AS n FROM generated_images').get()?.['n'], 1)
})

test('an order that was given up while it waited for a slot is neither sent nor billed', async () => {
  const sent = calls()
  for (let taken = 0; taken < 20; taken += 1) await acquireSlot()
  const waiting = [runPaidCall(CALL, ask), runPaidCall(CALL, ask)]
  const ids = getDatabase()
    .prepare('SELECT id FROM generated_images')
    .all()
    .map((row) => String(row['id']))
  // Both orders are given up while they queue, and one is also removed. Once slots are free they
  // find this out from their rows and end without sending.
  for (const id of ids) markGenerationClientTimeout(id)
  assert.ok(deleteGeneratedImage(ids[1] ?? '').ok)
  for (let taken = 0; taken < 20; taken += 1) releaseSlot()
  for (const result of await Promise.all(waiting)) assert.equal(result.ok, false)
  assert.equal(calls(), sent)
  await reconcileUnsettledGenerations()
  // The model has a price by now, yet no cost is estimated: these calls never left, so nothing can
  // have been billed.
  assert.deepEqual(
    ids.map(getGeneratedImage).map((row) => [row?.status, row?.costUsd]),
    [
      ['failed', null],
      ['dismissed', null],
    ],
  )
})

test('without a key nothing is spent', async () => {
  // All keys go, which is why the next test has to add one again.
  for (const key of listOpenRouterKeys()) await deleteOpenRouterKey(key.id)
  const result = await runPaidCall(CALL, ask)
  assert.ok(!result.ok && result.errorCategory === 'no_key')
})

// The last one: from then on this process counts as ending.
test('while the studio ends, nothing more is bought', async (context) => {
  await addOpenRouterKey(STAND_IN_KEY)
  const sent = calls()
  for (let taken = 0; taken < 20; taken += 1) await acquireSlot()
  const waiting = runPaidCall(CALL, ask)
  const [{ id } = { id: null }] = getDatabase().prepare('SELECT id FROM generated_images').all()
  // Ending the application would otherwise end the test process too.
  context.mock.method(process, 'exit', () => {})
  // Not awaited yet: the end has to be under way when the freed slot reaches the waiting call.
  const ended = endApplication()
  releaseSlot()
  // What they belong to is interrupted: nobody hears of a failure.
  const answered = await Promise.race([waiting, runPaidCall(CALL, ask), wait(300, 'nobody')])
  await ended
  assert.equal(answered, 'nobody')
  assert.equal(calls(), sent)
  // No row is left in processing, so the next start has nothing to fail, and the queued order
  // carries no cost.
  assert.equal(failOrphanedGenerations(), 0)
  assert.equal(getGeneratedImage(String(id))?.costUsd, null)
})
