import { mediaUrl } from '#interface/media/media-urls.ts'
import { missingSocialFiles, requireSocialFiles, type SocialFile } from '#shared/social/social-files.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { SocialPostLook } from './social-post-look.ts'

/** Throws when a picture or the logo was deleted from the library: the drawn post would have a gap there. */
export function requirePostFiles(template: SocialTemplate, look: SocialPostLook): Promise<void> {
  return requireSocialFiles(template, look, isStored)
}

export function missingPostFiles(template: SocialTemplate, look: SocialPostLook): Promise<SocialFile[]> {
  return missingSocialFiles(template, look, isStored)
}

function isStored({ kind, name }: SocialFile): Promise<boolean> {
  const answer = fetch(mediaUrl(kind === 'logo' ? 'svg-master' : 'media', name), { method: 'HEAD' })
  // Where there is no page, nobody can tell.
  return answer.then(
    ({ ok }) => ok,
    () => true,
  )
}
