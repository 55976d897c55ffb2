import type { WebSocket } from 'ws'
import { packMessage, type PageMessage } from './message-format.ts'

/** The page may be gone by the time its answer is ready. */
export function sendMessage(socket: WebSocket, message: PageMessage): void {
  if (socket.readyState !== socket.OPEN) return
  // A browser takes longer to receive text than its bytes, which shows in lists of many megabytes.
  for (const frame of packMessage(message)) socket.send(frame, { binary: true })
}
