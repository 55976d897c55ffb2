import assert from 'node:assert/strict'
import { after, beforeEach, mock, test } from 'node:test'
import type { RuntimeRefreshEvent } from '#bridge/events.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { refreshModelsAtLaunch, refreshRuntimeState } from '#main/shell/runtime-refresh.ts'
import { readCreditsGauge, recordCreditsSample } from '#main/spending/account/credits-gauge.ts'
import { addOpenRouterKey, setActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { checkBalance } from '#main/spending/account/spend-guard.ts'
import { MANAGEMENT_KEY, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const { openRouter, close } = await openSpendingStudio()
after(close)

let event: RuntimeRefreshEvent = {}
const refresh = () => refreshRuntimeState((published) => (event = published))
beforeEach(() => {
  event = {}
})
// Each failed half of a refresh is noted there.
mock.method(console, 'warn', () => {})

test('windows hear of the models and the balance, whichever of them could be read', async () => {
  await refresh()
  assert.equal(event.models?.[0]?.id, 'google/gemini-3.1-flash-image')
  assert.deepEqual(event.credits, { ok: true, kind: 'disconnected' })

  await addOpenRouterKey(MANAGEMENT_KEY)
  openRouter.setCredits(0.001)
  await refresh()
  assert.deepEqual(event.credits, { ok: true, kind: 'balance', usd: 0.001, maxUsd: 0.001 })
  assert.equal(checkBalance(1).ok, false, 'the spend guard knows the balance too')

  // The one failed answer leaves the credits out of the event altogether, instead of repeating the
  // 0.001 read before.
  openRouter.answerOnce('GET /api/v1/credits', { status: 500, body: {} })
  await refresh()
  assert.deepEqual(Object.keys(event), ['models'])

  const origin = process.env['VELLUMTIDE_ADMIN_API_ORIGIN']
  // The models can't be fetched from this origin. The refresh rejects, but it has published the
  // credits by then.
  process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = 'http://127.0.0.1:1'
  await assert.rejects(refresh)
  assert.deepEqual(Object.keys(event), ['credits'])
  process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = origin
})

test('a balance that nobody tells refuses nothing, and the one known before is forgotten', async () => {
  const ordinary = await addOpenRouterKey(STAND_IN_KEY)
  await setActiveOpenRouterKey(ordinary.id)
  // A gauge left at 0 would make the guard refuse, so the refresh has to clear it when the key's
  // balance turns out to be unknown.
  recordCreditsSample(0)
  await refresh()
  assert.deepEqual(event.credits, { ok: true, kind: 'unknown' })
  assert.equal(checkBalance(1_000).ok, true)
  assert.equal(readCreditsGauge(), null)

  openRouter.setKeyLimit(0.5)
  await refresh()
  assert.deepEqual(event.credits, { ok: true, kind: 'balance', usd: 0.5, maxUsd: 0.5, keyLimit: true })
  const refused = checkBalance(1)
  // When the check passes there is no reason to read, and the expression is false, which fails the
  // comparison.
  assert.equal(!refused.ok && refused.reason, 'key_limit')
  openRouter.setKeyLimit(null)
})

test("the balance of an account that the user has just left isn't shown", async () => {
  const other = await addOpenRouterKey('sk-or-v1-another-account')
  // The active key changes while its balance is still on the way, so the 7 that arrives belongs to
  // the account just left and must not be published.
  openRouter.answerOnce('GET /api/v1/credits', async () => {
    await setActiveOpenRouterKey(other.id)
    return { body: { data: { total_credits: 7, total_usage: 0 } } }
  })
  await refresh()
  assert.deepEqual(Object.keys(event), ['models'])
})

test('a first start without network gets its models as soon as there is one', async () => {
  getDatabase().exec('DELETE FROM admin_models')
  const origin = process.env['VELLUMTIDE_ADMIN_API_ORIGIN']
  process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = 'http://127.0.0.1:1'
  const published = Promise.withResolvers<RuntimeRefreshEvent>()
  // The first attempt fails and rejects, but the publisher stays in use: a later attempt resolves
  // the promise once the origin is back.
  await assert.rejects(refreshModelsAtLaunch(published.resolve, 1))
  process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = origin
  // The retry doesn't keep the process alive by itself.
  const alive = setInterval(() => {}, 1_000)
  assert.ok((await published.promise).models?.length)
  clearInterval(alive)
})
