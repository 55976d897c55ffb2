import { asIs, request } from './members.ts'

export const appSettingsMembers = {
  getAppSetting: request<[key: string], unknown>('app-settings:get', asIs),
  setAppSetting: request<[key: string, value: unknown], unknown>('app-settings:set', (key, value) => [
    { key, value },
  ]),
}
