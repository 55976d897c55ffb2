import { asIs, request } from './members.ts'

export const feedbackMembers = {
  sendFeedback: request<[content: string], unknown>('feedback:send', asIs),
}
