import type { EventChannel, EventPayload } from '#bridge/events.ts'

/** Sends to every open window and answers what went wrong with those that couldn't be reached. */
type SendToWindows = (channel: string, ...payload: unknown[]) => unknown[]

let sendToWindows: SendToWindows = () => []

/** The windows' side, handed in by the start-up code. */
export function setBroadcastTarget(send: SendToWindows): void {
  sendToWindows = send
}

/** Sends an event to every open window. One that can't be reached is skipped; its error is answered. */
export function broadcast<C extends EventChannel>(channel: C, ...payload: EventPayload<C>): unknown[] {
  try {
    return sendToWindows(channel, ...payload)
  } catch (error) {
    // Work that only reports its progress must not end here.
    return [error]
  }
}
