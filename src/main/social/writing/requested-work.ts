import { requireApiKey } from '#main/spending/account/openrouter-keys.ts'
import { isActiveSocialFormatId, socialFormat } from '#shared/social/social-formats.ts'
import { finishedFormats, isSocialPostBusy, type SocialCreation } from '#shared/social/social-posts.ts'
import { announcePost, carryOutRun, startRun } from '../creation-runs.ts'
import { updateSocialCreation } from '../social-creations.ts'
import { getSocialCreationBySourcePost, getSocialCreation } from '../social-creations.ts'
import { requirePost } from '../social-requests.ts'
import { addSocialCreationFormats, approveSocialCreation, formatsToLayOut } from './adapt-post.ts'
import { requireFinishedLayout } from './refine-post.ts'
import { reviewCreationLayout } from './review-layout.ts'

/** Has one format looked at again, or all of them. What is said of each stands on the post in the end. */
export function reviewSocialCreationFormat(id: string, format: string, allFormats = false): SocialCreation {
  requireApiKey()
  const post = requirePost(id)
  requireFinishedLayout(post, format)
  const targets = allFormats ? finishedFormats(post, format) : [format]
  const started = startRun(id, 'refine', format)
  void carryOutRun(id, { label: 'review', fallback: 'The post could not be reviewed.' }, async () => {
    const lines: string[] = []
    // One after the other: the reviewer of the next format may read what the last one has mended.
    for (const target of targets) {
      const { verdict, reply } = await reviewCreationLayout(id, target)
      const line = verdict === 'skipped' ? `Not reviewed: ${reply}.` : reply
      lines.push(targets.length > 1 ? `${socialFormat(target).ratioLabel}: ${line}` : line)
    }
    updateSocialCreation(id, { reply: lines.join('\n') || null })
    announcePost(id)
  })
  return started
}

/** Brings every format of the post to a layout, and the wanted ones into the post. */
export async function layOutSocialCreationFormats(
  id: string,
  wanted: readonly string[],
): Promise<SocialCreation> {
  requireApiKey()
  const post = requirePost(id)
  const unknown = wanted.filter((format) => !isActiveSocialFormatId(format))
  if (unknown.length > 0) throw new Error(`Unknown format(s): ${unknown.join(', ')}.`)
  const added = wanted.filter((format) => !post.formats.includes(format))
  const extended = added.length > 0 ? await addSocialCreationFormats(id, added) : post
  if (isSocialPostBusy(extended)) return extended
  return extended.approved && formatsToLayOut(extended).length === 0 ? extended : approveSocialCreation(id)
}

/** A post of the brand, by its own id or by the one that it had in an earlier version. */
export function resolveSocialCreation(brandId: string, ref: string): SocialCreation | null {
  const post = getSocialCreation(ref) ?? getSocialCreationBySourcePost(ref)
  return post?.brandId === brandId ? post : null
}
