import { nothing, request } from './members.ts'

export const appVersionsMembers = {
  fetchAppVersions: request<[], unknown>('app-versions:list', nothing),
}
