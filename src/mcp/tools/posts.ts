/*
 * Defines the tools with which an assistant lists, orders, changes and exports the social posts of
 * a brand. A run turns its checked input into a request to the studio, and the answer into blocks
 * for the assistant. Adapting, refining and reviewing share `startWork`, which returns as soon as
 * the studio has answered, with the post's state and the next step. The design itself isn't
 * awaited there: get_post is the one that polls until the post is no longer being made.
 */
import { z } from 'zod'
import type { AgentPost } from '#shared/control/agent-posts.ts'
import { POST_INSTRUCTIONS_MAX_CHARS } from '#shared/control/request-limits.ts'
import { isRecord } from '#shared/records.ts'
import { type Block, facts, text } from '../blocks.ts'
import { describeLayout, describePost, isBeingMade, nextPostStep, readPost } from '../post-view.ts'
import { askStudio, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'
import { waitFor } from '../wait-for.ts'
import {
  brandId,
  named,
  postAddress,
  postBrief,
  postFolder,
  postFormat,
  postId,
  postPictures,
  postType,
  splitPictures,
} from './post-inputs.ts'

export const getBrandPosts = defineTool({
  name: 'get_brand_posts',
  title: "List a brand's posts",
  description:
    "The social posts of a brand with the state of each format, its folders, and the brand's pictures that posts can show. Free, immediate. get_post shows one of the posts. For a new one: get_post_brief, or create_posts.",
  effect: 'reads',
  input: z.strictObject({ brandId }),
  // One request brings everything. The posts go through `describePost`, as they do in create_posts
  // and `startWork`, so a post reads the same whichever tool tells of it.
  run: async ({ brandId: id }) => {
    const answer = await askStudio(`/brand-social/${encodeURIComponent(id)}`)
    const { brand, creations, folders, formats, models, pictures: files } = answer
    // Without a record under `formats` the empty one stands in, since taking a field out of
    // undefined would throw. `enabledFormats` is then undefined and the rest of the answer still
    // arrives.
    const { enabled } = isRecord(formats) ? formats : {}
    const posts = (creations as AgentPost[]).map(describePost)
    return [facts({ brand, posts, folders, enabledFormats: enabled, pictures: files, models })]
  },
})

export const getPost = defineTool({
  name: 'get_post',
  title: 'Look at a post',
  description:
    'Shows you a post in one format, with what a check of its layout has found. Free. While Lunet works on the post it waits up to half a minute: call it again until it is finished.',
  effect: 'reads',
  input: z.strictObject({
    brandId,
    postId,
    format: postFormat.optional().describe('The first of the post by default.'),
  }),
  // Works in two steps: it first polls the post as a whole, then asks once more for the layout of
  // one format. `waitFor` returns the last state even when its time has run out, so the code below
  // must also cope with a post that is still being made.
  run: async (input) => {
    const post = await waitFor(
      async () => readPost(await askStudio(postAddress(input))),
      (state) => !isBeingMade(state),
    )
    // The order is the wanted format, then the post's primary one. It can be settled only after
    // the wait, because the primary format comes from the post that was read.
    const shown = input.format ?? post.primaryFormat ?? ''
    // A second request is needed because the polled one named no format. For post p1 of brand b1
    // in square it reads /brand-social-format/p1?brand=b1&format=square.
    const answer = await askStudio(postAddress(input, { format: shown }))
    return describeLayout(answer, shown)
  },
})

export const createPosts = defineTool({
  name: 'create_posts',
  title: 'Have a post designed',
  description:
    "Has Lunet's own models plan, write and design a post. Paid: about 10 cents, and 2 to 13 cents more for each new picture. Answers at once; the post takes 1 to 4 minutes, get_post waits for it. Only the first format is designed; adapt_post lays out the others once the user likes it. Designing it yourself costs nothing: get_post_brief.",
  effect: 'spends',
  resultIn: 'get_brand_posts',
  input: z.strictObject({
    brandId,
    brief: postBrief.optional().describe('What the post is about. Left out, the brand decides.'),
    copy: z.string().max(1000).optional().describe('Text that has to stand on it word for word.'),
    formats: z.array(postFormat).optional().describe('The first is designed; portrait by default.'),
    postType,
    pictures: postPictures.optional().describe("What the post shows. Without any, the brand's own."),
    generateImage: z.boolean().optional().describe('Has new pictures made for the post.'),
    imageCount: z.number().int().min(1).max(4).optional().describe('How many new ones; 1 by default.'),
    imageModelId: z.string().optional().describe('From models.image of get_brand_posts.'),
    modelIds: z
      .array(z.string())
      .optional()
      .describe('From models.post of get_brand_posts: one post by each. The best one by default.'),
    folder: postFolder,
  }),
  // `pictures` is taken out of the input because the route gets `fileNames` and `paths` in its
  // place. Both lists are sent even when no pictures were named, and are then empty.
  run: async ({ pictures: wanted, ...input }) => {
    const answer = await tellStudio('/brand/social', { ...input, ...splitPictures(wanted) })
    const { creations, dropped } = answer
    const posts = (creations as AgentPost[]).map(describePost)
    // `unusedPictures` appears only for a list with something in it. Otherwise the condition is
    // false, and spreading false adds no field.
    return [
      facts({ posts, ...(Array.isArray(dropped) && dropped.length > 0 && { unusedPictures: dropped }) }),
      text('Next: get_post waits for it, usually 1 to 4 minutes.'),
    ]
  },
})

export const adaptPost = defineTool({
  name: 'adapt_post',
  title: 'Lay a post out for other formats',
  description:
    'Approves the first format of a post and has Lunet lay out the others after it: those that the post already names, and those that you add. Paid: about 10 cents for each format. Answers at once; it takes 1 to 4 minutes, get_post waits for it. To do it yourself for free: get_format_brief.',
  effect: 'spends',
  resultIn: 'get_post',
  input: z.strictObject({
    brandId,
    postId,
    formats: z.array(postFormat).optional().describe('To be added.'),
  }),
  // An empty list of formats is handled like a missing one: both approve the post with the formats
  // that it already names. With ['square'] the lay-out route is called and gets that list. The
  // approve route never gets a `formats` field, as it was taken out of `input` above.
  run: async ({ formats, ...input }) =>
    formats?.length
      ? startWork('/brand-social-format/lay-out', { ...input, formats })
      : startWork('/brand-social-format/approve', input),
})

/**
 * Shared by refine_post and review_post, so that both offer the same choice in the same words. It
 * is passed on to the studio unchanged.
 */
const allFormats = z.boolean().optional().describe('Also all others that are laid out, at the price of each.')

export const refinePost = defineTool({
  name: 'refine_post',
  title: 'Have a post changed',
  description:
    "Has Lunet's own models change a post by an instruction. Paid: about 10 cents for each format. Answers at once; it takes 1 to 4 minutes, get_post waits for it. To change it yourself for free: get_format_brief.",
  effect: 'spends',
  resultIn: 'get_post',
  input: z.strictObject({
    brandId,
    postId,
    format: postFormat,
    instructions: z
      .string()
      .min(1)
      .max(POST_INSTRUCTIONS_MAX_CHARS)
      .describe('Such as "make the price larger, and drop the last line".'),
    pictures: postPictures.optional().describe('New ones for the post. Only for one format at a time.'),
    allFormats,
  }),
  // Here too the pictures are split before sending. The post id is still called `postId` at this
  // point; `startWork` renames it, so a caller must not do so itself.
  run: ({ pictures: wanted, ...input }) =>
    startWork('/brand-social-format/refine', { ...input, ...splitPictures(wanted) }),
})

export const reviewPost = defineTool({
  name: 'review_post',
  title: 'Have a post reviewed',
  description:
    'Has another model look at the finished post and mend what it finds. Paid: about 10 cents for each format. Answers at once; it takes 1 to 3 minutes. Then get_post shows the result and what the reviewer says.',
  effect: 'spends',
  resultIn: 'get_post',
  input: z.strictObject({ brandId, postId, format: postFormat, allFormats }),
  run: (input) => startWork('/brand-social-format/review', input),
})

export const exportPost = defineTool({
  name: 'export_post',
  title: 'Export a post',
  description:
    'Saves a post as PNG files in the library, one for each format, at about twice the size in which it is published. Free, takes a few seconds for each. path is where a file lies on this computer; view_images shows it.',
  effect: 'changes',
  input: z.strictObject({
    brandId,
    postId,
    formats: z.array(postFormat).optional().describe('All that are laid out by default.'),
  }),
  // Unlike the paid tools this one doesn't go through `startWork`: the answer lists saved files
  // and isn't a post. It therefore calls `named` itself.
  run: async (input) => {
    const answer = await tellStudio('/brand-social-format/export', named(input))
    const saved = (answer['files'] as { format: string }[]).map(({ format }) => format)
    // Compares what was asked for with what was saved: for ['portrait', 'square'] and a single
    // portrait file, ['square'] is left and named to the assistant. When no formats were given
    // there is nothing to compare, and the list stays empty.
    const left = input.formats?.filter((format) => !saved.includes(format)) ?? []
    return [
      facts(answer),
      ...(left.length > 0
        ? [text(`Not laid out yet, so not saved: ${left.join(', ')}. Next: adapt_post.`)]
        : []),
    ]
  },
})

/**
 * Sends an order for an existing post and tells how the post stands right after it. `input` must
 * still carry `postId`, which `named` turns into the name that the routes know. If the request
 * fails, the error passes through to the caller.
 */
async function startWork(path: string, input: { postId: string; formats?: string[] }): Promise<Block[]> {
  const post = readPost(await tellStudio(path, named(input)))
  return [facts({ post: describePost(post) }), text(nextPostStep(post))]
}
