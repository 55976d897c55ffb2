/*
 * Checks a list that is read as a whole and kept current by single records in between. Each
 * request stays open until the test resolves or rejects it, so the test decides what happens while
 * one is on its way. The listener count rises with a subscription and falls with its clean-up, and
 * so tells how many are open now. List, requests and count are new for each test, and stopping the
 * scope ends what was started in it.
 */
import assert from 'node:assert/strict'
import { afterEach, beforeEach, test } from 'node:test'
import { type EffectScope, effectScope, nextTick, ref } from 'vue'
import { livingList } from '#interface/base/living-list.ts'

interface Note {
  id: string
  updatedAt: number
}
type Answer = { ok: true; notes: Note[] } | { ok: false; error: string }

const note = (id: string, updatedAt = 1): Note => ({ id, updatedAt })
const answers = () => new Promise(setImmediate)

/** Requests for the list that wait for their answer. */
let asked: PromiseWithResolvers<Answer>[]
let listeners: number
let screen: EffectScope
let list: ReturnType<typeof openList>
/**
 * A note 'new' changed at 5 reads as 'new5', so one string checks the content and the order.
 */
const shown = () => list.items.value.map(({ id, updatedAt }) => id + updatedAt).join(' ')

function openList() {
  return livingList({
    ask: () => {
      const request = Promise.withResolvers<Answer>()
      asked.push(request)
      return request.promise
    },
    itemsIn: ({ notes }: { notes: Note[] }) => notes,
    order: (a, b) => b.updatedAt - a.updatedAt,
    listen: () => {
      listeners += 1
      return [() => (listeners -= 1)]
    },
  })
}

beforeEach(() => {
  asked = []
  listeners = 0
  screen = effectScope()
  list = openList()
})
afterEach(() => screen.stop())

test('what happens while a list is on its way outlasts it, and an older record replaces none', async () => {
  const reading = list.refresh()
  list.put(note('new', 5))
  // The answer below still contains this record, because it was asked for before the deletion. It
  // must be left out, and the record put before must be added.
  list.drop('deleted')
  assert.equal(shown(), '', 'one record is no list')
  asked[0]?.resolve({ ok: true, notes: [note('changed', 3), note('deleted', 2), note('old')] })
  await reading
  assert.equal(shown(), 'new5 changed3 old1')

  // The list already has this record from 3, so the one from 2 is ignored. The one from 6 replaces
  // it and moves to the front, as the latest change comes first.
  list.put(note('changed', 2))
  assert.equal(shown(), 'new5 changed3 old1')
  list.put(note('changed', 6))
  assert.equal(shown(), 'changed6 new5 old1')
})

test('a list that cannot be had leaves the earlier one', async () => {
  void list.refresh()
  asked[0]?.resolve({ ok: true, notes: [note('known')] })
  await answers()
  void list.refresh()
  asked[1]?.resolve({ ok: false, error: 'database is locked' })
  await answers()
  assert.deepEqual([shown(), list.failure.value?.error], ['known1', 'database is locked'])
  void list.refresh()
  // A rejected request must end like an answer that reports a failure: the message is kept and the
  // items stay.
  asked[2]?.reject(new Error('The connection is lost.'))
  await answers()
  assert.deepEqual([shown(), list.failure.value?.error], ['known1', 'The connection is lost.'])
})

test('it is read whenever a screen comes to need it, once for all, and followed as long as one does', async () => {
  const isOpen = ref(false)
  screen.run(() => list.keepCurrent(() => isOpen.value))
  // As long as the condition is false there is neither a request nor a subscription.
  assert.deepEqual([asked.length, listeners], [0, 0])
  isOpen.value = true
  await nextTick()
  const other = effectScope()
  other.run(() => list.keepCurrent())
  // The second screen comes while the first request is still open, so it shares that request and
  // the subscription.
  assert.deepEqual([asked.length, listeners], [1, 1])
  asked[0]?.resolve({ ok: true, notes: [] })
  await answers()

  isOpen.value = false
  await nextTick()
  // One of the two screens still needs the list; the subscription ends only with the last one.
  assert.equal(listeners, 1)
  other.stop()
  assert.equal(listeners, 0)
  isOpen.value = true
  await nextTick()
  // Nobody followed the list in the meantime, so it may be out of date and is read again.
  assert.deepEqual([asked.length, listeners], [2, 1])
})
