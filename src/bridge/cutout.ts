import { asIs, request } from './members.ts'

export const cutoutMembers = {
  startCutout: request<[request: unknown], unknown>('cutout:start', asIs),
}
