import { asIs, request } from './members.ts'

export const mockupMembers = {
  analyzeMockup: request<[request: unknown], unknown>('mockup:analyze', asIs),
}
