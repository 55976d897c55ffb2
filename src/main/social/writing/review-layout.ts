/*
 * Sends one stored layout of a post, rendered as a picture, to a layout model and turns the answer
 * into a verdict. The post and its pictures are read first, then the prompt is built and the
 * answer parsed, with failures of that middle part caught on the way. Nothing is stored until the
 * answer is back and the layout still matches the one that the review began with. An 'ok' then
 * changes only the reply of the post, while a 'fixed' replaces the layout through storeLayout.
 */
import { getBrand } from '#main/brands/brand-store.ts'
import { PaidCallError } from '#main/core/paid-call-error.ts'
import { clipText } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failureSentence } from '#shared/failures.ts'
import { textOrEmpty } from '#shared/records.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { buildSocialRefineUserPrompt } from '../prompts/refine-prompt.ts'
import {
  SOCIAL_REVIEW_INSTRUCTION,
  SOCIAL_REVIEW_NO_REMOVALS,
  SOCIAL_REVIEW_PROTOCOL,
} from '../prompts/review-texts.ts'
import { socialRefineSystemPrompt } from '../prompts/system-prompts.ts'
import { announcePost } from '../creation-runs.ts'
import { getSocialCreation, updateSocialCreation } from '../social-creations.ts'
import { readBrandLogoAspect } from './brand-mark.ts'
import { carrySocialTemplateIdentity, isSameLayout } from './layout-identity.ts'
import { askLayoutModel } from './layout-model.ts'
import { poolAttachments } from './pool-entries.ts'
import { renderForModel } from './post-render.ts'
import { type LayoutPictures, readLayoutPictures, settledLayout } from './settled-layout.ts'
import { readLayoutReply, storeLayout, takeInLayout } from './written-layouts.ts'

/**
 * Goes into the debug record as the instruction; the model itself gets SOCIAL_REVIEW_INSTRUCTION.
 */
export const SOCIAL_REVIEW_LABEL = 'Auto-review'
/** Of what a model says to the user. */
export const SOCIAL_REPLY_MAX = 3000

export interface ReviewVerdict {
  verdict: 'skipped' | 'ok' | 'fixed'
  /** What the reviewer says, or why there was no review. */
  reply: string
}

/**
 * Has another model than the writer look at the post, and mend what it finds. It sees the post as it is when the review
 * starts: what it says of one that changed meanwhile is dropped.
 */
export async function reviewCreationLayout(id: string, format: string): Promise<ReviewVerdict> {
  const post = getSocialCreation(id)
  const layout = post?.layouts[format]
  // A post that exists but has no layout in this format ends here too.
  if (!post || !layout) return skipped('the post is gone')
  // Has to be asked of the stored layout: settledLayout strips pendingSlots.
  if (layout.pendingSlots) return skipped('a picture is still being drawn')
  const brand = post.brandId ? getBrand(post.brandId) : null
  const pictures = await readLayoutPictures(layout, brand)
  if (!pictures) return skipped('a picture of the post could not be read')
  const review = await reviewSocialTemplate({ post, brand, format, layout, pictures })
  if (!review) {
    return skipped('the post could not be rendered for the reviewer, or the answer was unusable')
  }
  if (review.verdict === 'skipped') return review
  // The post was free to change during the awaits above, so it is read again. The comparison needs
  // the layout as it was stored, not the settled copy that the reviewer saw, whose pool differs.
  if (!isSameLayout(layout, getSocialCreation(id)?.layouts[format])) {
    return skipped('the post changed while the review ran')
  }
  if (review.verdict === 'ok') {
    // With an empty reply, the trim leaves "OK." without a trailing space.
    const reply = `OK. ${review.reply}`.trim()
    updateSocialCreation(id, { reply })
    announcePost(id)
    return { verdict: 'ok', reply }
  }
  const { template, reply, exchange } = review
  // Announces the post itself, so no announcePost follows. It throws if the post has gone by then,
  // and for the first format it also renames the post after the layout.
  await storeLayout(post, format, template, { changes: { reply: reply || null }, exchange })
  return { verdict: 'fixed', reply }
}

/** The first review of a post, which nobody asked for: when an exit cuts it off, nothing has failed. */
export async function reviewUnasked(id: string, format: string): Promise<void> {
  // The mark must be on the run before the review starts, or an exit in the middle would not find
  // it. Without a run there is nothing to mark.
  const run = getSocialCreation(id)?.run
  if (run) updateSocialCreation(id, { run: { ...run, unasked: true } })
  await reviewCreationLayout(id, format)
}

function skipped(reply: string): ReviewVerdict {
  return { verdict: 'skipped', reply }
}

export interface ReviewRequest {
  post: SocialCreation
  brand: Brand | null
  format: string
  /** As it is stored. */
  layout: SocialTemplate
  /**
   * Slots in the prompt and in the answer are indexes into this pool, so it must have been read
   * for this very layout.
   */
  pictures: LayoutPictures
}

/**
 * The result before anything is stored: unlike in ReviewVerdict, 'fixed' still carries what
 * storeLayout needs.
 */
type Review =
  | { verdict: 'ok'; reply: string }
  | { verdict: 'skipped'; reply: string }
  | {
      verdict: 'fixed'
      reply: string
      template: SocialTemplate
      /**
       * Derived from the options of storeLayout, so it follows when those change.
       */
      exchange: NonNullable<Parameters<typeof storeLayout>[3]>['exchange']
    }

/** Null when nothing usable came of it. Never fails: the post is good enough without. */
export async function reviewSocialTemplate(request: ReviewRequest): Promise<Review | null> {
  try {
    // The await matters: without it, a rejected promise would slip past the catch below.
    return await askReviewer(request)
  } catch (error) {
    // Once the post is deleted, a failure is not worth a warning.
    if (getSocialCreation(request.post.id)) console.warn('[brand-social] review failed:', error)
    // Such as an account without credit: another try would end the same.
    return error instanceof PaidCallError ? { verdict: 'skipped', reply: error.message } : null
  }
}

async function askReviewer({ post, brand, format, layout, pictures }: ReviewRequest): Promise<Review | null> {
  const { pool } = pictures
  // The pool is replaced by the names of all pictures on offer, borrowed ones included, so that
  // slot numbers mean the same in the prompt as in takeInLayout.
  const previous = { ...settledLayout(layout, brand), pool: pool.map(({ fileName }) => fileName) }
  const rendered = await renderForModel(previous, post, brand, 'review')
  if (!rendered) return null
  const logoAspect = await readBrandLogoAspect(brand)
  const { layoutGrid, modelId: writer } = layout
  const system = `${socialRefineSystemPrompt(format, layoutGrid)}\n\n${SOCIAL_REVIEW_PROTOCOL}`
  const prompt = buildSocialRefineUserPrompt({
    brand,
    look: post.look,
    logoAspect,
    format,
    template: previous,
    pool,
    instruction: SOCIAL_REVIEW_INSTRUCTION,
    suppliedFileNames: [],
    isRendered: true,
  })
  const user = `${prompt}\n\n${SOCIAL_REVIEW_NO_REMOVALS}`
  // The writer is excluded by the modelId on the layout; a layout without one excludes nobody.
  const { content, modelId } = await askLayoutModel(post, brand, {
    system,
    user,
    attachments: [rendered, ...poolAttachments(pool)],
    excludeModelIds: writer ? [writer] : [],
    source: undefined,
    subject: 'Social post review',
    taskLabel: 'Social post review',
  })
  // Throws on an answer that is not JSON, which reviewSocialTemplate turns into null.
  const written = readLayoutReply(content)
  const reply = clipText(textOrEmpty(written['reply']), SOCIAL_REPLY_MAX)
  if (written['verdict'] === 'ok') {
    console.info('[brand-social] review passed:', reply || 'no notes')
    return { verdict: 'ok', reply }
  }
  // Any other verdict, or none, makes the answer unusable, even if it came with layers.
  if (written['verdict'] !== 'fixed') return null
  // The grid of the old layout overrides whatever the reviewer wrote. Borrowed pictures stay only
  // as far as they are shown: with 2 own pictures and layers on slots 0 and 3, max(2, 1, 4) keeps
  // the first 4.
  const template = await takeInLayout({
    written,
    postId: post.id,
    format,
    brand,
    logoAspect,
    grid: layoutGrid,
    keepsGrid: true,
    whenEmpty: failureSentence('errors.post.emptyReview'),
    pictures,
    complete: (mended) => carrySocialTemplateIdentity(previous, mended, ''),
  })
  // Keeps the layout as it was stored, not the settled copy that went into the prompt.
  const exchange = {
    kind: 'refine' as const,
    instruction: SOCIAL_REVIEW_LABEL,
    previousTemplate: layout,
    modelId,
    system,
    user,
    response: content,
  }
  return { verdict: 'fixed', reply, template, exchange }
}
