import { asIs, request } from './members.ts'

export const upscaleMembers = {
  startUpscale: request<[request: unknown], unknown>('upscale:start', asIs),
}
