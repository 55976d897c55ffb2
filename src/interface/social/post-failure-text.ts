import { keptFailureText } from '#interface/base/use-notify.ts'
import { translate } from '#interface/messages.ts'
import { SOCIAL_RUN_INTERRUPTED } from '#shared/social/social-posts.ts'

/** What a post's record says of its failed work, in words that help. */
export function postFailureText(error: string): string {
  if (error === SOCIAL_RUN_INTERRUPTED) return translate('social.interrupted')
  return keptFailureText(error)
}
