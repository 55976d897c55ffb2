import { request } from './members.ts'

export const onboardingMembers = {
  requestOnboardingCall: request<[email: string, from: string], unknown>(
    'onboarding:request-call',
    (email, from) => [email, from],
  ),
}
