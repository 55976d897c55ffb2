import type { IpcResult } from './ipc-result.ts'
import { message, nothing, request, subscription } from './members.ts'

export interface AppBuild {
  version: string
  /** This build knows the maker's service: it takes feedback, call requests and usage statistics. */
  hasMakerService: boolean
  /** There is somewhere to ask for a newer version. */
  hasUpdates: boolean
}

export const appMembers = {
  /** The page has painted: the window may be shown. */
  notifyAppReady: message<[]>('app:renderer-ready', nothing),
  getAppVersion: request<[], IpcResult<AppBuild>>('app:get-version', nothing),
  getDeviceId: request<[], IpcResult<{ deviceId: string; source: string }>>('app:get-device-id', nothing),
  /** Waits for a refresh of models and balance. */
  refreshAfterError: request<[], void>('app:recover-state', nothing),
  onRuntimeRefreshed: subscription('app:runtime-refreshed'),
}
