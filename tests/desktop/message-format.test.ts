/*
 * Packs messages into frames and reads them back, to show that values, types and order survive the
 * way between page and studio. Both tests go through acrossTheBridge, which uses one reader for
 * all frames, because a message may be spread over several and the reader has to remember the
 * earlier ones.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { messageReader, packMessage, type PageMessage } from '#desktop/message-format.ts'

function acrossTheBridge(...messages: PageMessage[]): PageMessage[] {
  const read = messageReader()
  const frames = messages.flatMap(packMessage)
  // The reader answers null for a frame that does not complete a message yet, and those answers
  // are dropped.
  return frames
    .map((frame) => read(typeof frame === 'string' ? frame : Buffer.from(frame)))
    .filter((message) => message !== null)
}

test('messages arrive as they were, with small and large bytes in their places', () => {
  const large = new Uint8Array(100_000).fill(7)
  const payload = {
    fileName: 'ą.png',
    data: large,
    nothing: undefined,
    at: new Date(5),
    files: [{ data: large }],
  }
  const note: PageMessage = { kind: 'note', channel: 'a:b', args: [new Uint8Array([1]), null] }
  const request: PageMessage = {
    kind: 'request',
    id: 1,
    channel: 'c:d',
    args: [payload, large.slice().buffer],
  }
  // The same note goes before and after the large request, so anything the reader kept from the
  // request would show in the third message.
  const [first, second, third] = acrossTheBridge(note, request, note)
  assert.ok(first?.kind === 'note' && third?.kind === 'note' && second?.kind === 'request')
  assert.deepEqual([...(first.args[0] as Uint8Array)], [1])
  assert.deepEqual(third, first)

  const [received, buffer] = second.args as [typeof payload, ArrayBuffer]
  // Comparing the keys proves that the undefined field is still there, which reading its value
  // could not.
  assert.deepEqual(Object.keys(received), Object.keys(payload))
  assert.deepEqual([received.fileName, received.nothing, received.at], ['ą.png', undefined, new Date(5)])
  for (const bytes of [received.data, received.files[0]?.data, new Uint8Array(buffer)]) {
    assert.equal(Buffer.compare(bytes ?? Buffer.alloc(0), large), 0)
  }
  // Packing must leave the sender's own object as it was, with its bytes in place.
  assert.equal(payload.data, large)
})

test('plain and other values come out as they went in, also when text travels as its bytes', () => {
  // The first two are text that looks like broken JSON and an object with a quote in its key and
  // half a surrogate pair; the third holds values that JSON cannot carry.
  for (const value of [
    '[1',
    { 'ą"': [1, -2.5e300, true, null, '\ud83d'] },
    [undefined, NaN, -Infinity, 5n],
  ]) {
    const message: PageMessage = { kind: 'answer', id: 1, value }
    assert.deepEqual(acrossTheBridge(message), [message])
    const bytes = packMessage(message).map((frame) => Buffer.from(frame))
    // Nothing is filtered here, so the comparison also shows that each of these messages fits in a
    // single frame.
    assert.deepEqual(bytes.map(messageReader()), [message])
  }
})
