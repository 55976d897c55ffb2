import { message, nothing, request, subscription } from './members.ts'

export const appMembers = {
  notifyAppReady: message<[]>('app:renderer-ready', nothing),
  getAppVersion: request<[], unknown>('app:get-version', nothing),
  getDeviceId: request<[], unknown>('app:get-device-id', nothing),
  refreshAfterError: request<[], unknown>('app:recover-state', nothing),
  onRuntimeRefreshed: subscription('app:runtime-refreshed'),
}
