/*
 * Tests the decisions taken around spending: whether a model offers the requested options, whether
 * the balance covers a cost, whether an assistant asks too often, whether an order is a repeat,
 * and how many calls run at once. The known balance, the request times and the remembered orders
 * outlive a single test, so each test resets them or picks its own times and keys. Times are
 * passed in as plain milliseconds, which lets windows of minutes be checked without waiting.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { createSlots } from '#main/core/call-slots.ts'
import { findRecentOrder, rememberOrder, requestFingerprint } from '#main/spending/account/recent-orders.ts'
import {
  checkBalance,
  checkBeforeSend,
  checkMcpRate,
  checkModel,
  recordKnownBalance,
} from '#main/spending/account/spend-guard.ts'
import { openSpendingStudio } from '../../../support/spending.ts'

const { close } = await openSpendingStudio()
after(close)

test('a model is asked only for what its catalogue entry offers', () => {
  const cases: [id: string, options: Parameters<typeof checkModel>[1], refusal: RegExp | null][] = [
    [
      'krea/krea-2-large',
      { outputFormat: 'png' },
      /Model "Krea 2 Large" cannot output png\. It supports: jpeg\./,
    ],
    ['krea/krea-2-large', { referenceCount: 1 }, /has no saved reference-image support/],
    [
      'bytedance/seedream-5',
      { referenceCount: 11 },
      /takes at most 10 reference image\(s\); 11 were selected\./,
    ],
    ['bytedance/seedream-5', { referenceCount: 10, outputFormat: 'png' }, null],
    ['google/gemini-3.1-flash-image', { outputFormat: 'jpg' }, null],
    ['halvard/tobrin-1.14', {}, null],
    [' ', {}, /No model was given\./],
  ]
  for (const [id, options, refusal] of cases) {
    const check = checkModel(id, options)
    // The word "passed" matches none of the patterns, so a check that wrongly lets a case through
    // fails here with a readable text.
    if (refusal) assert.match(check.ok ? 'passed' : check.message, refusal)
    else assert.equal(check.ok, true, id)
  }
})

test('only a balance above the expected cost lets a call pass', () => {
  assert.equal(checkBalance(1_000).ok, true)
  recordKnownBalance({ usd: 0.5, of: 'account' })
  // The balance must exceed the cost: with 0.50 known, 0.50 is refused and 0.49 passes. A cost of
  // null passes too.
  assert.deepEqual([checkBalance(0.5).ok, checkBalance(0.49).ok, checkBalance(null).ok], [false, true, true])
  // Otherwise the 0.50 would still be known when the next test calls checkBeforeSend.
  recordKnownBalance(null)
})

test("an assistant's requests are limited, a person's are not", () => {
  const start = 1_000_000
  for (let request = 0; request < 30; request += 1)
    assert.equal(checkMcpRate('mcp', start + request).ok, true)
  // The window is 300,000 ms and its oldest request came at `start`, so 60,000 ms later the wait
  // is 240,000 ms.
  const refused = checkMcpRate('mcp', start + 60_000)
  assert.ok(!refused.ok)
  assert.deepEqual(
    [refused.retryAfterMs, refused.message],
    [240_000, 'Request limit reached: 30 generations per 5 minutes.'],
  )
  assert.equal(checkMcpRate('ui', start + 60_000).ok, true)
  const decision = { source: 'mcp', modelId: 'halvard/tobrin-1.14', hasApiKey: true } as const
  assert.equal(checkBeforeSend(decision).ok, true)
  assert.equal(checkMcpRate('mcp', start + 300_001).ok, true)
})

test('a clock that is set back blocks nobody for hours', () => {
  const [late, early] = [7_200_000, 1_000]
  rememberOrder('the same', ['job'], late)
  assert.equal(findRecentOrder('the same', early), null)
  // The loop ends because a passed check is itself counted, which fills the limit at `late`. Seen
  // from `early`, those requests lie in the future and must not count.
  while (checkMcpRate('mcp', late).ok);
  assert.equal(checkMcpRate('mcp', early).ok, true)
})

test('an identical order is remembered for eight seconds', () => {
  const order = { modelId: ' a/b ', prompt: 'A cat', referenceFileNames: ['1.png', '2.png'] }
  const fingerprint = requestFingerprint(order)
  assert.match(fingerprint, /^[0-9a-f]{32}$/)
  assert.notEqual(fingerprint, requestFingerprint({ ...order, referenceFileNames: ['2.png', '1.png'] }))
  rememberOrder(fingerprint, ['job'], 10_000)
  // The eighth second is included: 10,000 + 8,000 still finds the order, one millisecond more does
  // not.
  assert.deepEqual(findRecentOrder(fingerprint, 18_000), ['job'])
  assert.equal(findRecentOrder(fingerprint, 18_001), null)
})

test('a freed slot goes to the first who waits, never to one more than the limit', async () => {
  const slots = createSlots(2)
  const started: number[] = []
  let most = 0
  await Promise.all(
    Array.from({ length: 9 }, (_, index) =>
      slots.run(async () => {
        started.push(index)
        most = Math.max(most, slots.state().inFlight)
        // Keeps the slot taken for a turn of the event loop, so that tasks overlap and 2 to 8 are
        // still waiting when task 0 asks for 99.
        await new Promise(setImmediate)
        // Whoever asks at the moment of the hand-over must queue behind the others.
        if (index === 0) void slots.run(async () => void started.push(99))
      }),
    ),
  )
  assert.equal(most, 2)
  assert.deepEqual(started, [0, 1, 2, 3, 4, 5, 6, 7, 8, 99])
  assert.deepEqual(slots.state(), { inFlight: 0, queued: 0, limit: 2 })
})
