import { createHash } from 'node:crypto'
import { clipSocialBrief } from '#shared/social/social-sanitizer.ts'
import { SOCIAL_BRIEF_MAX, type SocialTemplate } from '#shared/social/social-template.ts'

const STEP = ' → '

/** What stays when a layout takes the place of another one: pictures, history, kind, and who designed the post. */
export function carrySocialTemplateIdentity(
  previous: SocialTemplate,
  next: SocialTemplate,
  instruction: string,
): SocialTemplate {
  const { id, pool, pendingSlots, pendingError, postType, modelId } = previous
  const brief = briefHistory(previous.brief ?? '', instruction)
  return {
    ...next,
    id,
    ...(pool?.length && { pool }),
    // One that failed won't come any more.
    ...(pendingSlots?.length && !pendingError && { pendingSlots }),
    ...(brief && { brief }),
    ...(postType && { postType }),
    ...(modelId && { modelId }),
  }
}

/** Everything that was asked for. What no longer fits is forgotten from the beginning on, step by step. */
function briefHistory(brief: string, instruction: string): string {
  const steps = [...brief.split(STEP), instruction.trim()].filter(Boolean)
  while (steps.length > 1 && steps.join(STEP).length > SOCIAL_BRIEF_MAX) steps.shift()
  return clipSocialBrief(steps.join(STEP))
}

/** The same for as long as the layout looks the same, whoever wrote it and whichever pictures have landed in it. */
export function layoutVersion(layout: SocialTemplate): string {
  const { id: _id, pool: _pool, pendingSlots: _slots, pendingError: _error, ...others } = layout
  const { brief: _brief, postType: _type, modelId: _model, ...look } = others
  return createHash('sha256').update(JSON.stringify(look)).digest('hex').slice(0, 16)
}

/** Whether two layouts, as they were read from the store, are the same in every respect. */
export function isSameLayout(one: SocialTemplate, other: SocialTemplate | undefined): boolean {
  // The same drawing under another id is no other layout.
  return Boolean(other) && JSON.stringify({ ...one, id: '' }) === JSON.stringify({ ...other, id: '' })
}
