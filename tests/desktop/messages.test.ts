import assert from 'node:assert/strict'
import { EventEmitter } from 'node:events'
import { test } from 'node:test'
import type { WebSocket } from 'ws'
import { packMessage, type PageMessage } from '#desktop/message-format.ts'
import { listenToPage, onNote } from '#desktop/messages.ts'
import { DesktopWindow } from '#desktop/windows.ts'

test('a frame that makes no sense ends the connection, so that the page stops waiting', (t) => {
  t.mock.method(console, 'error', () => {})
  const heard: unknown[] = []
  onNote('test:note', (_sender, word) => heard.push(word))
  const [note = new Uint8Array()] = packMessage({ kind: 'note', channel: 'test:note', args: ['hello'] })
  const [halfNote = new Uint8Array()] = packMessage({ kind: 'note' } as PageMessage)
  for (const nonsense of [Uint8Array.of(0xc1, 1, 2), halfNote, new Uint8Array()]) {
    const terminate = t.mock.fn()
    const socket = Object.assign(new EventEmitter(), { terminate })
    listenToPage(socket as unknown as WebSocket, new DesktopWindow({ width: 1, height: 1 }))
    socket.emit('message', Buffer.from(note))
    assert.equal(terminate.mock.callCount(), 0)
    socket.emit('message', Buffer.from(nonsense))
    assert.equal(terminate.mock.callCount(), 1)
  }
  assert.deepEqual(heard, ['hello', 'hello', 'hello'])
})
