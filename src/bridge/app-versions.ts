import type { IpcResult } from './ipc-result.ts'
import { nothing, request } from './members.ts'

export interface AppVersionInfo {
  id: string | number
  version: string
  downloadUrl: string | null
  changelog: string | null
  /** As the service sends it: a date or a number. */
  createdAt: string | number | null
}

export const appVersionsMembers = {
  fetchAppVersions: request<[], IpcResult<{ versions: AppVersionInfo[] }>>('app-versions:list', nothing),
}
