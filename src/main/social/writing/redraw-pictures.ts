/*
 * Starts the pictures that a post is missing once more. The stored layouts are first set to wait
 * for those slots; only then does letPicturesLand get one promised file name per order. The caller
 * gets the post as it stands after that, while the drawing goes on. Each promise prefers a file
 * that was already paid for and draws a new one only when none is free.
 */
import { postPicture, renderBrandSocialImage } from '#main/brands/generation/post-pictures.ts'
import { inTransaction } from '#main/core/database/database.ts'
import { pictureFilesOfOrder } from '#main/generation/finished-images.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { findMediaFile } from '#main/media/media-folder.ts'
import { requireApiKey } from '#main/spending/account/openrouter-keys.ts'
import { sanitizeSocialCreationLayout, type SocialCreation } from '#shared/social/social-posts.ts'
import { socialTemplateFileNames } from '#shared/social/social-pictures.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { announcePost, isSocialCreationRunning, POST_IS_BUSY } from '../creation-runs.ts'
import { isPictureUnderway, readPictureOrders, type SlotPictureOrder } from '../missing-pictures.ts'
import { writeSocialCreationLayout } from '../social-creations.ts'
import { requirePost } from '../social-requests.ts'
import { letPicturesLand } from './landing-pictures.ts'

/** Draws the pictures that a post never got, as they were ordered. A second click finds them under way. */
export function redrawMissingPictures(id: string): SocialCreation {
  requireApiKey()
  const post = requirePost(id)
  if (isSocialCreationRunning(id)) throw new Error(POST_IS_BUSY)
  // A post without missing pictures gives an empty set and is returned unchanged.
  const slots = new Set(post.missingPictures?.map(({ slot }) => slot))
  if (slots.size === 0) return post
  const orders = readPictureOrders(id).filter(({ slot }) => slots.has(slot))
  // One transaction, so that either all formats wait again or none does.
  inTransaction(() => {
    for (const format of post.formats) {
      writeSocialCreationLayout(id, format, (stored) =>
        stored
          ? waitingAgain(
              sanitizeSocialCreationLayout(stored, format),
              (slot) => slots.has(slot) || isPictureUnderway(id, slot),
            )
          : null,
      )
    }
  })
  // Shared by all orders of this call: two with the same prompt would otherwise take the same
  // file.
  const taken = new Set<string>()
  letPicturesLand(
    id,
    orders.map((order) => ({ slot: order.slot, file: takeOrDraw(id, order, taken) })),
  )
  announcePost(id)
  return requirePost(id)
}

/** What an earlier run had paid for may have come after its post was given up: it isn't bought again. */
async function takeOrDraw(
  postId: string,
  { slot: _slot, ...order }: SlotPictureOrder,
  taken: Set<string>,
): Promise<string> {
  // Has to come before the search, which can't find a picture that is still arriving. The post is
  // read after the wait, since its layouts may have changed meanwhile.
  await earlierPicturesFinished(postPicture)
  const shown = socialTemplateFileNames(Object.values(requirePost(postId).layouts))
  // Nothing is awaited between this search and the claim below, so no other order can slip in and
  // pick the same file.
  const paid = pictureFilesOfOrder(postId, order.prompt).find(
    (name) => !shown.includes(name) && !taken.has(name) && isStillThere(name),
  )
  if (!paid) return renderBrandSocialImage(order)
  taken.add(paid)
  return paid
}

/**
 * A lookup can succeed without a path, so both are checked.
 */
function isStillThere(name: string): boolean {
  const file = findMediaFile(name)
  return file.ok && file.fullPath !== null
}

/** Null for a layout that misses none. */
function waitingAgain(layout: SocialTemplate, comes: (slot: number) => boolean): SocialTemplate | null {
  // The old error goes in either case. Slots 1 and 3 with only 3 still coming leave 3; with none
  // coming, the field is dropped instead of kept empty.
  const { pendingSlots, pendingError: _error, ...settled } = layout
  if (!pendingSlots) return null
  const open = pendingSlots.filter(comes)
  return open.length > 0 ? { ...settled, pendingSlots: open } : settled
}
