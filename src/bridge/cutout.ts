import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

/** What every job on the user's own machine is told. */
export interface LocalJobPayload {
  fileName: string
  /** The recipe that the job runs under. */
  recipeId: string
  label?: string
  recipeTitle?: string | null
  orchestrationId?: number | null
}

export interface CutoutPayload extends LocalJobPayload {
  autoCrop?: boolean
  /** The source stands on a key colour, which is keyed out as well. */
  keyed?: boolean
}

export const cutoutMembers = {
  startCutout: request<[payload: CutoutPayload], IpcResult<{ jobId: string }>>('cutout:start', asIs),
}
