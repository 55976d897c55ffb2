import {
  renderBrandSocialImage,
  resolveSocialImageModel,
  socialImageAspectsFor,
} from '#main/brands/generation/post-pictures.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { afterCommit, patientTransaction } from '#main/core/database/database.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failureSentence } from '#shared/failures.ts'
import { sanitizeSocialCreationLayout } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import {
  announcePost,
  carryOutRun,
  failureText,
  isSocialCreationRunning,
  startRun,
} from '../creation-runs.ts'
import { keepPictureOrders, pictureBegins, pictureEnds } from '../missing-pictures.ts'
import { sheetClosed } from '../open-sheet.ts'
import { getSocialCreation, writeSocialCreationLayout } from '../social-creations.ts'
import { requirePost } from '../social-requests.ts'
import type { SocialPictureLook } from './picture-look.ts'
import { planSocialImages } from './picture-plan.ts'
import type { SocialPoolEntry } from './pool-entries.ts'
import { reviewUnasked } from './review-layout.ts'

/** A picture under way to its slot. */
export interface OrderedPicture {
  slot: number
  entry: SocialPoolEntry
  file: Promise<string>
}

export interface PictureOrder {
  postId: string
  brand: Brand
  brief: string
  postType: string | null
  format: string
  count: number
  modelId: string | null
  look: SocialPictureLook | null
  /** The pictures that the post has already. */
  pool: readonly SocialPoolEntry[]
}

/** Decides what the pictures of a post show, and has them drawn. Whoever designs it doesn't wait for them. */
export async function orderPictures(order: PictureOrder): Promise<OrderedPicture[]> {
  const { postId, brand, format, modelId, look, pool } = order
  const aspects = socialImageAspectsFor(modelId, format)
  const plans = await planSocialImages({ ...order, aspects, plannerLines: look?.plannerLines ?? [] })
  requirePost(postId)
  const model = resolveSocialImageModel(modelId)
  const orders = plans.map(({ prompt, aspect, transparent }, index) => ({
    slot: pool.length + index,
    brandId: brand.id,
    orderId: postId,
    prompt,
    aspect,
    modelId: model.id,
    transparent,
    look,
  }))
  keepPictureOrders(postId, orders)
  return plans.map(({ subject, aspectRatio, transparent }, index) => {
    const { slot, ...wanted } = orders[index]!
    const file = renderBrandSocialImage(wanted)
    // It may fail before anybody asks for it.
    file.catch(() => {})
    const size = { width: Math.round(aspectRatio * 1000), height: 1000 }
    const entry = { fileName: '', title: subject, ...size, pending: true, transparent }
    return { slot, entry, file }
  })
}

/** Lets each picture land in the post when it is there, however long that takes. */
export function letPicturesLand(
  postId: string,
  pictures: readonly Pick<OrderedPicture, 'slot' | 'file'>[],
): void {
  for (const { slot, file } of pictures) {
    pictureBegins(postId, slot)
    void file
      .then(
        (fileName): SlotOutcome => ({ fileName }),
        (error: unknown): SlotOutcome => ({
          error: failureText(error, failureSentence('errors.post.pictureFailed')),
        }),
      )
      .then((outcome) => settleSlot(postId, slot, outcome))
      .catch((error: unknown) => captureHandled(error, 'social'))
  }
}

type SlotOutcome = { fileName: string; error?: undefined } | { error: string }

/** The last picture brings the review, which never takes a layer out of somebody's hands. */
async function settleSlot(postId: string, slot: number, outcome: SlotOutcome): Promise<void> {
  // On a full disk the post would otherwise wait for its pictures for ever.
  const completed = await patientTransaction(() => writeOutcome(postId, slot, outcome))
  if (completed === null || isSocialCreationRunning(postId)) return
  const isFree = await sheetClosed(postId)
  if (!isFree || !getSocialCreation(postId)) return
  startRun(postId, 'refine', completed)
  await carryOutRun(postId, { label: 'review', fallback: 'The post could not be reviewed.' }, () =>
    reviewUnasked(postId, completed),
  )
}

/**
 * Writes a picture, or why there is none, into every layout that waits for it. Answers the format of the first layout
 * when that has just got its last one.
 */
function writeOutcome(postId: string, slot: number, outcome: SlotOutcome): string | null {
  afterCommit(() => pictureEnds(postId, slot))
  const post = getSocialCreation(postId)
  if (!post) return null
  const [primary = ''] = post.formats
  const wasWaiting = Boolean(post.layouts[primary]?.pendingSlots?.includes(slot))
  for (const format of post.formats) {
    writeSocialCreationLayout(postId, format, (stored) =>
      stored ? withOutcome(sanitizeSocialCreationLayout(stored, format), slot, outcome) : null,
    )
  }
  afterCommit(() => announcePost(postId))
  const isComplete = !getSocialCreation(postId)?.layouts[primary]?.pendingSlots
  return wasWaiting && isComplete ? primary : null
}

/** Null for a layout that doesn't wait for this picture. */
function withOutcome(layout: SocialTemplate, slot: number, outcome: SlotOutcome): SocialTemplate | null {
  const { pendingSlots, pendingError: _error, ...settled } = layout
  if (!pendingSlots?.includes(slot)) return null
  if (outcome.error !== undefined) return { ...layout, pendingError: outcome.error }
  const pool = (layout.pool ?? []).with(slot, outcome.fileName)
  const open = pendingSlots.filter((pending) => pending !== slot)
  return open.length > 0 ? { ...layout, pool, pendingSlots: open } : { ...settled, pool }
}
