/*
 * Joins the page's bridge to the main process handlers in memory. Calls from the page find their
 * handler by channel name, and `tell` carries broadcasts the other way.
 */
import { createBridge, type AppBridge } from '#bridge/bridge.ts'
import type { Handle } from '#bridge/handlers.ts'
import { setupAppUpdate } from '#main/shell/app-update.ts'
import { registerChannels } from '#main/shell/channels.ts'

interface PageLessBridge {
  bridge: AppBridge
  channels: ReadonlySet<string>
  /** Tells whoever subscribed through the bridge: `setBroadcastTarget(tell)`. */
  tell: (channel: string, ...payload: unknown[]) => unknown[]
}

/** The page's own bridge, straight to the handlers of the main process, without a window between them. */
export function openBridge(): PageLessBridge {
  const listeners = new Map<string, (event: unknown, ...sent: unknown[]) => unknown>()
  const subscribers = new Map<(...payload: unknown[]) => void, string>()
  // A second handler for the same channel would replace the first without an error.
  const handle: Handle = (channel, listener) => void listeners.set(channel, listener)
  registerChannels(handle)
  setupAppUpdate(handle)
  const bridge = createBridge({
    invoke: async (channel, args) => {
      const listener = listeners.get(channel)
      if (!listener) throw new Error(`No handler registered for '${channel}'`)
      // Arguments are copied as they would be between processes, so a handler cannot change the
      // caller's objects, and a function among them throws. There is no event, hence the null.
      return listener(null, ...structuredClone(args))
    },
    send: () => {},
    subscribe: (channel, subscriber) => {
      subscribers.set(subscriber, channel)
      return () => subscribers.delete(subscriber)
    },
  })
  const tell: PageLessBridge['tell'] = (channel, ...payload) => {
    for (const [subscriber, wanted] of subscribers) if (wanted === channel) subscriber(...payload)
    return []
  }
  // The names are a snapshot, so both registrations have to come first.
  return { bridge, channels: new Set(listeners.keys()), tell }
}
