import type { EventChannel, EventPayload } from './events.ts'

/** A function of the page's bridge that asks the main process for something and awaits its answer. */
export interface RequestMember<Args extends unknown[], Answer> {
  kind: 'request'
  channel: string
  /** What the channel carries when the page calls the member with these arguments. */
  send: (...args: Args) => unknown[]
  /** Never set: it carries the type of the answer. */
  answer?: Answer
}

/** A function of the page's bridge that tells the main process something and awaits nothing. */
export interface MessageMember<Args extends unknown[]> {
  kind: 'message'
  channel: string
  send: (...args: Args) => unknown[]
}

/** A function of the page's bridge that listens to what the main process tells by itself. */
export interface SubscriptionMember<Channel extends EventChannel> {
  kind: 'subscription'
  channel: Channel
  /** What the listener receives of the payload, where that isn't the payload as it came. */
  receive: (...payload: EventPayload<Channel>) => EventPayload<Channel>
}

export function request<Args extends unknown[], Answer>(
  channel: string,
  send: (...args: Args) => unknown[],
): RequestMember<Args, Answer> {
  return { kind: 'request', channel, send }
}

export function message<Args extends unknown[]>(
  channel: string,
  send: (...args: Args) => unknown[],
): MessageMember<Args> {
  return { kind: 'message', channel, send }
}

export function subscription<Channel extends EventChannel>(
  channel: Channel,
  receive: SubscriptionMember<Channel>['receive'] = (...payload) => payload,
): SubscriptionMember<Channel> {
  return { kind: 'subscription', channel, receive }
}

/** The request carries nothing, whatever the page passes (a click event, for instance). */
export function nothing(): [] {
  return []
}

/** The member's one argument is the request's one argument. */
export function asIs<Argument>(argument: Argument): [Argument] {
  return [argument]
}

/** File contents. They arrive in the main process as bytes, never as text. */
export type BinaryData = ArrayBuffer | Uint8Array
