import { createBridge, type AppBridge } from '#bridge/bridge.ts'
import type { Handle } from '#bridge/handlers.ts'
import { setupAppUpdate } from '#main/shell/app-update.ts'
import { registerChannels } from '#main/shell/channels.ts'

/** The page's own bridge, straight to the handlers of the main process, without a window between them. */
export function openBridge(): { bridge: AppBridge; channels: ReadonlySet<string> } {
  const listeners = new Map<string, (event: unknown, ...sent: unknown[]) => unknown>()
  const handle: Handle = (channel, listener) => void listeners.set(channel, listener)
  registerChannels(handle)
  setupAppUpdate(handle)
  const bridge = createBridge({
    invoke: async (channel, args) => {
      const listener = listeners.get(channel)
      if (!listener) throw new Error(`No handler registered for '${channel}'`)
      return listener(null, ...structuredClone(args))
    },
    send: () => {},
    subscribe: () => () => {},
  })
  return { bridge, channels: new Set(listeners.keys()) }
}
