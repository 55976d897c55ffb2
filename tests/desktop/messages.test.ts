/*
 * Plays the page's side of a connection with an event emitter in place of the socket, and checks
 * what the studio makes of the frames it receives. Each test packs real messages, emits them as
 * the socket would and looks at the handlers, the window or the chosen language afterwards.
 * Handlers registered by onNote are not tied to one connection, so a single registration hears
 * every socket of a test.
 */
import assert from 'node:assert/strict'
import { EventEmitter } from 'node:events'
import { mock, test } from 'node:test'
import type { WebSocket } from 'ws'
import { packMessage, type PageMessage } from '#desktop/message-format.ts'
import { listenToPage, onNote } from '#desktop/messages.ts'
import { inUserLanguage } from '#desktop/user-language.ts'
import { DesktopWindow } from '#desktop/windows.ts'

/** A page's connection. */
function connectPage(window = new DesktopWindow({ width: 1, height: 1 })) {
  // Only the events and terminate are needed; the mock counts how often the connection was ended.
  const socket = Object.assign(new EventEmitter(), { terminate: mock.fn() })
  listenToPage(socket as unknown as WebSocket, window)
  return socket
}

test('a frame that makes no sense ends the connection, so that the page stops waiting', (t) => {
  t.mock.method(console, 'error', () => {})
  const heard: unknown[] = []
  onNote('test:note', (_sender, word) => heard.push(word))
  const [note = new Uint8Array()] = packMessage({ kind: 'note', channel: 'test:note', args: ['hello'] })
  const [halfNote = new Uint8Array()] = packMessage({ kind: 'note' } as PageMessage)
  // Three kinds of nonsense: bytes that form no message, a note without channel and arguments, and
  // an empty frame. Each gets a new connection, on which a good note is heard first and does no
  // harm; hence the three hellos at the end.
  for (const nonsense of [Uint8Array.of(0xc1, 1, 2), halfNote, new Uint8Array()]) {
    const socket = connectPage()
    socket.emit('message', Buffer.from(note))
    assert.equal(socket.terminate.mock.callCount(), 0)
    socket.emit('message', Buffer.from(nonsense))
    assert.equal(socket.terminate.mock.callCount(), 1)
  }
  assert.deepEqual(heard, ['hello', 'hello', 'hello'])
})

test('what a page says as it goes is heard, before its window counts as closed', async () => {
  const heard: unknown[] = []
  onNote('test:last', ({ window }, word) => heard.push(word, window.isClosed()))
  const [note = new Uint8Array()] = packMessage({ kind: 'note', channel: 'test:last', args: ['saved'] })
  const window = new DesktopWindow({ width: 1, height: 1 })
  const socket = connectPage(window)
  // Leaving only begins here, and its promise settles after the socket has closed. The note comes
  // in between and must still find the window open.
  const closed = window.leave()
  socket.emit('message', Buffer.from(note))
  socket.emit('close')
  await closed
  assert.deepEqual(heard, ['saved', false])
  assert.ok(window.isClosed())
})

test('boxes speak the language that the user sees, whatever a page says that only draws', () => {
  // The off-screen page speaks last, so if its language counted, the answer would be 'Quit'.
  for (const [language, offScreen] of [
    ['pl', false],
    ['en', true],
  ] as const) {
    const [note = new Uint8Array()] = packMessage({
      kind: 'note',
      channel: 'window:language',
      args: [language],
    })
    connectPage(new DesktopWindow({ width: 1, height: 1, offScreen })).emit('message', Buffer.from(note))
  }
  assert.equal(inUserLanguage({ en: 'Quit', pl: 'Zakończ' }), 'Zakończ')
})
