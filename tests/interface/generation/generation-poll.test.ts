/*
 * Polling for a generation is tested against a bridge that answers from a prepared list and counts
 * how often it is read. A read can be set off by a settled event or by the interval, and a poll
 * ends with one delivered record or with its scope. The counters and the set of listeners show
 * that nothing is read too often and that no listener is left behind.
 */
import assert from 'node:assert/strict'
import { beforeEach, test } from 'node:test'
import { effectScope } from 'vue'
import type { GenerationRecord } from '#shared/generation/generation-records.ts'

type Answer = { ok: true; image: Partial<GenerationRecord> } | { ok: false; error: string }

/** What the next reads answer; the last one stays. */
let answers: Answer[] = []
let reads = 0
let closed: Answer = { ok: false, error: 'Not found.' }
const listeners = new Set<(event: { id: string }) => void>()

const appBridge = {
  getGeneration: async () => {
    reads += 1
    // Answers are used up one by one, but the last is repeated, so a list of one stands for a
    // state that does not change.
    return answers.length > 1 ? answers.shift() : answers[0]
  },
  // Closing is not counted as a read.
  clientTimeoutGeneration: async () => closed,
  onGenerationSettled: (listener: (event: { id: string }) => void) => {
    listeners.add(listener)
    return () => listeners.delete(listener)
  },
}
// The bridge has to be in place before the poll is imported.
Object.defineProperty(globalThis, 'window', { value: { appBridge } })
const { useGenerationPoll } = await import('#interface/generation/use-generation-poll.ts')

const seed = {
  prompt: 'A hill',
  modelId: 'maker/one',
  aspectRatio: '1:1',
  outputFormat: 'jpg' as const,
  createdAt: 1,
  referenceFileNames: [],
}
const image = (status: GenerationRecord['status']): Answer => ({ ok: true, image: { id: 'a', status } })
const missing: Answer = { ok: false, error: 'Not found.' }
const unreadable: Answer = { ok: false, error: 'Database is busy.' }
const settle = (id: string) => {
  for (const listener of listeners) listener({ id })
}
const aMoment = () =>
  new Promise((resolve) => {
    setTimeout(resolve, 20)
  })

beforeEach(() => {
  reads = 0
  closed = missing
})

test('a generation is read the moment it settles, and delivered once', async () => {
  const delivered: string[] = []
  const { poll } = useGenerationPoll({ intervalMs: 2000 })
  answers = [image('processing'), image('completed')]
  const polling = poll('a', seed, ({ status }) => delivered.push(status))
  settle('another')
  await aMoment()
  assert.equal(reads, 0)
  // This read still finds the record processing, so nothing is delivered and the poll goes on. The
  // second event brings the completed one, long before the interval of 2000 ms is over.
  settle('a')
  await aMoment()
  settle('a')
  await polling
  assert.deepEqual([delivered, reads, listeners.size], [['completed'], 2, 0])
})

// No event is sent here, so the poll must read by itself before the time limit.
test('what had failed before anybody could listen is delivered soon', { timeout: 2000 }, async () => {
  answers = [image('failed')]
  const delivered: string[] = []
  await useGenerationPoll().poll('a', seed, ({ status }) => delivered.push(status))
  assert.deepEqual(delivered, ['failed'])
})

test('only a record that stays missing is given up early', async () => {
  // Four missing answers in a row end a poll. In the second case there are four as well, but a
  // found record in between starts the count again. Errors of another kind do not count as
  // missing. A record that stays unsettled is read 11 times, one more than maxAttempts, and then
  // takes the state that closing returns.
  const cases: [answers: Answer[], closed: Answer, reads: number, status: string, error?: string][] = [
    [[missing], missing, 4, 'failed', 'Timed out while waiting for result'],
    [[missing, missing, image('processing'), missing, missing, image('completed')], missing, 6, 'completed'],
    [[unreadable, unreadable, unreadable, unreadable, image('failed')], missing, 5, 'failed'],
    [[image('unsettled')], image('unsettled'), 11, 'unsettled'],
  ]
  for (const [given, closing, expectedReads, status, error] of cases) {
    // Reading takes answers off the list, so it works on a copy.
    answers = [...given]
    closed = closing
    reads = 0
    const { poll } = useGenerationPoll({ intervalMs: 0, maxAttempts: 10 })
    const record = await new Promise<GenerationRecord>((resolve) => {
      void poll('a', seed, resolve)
    })
    assert.deepEqual([reads, record.status, record.error], [expectedReads, status, error])
  }
})

test('with its screen a poll ends, without another request', async () => {
  const scope = effectScope()
  answers = [image('completed')]
  // The scope is stopped before the first read. The promise must still resolve, or whoever awaits
  // it would hang.
  const polling = scope.run(() =>
    useGenerationPoll({ stopWithScope: true }).poll('a', seed, () => assert.fail('nobody waits any more')),
  )
  scope.stop()
  await polling
  assert.deepEqual([reads, listeners.size], [0, 0])
})
