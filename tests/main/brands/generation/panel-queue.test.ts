/*
 * Checks how many picture calls sendBrandPanel lets out at once and what it does with those
 * refused for too many requests in flight. openSends gives it sends that stay open until the test
 * ends them by name, so names() shows which calls are out at that moment. Separate calls share one
 * limit, so each test ends all its sends before it finishes.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { sendBrandPanel } from '#main/brands/generation/panel-queue.ts'
import type { PaidCallResult } from '#main/spending/account/paid-call.ts'

const ids = { logRowId: 'row', orderId: 'order' }
const done: PaidCallResult = { ok: true, data: null, ...ids }
const refused: PaidCallResult = {
  ok: false,
  error: 'Too many IN-FLIGHT REQUESTS for this model',
  errorCategory: 'provider_error',
  ...ids,
}

/** Sends that end when the test says so. */
function openSends() {
  const open: { name: string; end: (result: PaidCallResult) => void }[] = []
  const send = (name: string) => () =>
    new Promise<PaidCallResult>((end) => {
      open.push({ name, end })
    })
  // Ends the oldest open send of that name. The name must be out: for an unknown one the index is
  // -1, and splice would take the last entry.
  const end = async (name: string, result = done) => {
    const index = open.findIndex((one) => one.name === name)
    open.splice(index, 1)[0]?.end(result)
    // Whoever can go on now does so before the next timer.
    await new Promise((resolve) => setImmediate(resolve))
  }
  return { send, end, names: () => open.map(({ name }) => name).join(' ') }
}

test('four pictures are drawn at a time, the others follow in their order', async () => {
  const { send, end, names } = openSends()
  const results = ['a', 'b', 'c', 'd', 'e', 'f'].map((name) => sendBrandPanel(send(name)))
  await new Promise((resolve) => setImmediate(resolve))
  assert.equal(names(), 'a b c d')
  await end('c')
  assert.equal(names(), 'a b d e')
  for (const name of ['a', 'b', 'd', 'e', 'f']) await end(name)
  assert.ok((await Promise.all(results)).every(({ ok }) => ok))
})

test('pictures that found no room are sent once more, one by one, when nothing else is out', async () => {
  const { send, end, names } = openSends()
  const results = ['a', 'b', 'c'].map((name) => sendBrandPanel(send(name)))
  await new Promise((resolve) => setImmediate(resolve))
  // A refused call keeps its promise pending. a and b wait until c has ended, then go again one
  // after the other; a second refusal is final.
  await end('a', refused)
  await end('b', refused)
  assert.equal(names(), 'c')
  await end('c')
  assert.equal(names(), 'a')
  await end('a')
  assert.equal(names(), 'b')
  await end('b', refused)
  assert.equal(names(), '')
  assert.deepEqual(await Promise.all(results), [done, refused, done])
})
