import { nothing, request, subscription } from './members.ts'

export type AppUpdateCheckResult =
  /** Downloaded, or on its way. */
  { status: 'ready' | 'downloading'; version: string } | { status: 'up-to-date' | 'unavailable' | 'error' }

export const appUpdateMembers = {
  /** The version that a restart would install. */
  getReadyAppUpdate: request<[], string | null>('app-update:get-ready', nothing),
  checkAppUpdate: request<[], AppUpdateCheckResult>('app-update:check', nothing),
  /** Does nothing while images are still being made. */
  installAppUpdate: request<[], void>('app-update:install', nothing),
  countActiveGenerations: request<[], number>('app-update:active-generations', nothing),
  onAppUpdateReady: subscription('app-update:ready'),
}
