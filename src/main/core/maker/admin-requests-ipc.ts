/*
 * Connects four groups of bridge calls to the functions that talk to the maker's service. Every
 * handler does its work inside tryAnswer, which is given a failure text of its own, and the two
 * that read wrap their result in an object with a named field. The two that send check their
 * arguments at run time first, since the declared types don't bind what comes over the bridge.
 */
import { adminMessagesMembers } from '#bridge/admin-messages.ts'
import { appVersionsMembers } from '#bridge/app-versions.ts'
import { feedbackMembers } from '#bridge/feedback.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { CONTACT_CALL_SOURCES, onboardingMembers } from '#bridge/onboarding.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import {
  fetchAppVersions,
  fetchLatestAdminMessage,
  requestOnboardingCall,
  sendFeedback,
} from './admin-requests.ts'

/** What is exchanged with the maker: messages and versions to read, feedback and call requests to send. */
export function registerAdminRequestsIpc(handle: Handle): void {
  registerHandlers(handle, adminMessagesMembers, {
    fetchLatestAdminMessage: () =>
      tryAnswer('Failed to load message.', async () => ({ message: await fetchLatestAdminMessage() })),
  })
  registerHandlers(handle, appVersionsMembers, {
    fetchAppVersions: () =>
      tryAnswer('Failed to load versions.', async () => ({ versions: await fetchAppVersions() })),
  })
  registerHandlers(handle, feedbackMembers, {
    sendFeedback: (content) =>
      tryAnswer('Failed to send feedback.', async () => {
        if (typeof content !== 'string') throw new Error('Feedback must be a string.')
        await sendFeedback(content)
      }),
  })
  registerHandlers(handle, onboardingMembers, {
    requestOnboardingCall: (email, from) =>
      tryAnswer('Failed to send the request.', async () => {
        if (typeof email !== 'string') throw new Error('Email must be a string.')
        // What goes on is the constant found in the list, not the caller's value, so the type is
        // narrowed without a cast and an unlisted source stops here.
        const source = CONTACT_CALL_SOURCES.find((known) => known === from)
        if (!source) throw new Error('Unknown request source.')
        await requestOnboardingCall(email, source)
      }),
  })
}
