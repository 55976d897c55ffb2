/*
 * Declares the request that starts an upscale, a local job's payload plus the scale. It answers a
 * job id, not the picture.
 */
import type { UpscaleScale } from '#shared/media/upscale-recipe.ts'
import type { LocalJobPayload } from './cutout.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

export interface UpscalePayload extends LocalJobPayload {
  scale: UpscaleScale
}

export const upscaleMembers = {
  startUpscale: request<[payload: UpscalePayload], IpcResult<{ jobId: string }>>('upscale:start', asIs),
}
