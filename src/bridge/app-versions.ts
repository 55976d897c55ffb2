import type { IpcResult } from './ipc-result.ts'
import { nothing, request } from './members.ts'

export interface AppVersionInfo {
  id: unknown
  version: string
  downloadUrl: string | null
  changelog: string | null
  createdAt: unknown
}

export const appVersionsMembers = {
  fetchAppVersions: request<[], IpcResult<{ versions: AppVersionInfo[] }>>('app-versions:list', nothing),
}
