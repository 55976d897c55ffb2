/*
 * Types the bridge that tests call through `window` in the page.
 */
import type { AppBridge } from '#bridge/bridge.ts'

declare global {
  interface Window {
    readonly appBridge: AppBridge
  }
}
