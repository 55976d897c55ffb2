/*
 * Takes a new post from the user's wishes to its first stored layout. The supplied pictures are
 * described and the wanted ones ordered, and both form one pool in which a picture's index is its
 * slot. The layout is then planned, written by a model and stored while the ordered pictures are
 * still being drawn. Those go back to the caller, which must let them land only after this work
 * has ended.
 */
import type { Brand } from '#shared/brands/brands.ts'
import { failureSentence } from '#shared/failures.ts'
import { DEFAULT_SOCIAL_FORMAT } from '#shared/social/social-formats.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialPostType } from '#shared/social/social-template.ts'
import { socialSystemPrompt } from '../prompts/system-prompts.ts'
import { requirePost } from '../social-requests.ts'
import { listSocialCreations } from '../social-creations.ts'
import { readBrandLogoAspect } from './brand-mark.ts'
import { type OrderedPicture, orderPictures } from './landing-pictures.ts'
import { askLayoutModel } from './layout-model.ts'
import { buildNewPostPrompt } from './new-post-prompt.ts'
import {
  describeChosenPictures,
  describePoolEntries,
  poolAttachments,
  type SocialPoolEntry,
} from './pool-entries.ts'
import type { SocialPictureLook } from './picture-look.ts'
import { planSocialPost } from './post-plan.ts'
import { reviewUnasked } from './review-layout.ts'
import { readLayoutReply, storeLayout, takeInLayout } from './written-layouts.ts'

/** What the user wants of a new post. */
export interface PostWishes {
  /** Empty for a surprise. */
  brief: string
  postType: SocialPostType | null
  fileNames: readonly string[]
  /** How many pictures are to be drawn. */
  imageCount: number
  imageModelId: string | null
  look: SocialPictureLook | null
  /** The designer; the best one unless chosen. */
  modelId: string | null
}

/**
 * Writes the first layout of a new post. Answers the pictures that are still being drawn: once the work on the post has
 * ended, they may land in it.
 */
export async function generateCreation(
  post: SocialCreation,
  brand: Brand,
  wishes: PostWishes,
): Promise<OrderedPicture[]> {
  const [format = DEFAULT_SOCIAL_FORMAT] = post.formats
  const { fileNames, imageCount: count, imageModelId: modelId } = wishes
  const supplied = await (count > 0 ? describePoolEntries : describeChosenPictures)(brand, fileNames)
  // In this order modelId is the image model: it comes after the spread and so replaces the
  // designer's modelId from the wishes.
  const order = { ...wishes, postId: post.id, brand, format, count, modelId, pool: supplied }
  const ordered = count > 0 ? await orderPictures(order) : []
  // Supplied ones first, because orderPictures counts its slots from the end of that list: with 2
  // supplied and 2 ordered, the ordered ones hold slots 2 and 3.
  const pool = [...supplied, ...ordered.map(({ entry }) => entry)]
  try {
    await writeFirstLayout(post, brand, wishes, pool, ordered)
  } catch (error) {
    // They are paid for: whoever tries again gets them.
    await Promise.allSettled(ordered.map(({ file }) => file))
    // Thrown only after every drawing has ended, well or badly, so the run stays open until then.
    throw error
  }
  return ordered
}

async function writeFirstLayout(
  post: SocialCreation,
  brand: Brand,
  wishes: PostWishes,
  pool: SocialPoolEntry[],
  ordered: readonly OrderedPicture[],
): Promise<void> {
  const [format = DEFAULT_SOCIAL_FORMAT] = post.formats
  const { brief } = wishes
  const posts = listSocialCreations().filter(({ brandId }) => brandId === brand.id)
  // The post may have been deleted while its pictures were being planned.
  requirePost(post.id)
  // The new post is stored already and counts itself, so a brand's first post has sequence 1. The
  // prompt gets the list without it.
  const plan = await planSocialPost({ ...wishes, brand, pool, format, sequence: posts.length })
  const logoAspect = await readBrandLogoAspect(brand)
  const earlierPosts = posts.filter(({ id }) => id !== post.id)
  const system = socialSystemPrompt(format)
  const user = buildNewPostPrompt({ brand, logoAspect, format, pool, plan, brief, earlierPosts })
  const { content, modelId } = await askLayoutModel(post, brand, {
    system,
    user,
    attachments: poolAttachments(pool),
    modelId: wishes.modelId ?? undefined,
    subject: 'Social post',
    taskLabel: 'Social post layout',
  })
  const layout = await takeInLayout({
    written: readLayoutReply(content),
    postId: post.id,
    format,
    brand,
    logoAspect,
    needsPicture: pool.length > 0,
    whenEmpty: failureSentence('errors.post.noLayout'),
    pictures: { pool, own: pool.length },
    cutsOut: true,
    // Adds what the stored layout needs besides the design. With 1 supplied and 2 ordered
    // pictures, pendingSlots is [1, 2]; a picture lands only in a layout that lists its slot, so
    // this has to be stored before any may land. The modelId is that of the model that answered,
    // not the one wished for.
    complete: (written) => ({
      ...written,
      ...(ordered.length > 0 && { pendingSlots: ordered.map(({ slot }) => slot) }),
      ...(brief && { brief }),
      ...(plan.postType && { postType: plan.postType }),
      modelId,
    }),
  })
  await storeLayout(post, format, layout, {
    // Palette and typefaces are the brand's.
    changes: { look: null },
    exchange: { kind: 'generate', modelId, system, user, response: content },
  })
  // With pictures under way the review waits, and the last one to land starts it.
  if (ordered.length === 0) await reviewUnasked(post.id, format)
}
