import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

/** Longer texts are cut, by the form and by the main process. */
export const FEEDBACK_MAX_LENGTH = 2000

export const feedbackMembers = {
  sendFeedback: request<[content: string], IpcResult>('feedback:send', asIs),
}
