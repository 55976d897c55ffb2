import type { EventChannel, EventPayload } from '#bridge/events.ts'

type SendToWindows = (channel: string, ...payload: unknown[]) => void

let sendToWindows: SendToWindows = () => {}

/** The windows' side, handed in by the start-up code. */
export function setBroadcastTarget(send: SendToWindows): void {
  sendToWindows = send
}

/** Sends an event to every open window. A window that can't be reached is skipped. */
export function broadcast<C extends EventChannel>(channel: C, ...payload: EventPayload<C>): void {
  sendToWindows(channel, ...payload)
}
