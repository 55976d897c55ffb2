import type { AppBridge } from '#bridge/bridge.ts'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { handInCreativeStores } from '#main/shell/creative-stores.ts'
import { openBridge } from '../tests/support/bridge.ts'

/**
 * Lets code of the interface run in this process, which has no page: what it asks for reaches the main process
 * directly. Call it before anything of the interface is imported.
 */
export function standInForPage(): AppBridge {
  const { bridge: appBridge, tell } = openBridge()
  setBroadcastTarget(tell)
  handInCreativeStores()
  Object.defineProperty(globalThis, 'window', { value: { appBridge, addEventListener: () => {} } })
  return appBridge
}
