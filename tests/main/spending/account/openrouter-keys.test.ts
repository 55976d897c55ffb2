import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import { getDatabase } from '#main/core/database/database.ts'
import { refreshAccountCredits } from '#main/spending/account/account-balance.ts'
import { readCreditsGauge, recordCreditsSample } from '#main/spending/account/credits-gauge.ts'
import {
  addOpenRouterKey,
  deleteOpenRouterKey,
  getActiveOpenRouterKey,
  listOpenRouterKeys,
  loadActiveOpenRouterKey,
  loadUnreadKey,
  requireApiKey,
  setActiveOpenRouterKey,
} from '#main/spending/account/openrouter-keys.ts'
import { checkBalance, checkBeforeSend, recordKnownBalance } from '#main/spending/account/spend-guard.ts'
import {
  fetchOpenRouterGenerationCostUsd,
  fetchSpendableUsd,
  validateOpenRouterKey,
} from '#main/spending/openrouter/openrouter-account.ts'
import { classifyOpenRouterError } from '#shared/account/openrouter-errors.ts'
import { failureSentence } from '#shared/failures.ts'
import { MANAGEMENT_KEY, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../../../support/spending.ts'

const { openRouter, close } = await openSpendingStudio()
after(close)
beforeEach(async () => {
  getDatabase().exec('DELETE FROM openrouter_api_keys')
  // Deleting the rows does not touch the key in memory; reloading from the empty table clears it.
  await loadActiveOpenRouterKey()
})

const active = () => listOpenRouterKeys().filter((key) => key.isActive)

test('keys are stored encrypted, and the first one is used', async () => {
  const first = await addOpenRouterKey('  sk-or-first-aaaaaa ')
  await addOpenRouterKey('sk-or-second-bbbbbb')
  assert.equal(getActiveOpenRouterKey(), 'sk-or-first-aaaaaa')
  assert.deepEqual([first.isActive, first.suffixLast6], [true, 'aaaaaa'])
  const stored = getDatabase().prepare('SELECT * FROM openrouter_api_keys').all()
  // Both keys share the prefix sk-or, so finding it in the decoded cipher bytes would mean that a
  // key was stored as plain text.
  assert.doesNotMatch(
    JSON.stringify(stored.map((row) => Buffer.from(row['key_cipher'] as Uint8Array).toString())),
    /sk-or/,
  )
})

test('a key that the service refuses is not stored', async () => {
  await assert.rejects(addOpenRouterKey('wrong'), /User not found/)
  await assert.rejects(addOpenRouterKey(' '), /API key cannot be empty\./)
  // The negative lookahead fails if the message contains the word, so an error about a malformed
  // key must not repeat the key.
  await assert.rejects(addOpenRouterKey('sk-or-secret\nsecond line'), { message: /^(?!.*secret)/ })
  openRouter.answerOnce('GET /api/v1/key', { body: { data: { label: 'no limit given' } } })
  await assert.rejects(validateOpenRouterKey('sk-or-1'), /Unexpected key response/)
  assert.deepEqual(listOpenRouterKeys(), [])
})

test('deleting the active key hands over to the newest; an unknown key changes nothing', async () => {
  const keys = []
  for (const name of ['a', 'b', 'c']) keys.push(await addOpenRouterKey(`sk-or-${name}`))
  // Adding one minute makes b the newest, although c was added last. Its suffix is 'k-or-b'
  // because the last six characters of 'sk-or-b' are kept.
  getDatabase().exec(
    "UPDATE openrouter_api_keys SET created_at = created_at + 60000 WHERE suffix_last6 = 'k-or-b'",
  )
  await assert.rejects(setActiveOpenRouterKey('nobody'), /Key not found\./)
  assert.equal(getActiveOpenRouterKey(), 'sk-or-a')
  await deleteOpenRouterKey(keys[0]?.id ?? '')
  assert.equal(getActiveOpenRouterKey(), 'sk-or-b')
  // Two switches at the same time take effect in the order they were called: the second one, to b,
  // wins, and one row alone stays marked active.
  await Promise.all([setActiveOpenRouterKey(keys[2]?.id ?? ''), setActiveOpenRouterKey(keys[1]?.id ?? '')])
  assert.equal(getActiveOpenRouterKey(), 'sk-or-b')
  assert.equal(active().length, 1)
})

test('a key that can no longer be read gives way to the next one added', async () => {
  await addOpenRouterKey('sk-or-old')
  // A single zero byte cannot be decrypted. The row stays in the table, so a key is on record
  // although none can be used.
  getDatabase().exec("UPDATE openrouter_api_keys SET key_cipher = x'00'")
  await loadActiveOpenRouterKey()
  assert.equal(getActiveOpenRouterKey(), null)
  const added = await addOpenRouterKey('sk-or-new')
  // Normally a later key is added inactive. Here it takes over, and the mark is removed from the
  // unreadable row.
  assert.deepEqual(active(), [added])
})

test('a key that the service has refused gives way to the next one added', async () => {
  await addOpenRouterKey('sk-or-withdrawn')
  assert.equal((await addOpenRouterKey('sk-or-spare')).isActive, false)
  const unknown = { status: 401, body: { error: { message: 'User not found.', code: 401 } } }
  openRouter.answerOnce('GET /api/v1/credits', unknown)
  // The refresh is refused on both paths it may ask, the credits and the key itself.
  openRouter.answerOnce('GET /api/v1/key', unknown)
  await assert.rejects(refreshAccountCredits(), /User not found/)
  // Also when the studio was started anew since.
  await loadActiveOpenRouterKey()
  const added = await addOpenRouterKey('sk-or-new')
  // The spare, though stored earlier, is not promoted: the key just added is the one that takes
  // over.
  assert.deepEqual(active(), [added])
  assert.equal(getActiveOpenRouterKey(), 'sk-or-new')
})

test('a key behind a locked keyring is found once that is open', async () => {
  await addOpenRouterKey('sk-or-1')
  // The real cipher is set aside and put back below, which stands for a keyring that opens later.
  const { key_cipher } = getDatabase().prepare('SELECT key_cipher FROM openrouter_api_keys').get() ?? {}
  getDatabase().exec("UPDATE openrouter_api_keys SET key_cipher = x'00'")
  await loadActiveOpenRouterKey()
  const locked = { message: failureSentence('errors.key.locked') }
  assert.throws(requireApiKey, locked)
  assert.partialDeepStrictEqual(checkBeforeSend({ source: 'ui', modelId: 'a/b', hasApiKey: false }), locked)
  // The locked case has its own sentence but shares the category of a missing key.
  assert.equal(classifyOpenRouterError(locked), 'no_key')
  getDatabase()
    .prepare('UPDATE openrouter_api_keys SET key_cipher = ?')
    .run(key_cipher ?? null)
  await loadUnreadKey()
  assert.equal(getActiveOpenRouterKey(), 'sk-or-1')
})

test("another account's balance never lets a call pass", async () => {
  // The first key added is active already, so selecting it again below is no change of key and the
  // recorded balance of 0 goes on refusing.
  const [first, second] = [await addOpenRouterKey('sk-or-1'), await addOpenRouterKey('sk-or-2')]
  recordKnownBalance({ usd: 0, of: 'account' })
  recordCreditsSample(9)
  await setActiveOpenRouterKey(first.id)
  assert.equal(checkBalance(1).ok, false)
  await setActiveOpenRouterKey(second.id)
  // Switching forgets the old balance. An unknown balance does not refuse, and the gauge is
  // emptied rather than left showing the 9 of the other key.
  assert.equal(checkBalance(1).ok, true)
  assert.equal(readCreditsGauge(), null)
})

test('what may still be spent is believed only of who can know it', async () => {
  const credits = (total_credits: unknown, total_usage = 0) =>
    openRouter.answerOnce('GET /api/v1/credits', { body: { data: { total_credits, total_usage } } })
  // 10 bought less 12.5 used would be -2.5; an overdrawn account counts as 0. A total sent as a
  // string is rejected, not converted.
  credits(10, 12.5)
  assert.deepEqual(await fetchSpendableUsd('sk-or-1'), { usd: 0, of: 'account' })
  credits('10')
  await assert.rejects(fetchSpendableUsd('sk-or-1'), /Unexpected credits response/)

  assert.equal(await fetchSpendableUsd(STAND_IN_KEY), null, 'refused to an ordinary key')
  credits(0)
  // Zero credits and zero usage say nothing when an ordinary key asks, so the result is unknown.
  // The same figures are believed from the management key, as a real 0. A limit on the key is
  // reported as belonging to the key, not to the account.
  assert.equal(await fetchSpendableUsd(STAND_IN_KEY), null, 'nothing of nothing')
  credits(0)
  assert.deepEqual(await fetchSpendableUsd(MANAGEMENT_KEY), { usd: 0, of: 'account' })
  openRouter.setKeyLimit(3)
  assert.deepEqual(await fetchSpendableUsd(STAND_IN_KEY), { usd: 3, of: 'key' })
  openRouter.setKeyLimit(null)
  await assert.rejects(fetchSpendableUsd('nobody'), /User not found/)
})

test('the cost of a call is read from what the service sends', async () => {
  openRouter.answerOnce('GET /api/v1/generation', { body: { data: { usage: 0.04 } } })
  assert.equal(await fetchOpenRouterGenerationCostUsd('sk-or-1', 'gen-1'), 0.04)
  // The queued reply is used up. A cost that cannot be found is null, not an error.
  assert.equal(await fetchOpenRouterGenerationCostUsd('sk-or-1', 'gen-1'), null)
})
