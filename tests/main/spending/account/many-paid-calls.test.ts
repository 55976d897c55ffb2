/*
 * Puts the paid-call machinery under load in a process of its own, while this one plays the
 * service and reads the shared database. The child is given the user data folder and the number of
 * calls; the answer handler counts how many are open and which prompts were paid. One test lets
 * the child finish, the other kills it halfway and then does what a restart would: fail the
 * orphaned rows and reconcile their costs.
 */
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { after, before, beforeEach, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { getDatabase } from '#main/core/database/database.ts'
import { failOrphanedGenerations } from '#main/generation/generation-records.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { reconcileUnsettledGenerations } from '#main/spending/account/reconciliation.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../../../support/spending.ts'

const CALLS = 200

const { openRouter, userData, close } = await openSpendingStudio()
after(close)
before(() => addOpenRouterKey(STAND_IN_KEY))

const calls = { inFlight: 0, most: 0 }
const answered = new Set<string>()
beforeEach(() => {
  getDatabase().exec('DELETE FROM generated_images')
  Object.assign(calls, { inFlight: 0, most: 0 })
  // The ids are built from the prompts, so a second run that uses the same ones would otherwise
  // trip the check for double payment.
  answered.clear()
})
openRouter.answer('POST /api/v1/chat/completions', async ({ json }) => {
  const { messages } = json as { messages: [{ content: string }] }
  const id = `gen-${messages[0].content}`
  assert.ok(!answered.has(id), 'paid twice')
  calls.inFlight += 1
  calls.most = Math.max(calls.most, calls.inFlight)
  // Nobody is answered before the slots are full; then there is time for one call too many.
  while (calls.most < 20) await wait(1)
  await wait(10)
  calls.inFlight -= 1
  answered.add(id)
  return { body: { id, choices: [{ message: { content: 'ok' } }], usage: { cost: 0.25 } } }
})

function startCalls() {
  return spawn(process.execPath, ['tests/support/many-paid-calls.ts', userData, String(CALLS)], {
    stdio: 'inherit',
  })
}

function rowsBy(column: 'status' | 'cost_source') {
  const rows = getDatabase()
    .prepare(`SELECT ${column} AS value, COUNT(*) AS count FROM generated_images GROUP BY 1`)
    .all()
  return Object.fromEntries(rows.map(({ value, count }) => [String(value), Number(count)]))
}

function everyPromptOnce(): boolean {
  const row = getDatabase().prepare('SELECT COUNT(DISTINCT prompt) AS n FROM generated_images').get()
  return row?.['n'] === CALLS
}

test('two hundred calls at once go out twenty at a time, each with its own row', async () => {
  const [code] = await once(startCalls(), 'exit')
  assert.equal(code, 0)
  // Exactly 20 shows both that the slots are filled and that a twenty-first call is held back.
  assert.deepEqual([calls.most, answered.size], [20, CALLS])
  assert.deepEqual(rowsBy('status'), { completed: CALLS })
  assert.deepEqual(rowsBy('cost_source'), { reported: CALLS })
  assert.ok(everyPromptOnce())
})

test('after a crash in the middle every call still has its row and a cost', async () => {
  const process = startCalls()
  // Listening starts before the kill, so the exit cannot be missed even if the child ends by
  // itself.
  const ended = once(process, 'exit')
  while (answered.size < CALLS / 2 && process.exitCode === null) await wait(1)
  process.kill('SIGKILL')
  await ended

  const { completed = 0, processing = 0 } = rowsBy('status')
  // All 200 rows are there although about half the calls were answered: rows are written before
  // the calls wait for a slot.
  assert.ok(completed > 0 && processing > 0 && completed + processing === CALLS)
  assert.equal(failOrphanedGenerations(), processing)
  await reconcileUnsettledGenerations()
  assert.deepEqual(rowsBy('status'), { completed, failed: processing })
  const { reported = 0, estimated = 0 } = rowsBy('cost_source')
  // More rows than the completed ones can have a reported cost, since a call may be killed between
  // noting its cost and being completed. The rest are estimated.
  assert.ok(reported >= completed && reported + estimated === CALLS)
  assert.ok(everyPromptOnce())
})
