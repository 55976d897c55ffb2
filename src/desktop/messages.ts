import type { WebSocket } from 'ws'
import { type Frame, messageReader, type PageMessage } from './message-format.ts'
import { sendMessage } from './send-message.ts'
import type { DesktopWindow } from './windows.ts'

/**
 * Who sent a message. Only the top page of a window can: its bridge proves itself with a secret that no other page,
 * no inner frame and no other program ever gets.
 */
export interface MessageSender {
  window: DesktopWindow
}

type Listener = (sender: MessageSender, ...args: unknown[]) => unknown

const requestListeners = new Map<string, Listener>()
const noteListeners = new Map<string, Listener[]>()

/** One listener answers each request channel. What it throws reaches the page as a rejection. */
export function onRequest(channel: string, listener: Listener): void {
  if (requestListeners.has(channel)) throw new Error(`The channel ${channel} has a listener already.`)
  requestListeners.set(channel, listener)
}

/** Listens to a page's one-way messages. The answer is a function that removes the listener. */
export function onNote(channel: string, listener: Listener): () => void {
  noteListeners.set(channel, [...(noteListeners.get(channel) ?? []), listener])
  return () => {
    const others = (noteListeners.get(channel) ?? []).filter((other) => other !== listener)
    noteListeners.set(channel, others)
  }
}

/** Carries the messages of one page, whose bridge has proven itself, until it is closed or loaded anew. */
export function listenToPage(socket: WebSocket, window: DesktopWindow): void {
  window.connect(socket)
  const read = messageReader()
  socket.on('message', (frame: Buffer, isBinary) => {
    const message = readable(isBinary ? frame : frame.toString())
    if (message?.kind === 'request') void answer(message)
    if (message?.kind === 'note') tell(message)
  })
  socket.on('error', (error) => console.error('[main] a page broke its connection:', error))

  /** After a frame that makes no sense nobody knows where the next message begins. The page learns it at once. */
  function readable(frame: Frame): PageMessage | null {
    try {
      return read(frame)
    } catch (error) {
      console.error('[main] a page sent what can not be read:', error)
      socket.terminate()
      return null
    }
  }

  async function answer({ id, channel, args }: PageMessage & { kind: 'request' }): Promise<void> {
    const listener = requestListeners.get(channel)
    try {
      if (!listener) throw new Error(`No handler registered for '${channel}'`)
      send({ kind: 'answer', id, value: await listener({ window }, ...args) })
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error)
      send({ kind: 'failure', id, message: `The request ${channel} failed: ${reason}` })
    }
  }

  function tell({ channel, args }: PageMessage & { kind: 'note' }): void {
    for (const listener of noteListeners.get(channel) ?? []) listener({ window }, ...args)
  }

  function send(message: PageMessage): void {
    sendMessage(socket, message)
  }
}
