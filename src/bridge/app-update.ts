import { nothing, request, subscription } from './members.ts'

export const appUpdateMembers = {
  getReadyAppUpdate: request<[], unknown>('app-update:get-ready', nothing),
  checkAppUpdate: request<[], unknown>('app-update:check', nothing),
  installAppUpdate: request<[], unknown>('app-update:install', nothing),
  countActiveGenerations: request<[], unknown>('app-update:active-generations', nothing),
  onAppUpdateReady: subscription('app-update:ready'),
}
