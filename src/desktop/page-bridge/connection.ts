/*
 * Carries a page's requests and one-way messages to the main process over one WebSocket, and
 * brings answers and events back. `invoke` numbers each request and keeps its promise in `waiting`
 * until a message with the same id settles it, while notes go to the listeners of their channel.
 * Frames sent before the socket opens are queued in `unsent` and leave in their order.
 */
import type { BridgeTransport } from '#bridge/bridge.ts'
import type { BridgeSettings } from './settings.ts'
import {
  type Frame,
  MAX_FRAME_BYTES,
  messageReader,
  packMessage,
  type PageMessage,
} from '../message-format.ts'
import { listenApart } from './listen-apart.ts'

// The page can replace every function of the browser. What touches the secret or the connection is taken first.
const NativeWebSocket = WebSocket
// oxlint-disable-next-line typescript/unbound-method -- it is called with its socket below
const sendOn = WebSocket.prototype.send
const call = Reflect.apply

/** Proves itself with the token, once, before any script of the page has run. */
export function connectToMainProcess({ token, origin }: BridgeSettings): BridgeTransport {
  // The token travels as a second subprotocol, because a page's WebSocket can't set headers of its
  // own. Replacing `http` also turns `https` into `wss`.
  const socket = new NativeWebSocket(`${origin.replace('http', 'ws')}/bridge`, ['bridge', token])
  socket.binaryType = 'arraybuffer'
  const waiting = new Map<number, { resolve: (value: unknown) => void; reject: (error: Error) => void }>()
  const listeners = new Map<string, Set<(...payload: unknown[]) => void>>()
  const read = messageReader()
  let unsent: Frame[] | null = []
  let closed = false
  let lastId = 0

  listenApart(socket, {
    open: () => {
      for (const frame of unsent ?? []) call(sendOn, socket, [frame])
      unsent = null
    },
    message: (frame) => {
      const message = read(typeof frame === 'string' ? frame : new Uint8Array(frame))
      if (message) receive(message)
    },
    close: () => {
      closed = true
      // No answer can arrive any more, so what still waits is rejected instead of hanging for
      // ever.
      for (const { reject } of waiting.values()) reject(new Error('The connection to the studio was lost.'))
      waiting.clear()
    },
  })

  function send(message: PageMessage): void {
    const frames = packMessage(message)
    // All frames are checked before the first one leaves: half a message would keep the reader
    // waiting for the rest.
    if (frames.some((frame) => frame.length > MAX_FRAME_BYTES)) {
      throw new Error('This is too large to be handed over.')
    }
    for (const frame of frames) {
      if (unsent) unsent.push(frame)
      else call(sendOn, socket, [frame])
    }
  }

  function receive(message: PageMessage): void {
    if (message.kind === 'note') {
      for (const listener of listeners.get(message.channel) ?? []) listener(...message.args)
    } else if (message.kind !== 'request') {
      const request = waiting.get(message.id)
      waiting.delete(message.id)
      if (message.kind === 'answer') request?.resolve(message.value)
      else request?.reject(new Error(message.message))
    }
  }

  return {
    invoke: (channel, args) =>
      new Promise((resolve, reject) => {
        if (closed) return reject(new Error('The connection to the studio was lost.'))
        lastId += 1
        send({ kind: 'request', id: lastId, channel, args })
        // Comes after `send`, so that a message it refuses rejects the promise and leaves no entry
        // behind. The answer can't be missed, since socket events are handled only after this code
        // has run.
        waiting.set(lastId, { resolve, reject })
      }),
    send: (channel, args) => send({ kind: 'note', channel, args }),
    subscribe: (channel, listener) => {
      const ofChannel = listeners.get(channel) ?? new Set()
      listeners.set(channel, ofChannel.add(listener))
      return () => ofChannel.delete(listener)
    },
  }
}
