import { setImmediate } from 'node:timers/promises'

let lastTurn: Promise<unknown> = Promise.resolve()

/**
 * Wait for it before work on megabytes. When many large answers arrive at once, each gets a turn of the event loop
 * for itself, and the interface its answers in between.
 */
export function ownTurn(): Promise<unknown> {
  lastTurn = lastTurn.then(() => setImmediate())
  return lastTurn
}
