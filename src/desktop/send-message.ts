import type { WebSocket } from 'ws'
import { packMessage, type PageMessage } from './message-format.ts'

/** The page may be gone by the time its answer is ready. */
export function sendMessage(socket: WebSocket, message: PageMessage): void {
  if (socket.readyState !== socket.OPEN) return
  // A browser takes more than twice as long for a frame of text: with hundreds of brands the window stood still.
  for (const frame of packMessage(message)) socket.send(frame, { binary: true })
}
