/*
 * Checks polling with a mocked setTimeout and a page whose visibility is set by hand. Each read
 * leaves an open promise, the test answers the latest one, and what polling passes on is
 * collected. Time moves only when a test ticks it, while setImmediate stays real and lets promise
 * callbacks finish. The globals are set before the module is imported, so it finds them from its
 * first line on.
 */
import assert from 'node:assert/strict'
import { afterEach, beforeEach, test, type TestContext } from 'node:test'
import { type EffectScope, effectScope, nextTick, ref } from 'vue'

/** The window, as far as polling knows it: whether anybody can see it. */
const page = Object.assign(new EventTarget(), { visibilityState: 'visible' })
Object.assign(globalThis, { window: { document: page }, document: page })
const { usePolling } = await import('#interface/base/use-polling.ts')

const EVERY_MS = 3000
let screen: EffectScope
/** Reads that wait for their answer. */
let asked: PromiseWithResolvers<string | null>[]
let applied: string[]

beforeEach(() => {
  screen = effectScope()
  asked = []
  applied = []
})
afterEach(() => screen.stop())

function poll(t: TestContext, options: { during?: () => unknown; atOnce?: boolean } = {}) {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  return screen.run(() =>
    usePolling({
      everyMs: EVERY_MS,
      read: () => {
        const question = Promise.withResolvers<string | null>()
        asked.push(question)
        return question.promise
      },
      apply: (answer) => applied.push(answer),
      ...options,
    }),
  )!
}

async function arrive(text: string | null): Promise<void> {
  // Only the latest question is answered; an earlier one stays open unless the test settles it
  // itself.
  asked.at(-1)?.resolve(text)
  await new Promise(setImmediate)
}

function show(visibilityState: 'visible' | 'hidden'): Promise<void> {
  page.visibilityState = visibilityState
  // Setting the field tells nobody, so the event has to follow. The returned promise lets watchers
  // run first.
  page.dispatchEvent(new Event('visibilitychange'))
  return nextTick()
}

test('work that was under way before anybody looked is followed to its end', async (t) => {
  const job = ref('first')
  poll(t, { during: () => job.value })
  t.mock.timers.tick(EVERY_MS)
  await arrive('half')
  t.mock.timers.tick(EVERY_MS)
  // The answer to a question about the first job must not be taken for news of the second.
  job.value = 'second'
  await nextTick()
  // This answers the second question, asked for the first job, and it must be dropped. Only the
  // next tick asks for the second job, which makes three questions in all.
  await arrive('late')
  t.mock.timers.tick(EVERY_MS)
  await arrive('whole')
  assert.deepEqual(applied, ['half', 'whole'])

  // An empty job counts as no work and ends the polling, so five more intervals ask nothing.
  job.value = ''
  await nextTick()
  t.mock.timers.tick(5 * EVERY_MS)
  assert.equal(asked.length, 3)
})

test('one question at a time, and a failed one is asked again', async (t) => {
  const { stop } = poll(t, { during: () => true, atOnce: true })
  // With atOnce the first question is due after 0 ms instead of a whole interval.
  t.mock.timers.tick(0)
  // Five intervals pass without an answer, and no second question may be asked meanwhile.
  t.mock.timers.tick(5 * EVERY_MS)
  assert.equal(asked.length, 1)
  asked[0]?.reject(new Error('The connection is lost.'))
  await new Promise(setImmediate)
  t.mock.timers.tick(EVERY_MS)
  stop()
  // The second question was open when polling stopped, so its answer must not be applied.
  await arrive('stopped meanwhile')
  t.mock.timers.tick(5 * EVERY_MS)
  assert.deepEqual([asked.length, applied], [2, []])
})

test('a window that nobody sees asks nothing', async (t) => {
  poll(t, { during: () => true })
  t.mock.timers.tick(EVERY_MS)
  await show('hidden')
  // The question was asked while the window was visible, but its answer comes when it no longer
  // is, and is dropped.
  await arrive('unseen')
  t.mock.timers.tick(5 * EVERY_MS)
  assert.deepEqual([asked.length, applied], [1, []])
  await show('visible')
  // The interval starts anew when the window is seen again: after 2999 ms nothing is asked, one
  // millisecond later the second question is.
  t.mock.timers.tick(EVERY_MS - 1)
  assert.equal(asked.length, 1)
  t.mock.timers.tick(1)
  assert.equal(asked.length, 2)
})

test('known news is read at once, but only where anybody polls', async (t) => {
  // Without a condition nothing polls until it is started, so the first hurry has no effect.
  const { start, hurry } = poll(t)
  hurry()
  t.mock.timers.tick(0)
  assert.equal(asked.length, 0)
  start()
  hurry()
  t.mock.timers.tick(0)
  // What is being read by then may be older.
  hurry()
  // This read began before the last hurry, so its answer is applied but isn't enough: another read
  // follows after 0 ms instead of 3000 and brings the news.
  await arrive('old')
  t.mock.timers.tick(0)
  await arrive('news')
  assert.deepEqual(applied, ['old', 'news'])
})
