import type { AppBridge } from '#bridge/bridge.ts'

declare global {
  interface Window {
    readonly appBridge?: AppBridge
  }
}

/** For what must get by without the application, in a plain browser: `optionalBridge.getAppVersion?.()`. */
export const optionalBridge: Partial<AppBridge> = window.appBridge ?? {}

/** The way to the main process. Without the application every request fails as a refused one would. */
export const bridge: AppBridge = window.appBridge ?? new Proxy({} as AppBridge, { get: refuse })

function refuse(_bridge: AppBridge, member: string | symbol) {
  return () => Promise.reject(new Error(`Only the application answers ${String(member)}.`))
}
