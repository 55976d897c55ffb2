import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

export const appSettingsMembers = {
  /** Only the interface's own settings can be read and written here. */
  getAppSetting: request<[key: string], IpcResult<{ value: string | null }>>('app-settings:get', asIs),
  setAppSetting: request<[key: string, value: string], IpcResult>('app-settings:set', (key, value) => [
    { key, value },
  ]),
}
