import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

export const feedbackMembers = {
  sendFeedback: request<[content: string], IpcResult>('feedback:send', asIs),
}
