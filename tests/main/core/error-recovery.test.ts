/*
 * Drives the error recovery with a hand-set clock, so the one-minute limit is tested without
 * waiting.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { createErrorRecovery } from '#main/core/error-recovery.ts'

test('many failures ask for one refresh a minute, and a failed one does not block the next', async () => {
  let now = 0
  let refreshes = 0
  const recover = createErrorRecovery(
    async () => {
      refreshes += 1
      if (refreshes === 1) throw new Error('offline')
    },
    () => now,
  )
  const outcomes = await Promise.allSettled([recover(), recover()])
  assert.deepEqual(
    outcomes.map((outcome) => outcome.status),
    ['rejected', 'rejected'],
  )
  now = 59_999
  // At 59,999 ms the caller still gets the first failure and no refresh starts; at 60,000 ms a new
  // one does.
  await assert.rejects(recover(), /offline/)
  assert.equal(refreshes, 1)
  now = 60_000
  await recover()
  assert.equal(refreshes, 2)
})
