/*
 * Declares the request by which the page asks for a call. The email and the asking screen travel
 * as two separate arguments, not as one object.
 */
import type { IpcResult } from './ipc-result.ts'
import { request } from './members.ts'

/** The screens that may ask for a call. */
export const CONTACT_CALL_SOURCES = ['onboarding'] as const
export type ContactCallSource = (typeof CONTACT_CALL_SOURCES)[number]

export const onboardingMembers = {
  requestOnboardingCall: request<[email: string, from: ContactCallSource], IpcResult>(
    'onboarding:request-call',
    (email, from) => [email, from],
  ),
}
