import { translate } from '#interface/messages.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'

/** As lists and dialogs show it: a post may have no name yet. */
export function postName({ name }: Pick<SocialCreation, 'name'>): string {
  return name || translate('social.untitled')
}
