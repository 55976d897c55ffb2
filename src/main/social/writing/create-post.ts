/*
 * Turns an order for a post into a stored row and a piece of background work. The checks of key,
 * brand, folder, formats and models come before the transaction, so an order that fails one of
 * them leaves nothing stored. The post is then held, handed to writePost without waiting, and
 * answered. The order is stored with the post and cleared once the layout is written; pictures
 * still being drawn are let in after that run has ended.
 */
import { randomUUID } from 'node:crypto'
import { requireBrand } from '#main/brands/brand-store.ts'
import { listBrandImageModels } from '#main/brands/generation/brand-image-models.ts'
import { inTransaction } from '#main/core/database/database.ts'
import { requireApiKey } from '#main/spending/account/openrouter-keys.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { numberWithin, textStart } from '#shared/records.ts'
import { DEFAULT_SOCIAL_FORMAT, isActiveSocialFormatId } from '#shared/social/social-formats.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { SOCIAL_BRIEF_MAX, SOCIAL_POOL_MAX } from '#shared/social/social-template.ts'
import { carryOutRun, holdPost } from '../creation-runs.ts'
import { insertSocialCreation } from '../social-creations.ts'
import { keepPostOrder, type SocialCreateOrder } from '../post-orders.ts'
import { getSocialFolder } from '../social-folders.ts'
import { FOLDER_NOT_FOUND } from '../social-requests.ts'
import { generateCreation, type PostWishes } from './generate-post.ts'
import { letPicturesLand, type OrderedPicture } from './landing-pictures.ts'
import { resolvePickedModels } from './layout-model.ts'
import type { SocialPictureLook } from './picture-look.ts'
import { SOCIAL_IMAGES_MAX } from './picture-plan.ts'
import { readPostType } from './post-plan.ts'

/**
 * Answers the post at once, still without a layout: it is written in the background. `look` is the style and the
 * character of the pictures that are drawn for it.
 */
export function createSocialCreation(
  order: SocialCreateOrder,
  look: SocialPictureLook | null = null,
): SocialCreation {
  requireApiKey()
  const brand = requireBuiltBrand(order.brandId)
  const folderId = requireBrandFolder(order.folderId, brand)
  // Formats that aren't active drop out. If nothing is left, as with an empty list, the default
  // steps in, so there is a first format to write.
  const wanted = [...new Set(order.formats)].filter(isActiveSocialFormatId)
  const formats = wanted.length > 0 ? wanted : [DEFAULT_SOCIAL_FORMAT]
  const wishes = { ...readWishes(order), look }
  if (look && wishes.imageCount === 0) {
    throw failure('errors.post.needsPictures')
  }
  const id = randomUUID()
  // Together: on a full disk a post alone would look as if it were being written for ever.
  inTransaction(() => {
    // Stored as already running: the row carries a generate run while its layouts are still empty.
    insertSocialCreation({
      id,
      folderId,
      brandId: brand.id,
      name: '',
      formats,
      layouts: {},
      approved: formats.length === 1,
      look: null,
      run: { kind: 'generate', format: formats[0] ?? null, startedAt: Date.now(), error: null },
      reply: null,
      sourcePostId: null,
    })
    keepPostOrder(id, order)
  })
  const post = holdPost(id)
  void writePost(post, brand, wishes)
  return post
}

async function writePost(post: SocialCreation, brand: Brand, wishes: PostWishes): Promise<void> {
  // Stays empty when generateCreation throws, so a failed run sends no picture to land.
  let pictures: OrderedPicture[] = []
  const words = { label: 'generate', fallback: 'The post could not be written.' }
  await carryOutRun(post.id, words, async () => {
    pictures = await generateCreation(post, brand, wishes)
    // Reached only when the layout is stored; after a failure the order is still kept.
    keepPostOrder(post.id, null)
  })
  // Only now: the last one brings the review, which needs the post for itself, however early the pictures were ready.
  letPicturesLand(post.id, pictures)
}

export function requireBuiltBrand(id: string): Brand {
  const brand = requireBrand(id)
  if (!brand.colors?.length) throw failure('errors.brand.notBuilt')
  return brand
}

/**
 * Null means no folder and passes. An id without a folder fails just like a folder of another
 * brand.
 */
export function requireBrandFolder(id: string | null, brand: Pick<Brand, 'id'>): string | null {
  if (id === null) return null
  if (getSocialFolder(id)?.brandId !== brand.id) throw new Error(FOLDER_NOT_FOUND)
  return id
}

/** Each once. */
export function presentNames(fileNames: readonly string[], max: number): string[] {
  // Trimmed before the Set and cut last, so repeats and blanks take no place: [' a.png', 'a.png',
  // '', 'b.png'] with a max of 2 gives both a.png and b.png.
  return [...new Set(fileNames.map((name) => name.trim()))].filter(Boolean).slice(0, max)
}

function readWishes(order: SocialCreateOrder): Omit<PostWishes, 'look'> {
  const { imageModelId, modelId } = order
  const imageCount = order.generateImage
    ? Math.round(numberWithin(order.imageCount, 1, 1, SOCIAL_IMAGES_MAX))
    : 0
  // An unknown image model stops the order, while an unknown designer below quietly becomes null.
  if (imageModelId && !listBrandImageModels().some(({ id }) => id === imageModelId)) {
    throw failure('errors.model.unavailable')
  }
  // Drawn pictures take their places in the pool first: with room for 10 and 3 to draw, 7 named
  // files stay.
  return {
    brief: textStart(order.brief.trim(), SOCIAL_BRIEF_MAX),
    postType: readPostType(order.postType),
    fileNames: presentNames(order.fileNames, SOCIAL_POOL_MAX - imageCount),
    imageCount,
    imageModelId,
    modelId: resolvePickedModels([modelId])[0] ?? null,
  }
}
