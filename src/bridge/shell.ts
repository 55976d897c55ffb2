import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

export const shellMembers = {
  /** Https links only, in the user's own browser. */
  openExternalUrl: request<[url: string], IpcResult>('shell:open-external', asIs),
}
