import type { AppBridge } from '#bridge/bridge.ts'

declare global {
  interface Window {
    readonly appBridge?: AppBridge
  }
}

/** The way to the main process. Without it, in a plain browser, every call fails. */
export const bridge = (window.appBridge ?? {}) as AppBridge

/** The same, for what must get by without: `optionalBridge.getAppVersion?.()`. */
export const optionalBridge: Partial<AppBridge> = bridge
