/*
 * Lets an assistant design posts itself instead of paying for the studio's models: one pair of
 * tools hands out briefs, the other saves the layouts written after them. A brief for an existing
 * layout notes the version that was shown, and write_post_format sends that version along with the
 * new layout. After a save the new version is noted in turn, so that one layout can be mended
 * several times in a row without another brief. The notes are kept per post and format under the
 * key from `layoutOf`.
 */
import { z } from 'zod'
import { isRecord } from '#shared/records.ts'
import { SOCIAL_POOL_MAX } from '#shared/social/social-template.ts'
import { type Block, pictures, text } from '../blocks.ts'
import { asRecord, describeLayout, readPost, showPicture } from '../post-view.ts'
import { keepSeen, lastSeen } from '../seen.ts'
import { askStudio, type Facts, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'
import { postLayout } from './layout-input.ts'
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

const writtenBy = z.string().optional().describe('Your own name and version, to stand on the layout.')

export const getPostBrief = defineTool({
  name: 'get_post_brief',
  title: 'Get the brief for a new post',
  description:
    "All that you need to design a post for a brand yourself: the brand, its pictures, the rules of design and the form of a layout. Free, immediate, and long: about 5,000 words. This is the way when the user asks you for a post. Next: write_post. To leave the design to Lunet's own models, create_posts.",
  // Pictures from elsewhere are taken into the library.
  effect: 'changes',
  input: z.strictObject({
    brandId,
    brief: postBrief.optional().describe('What the post is about, in the words of the user.'),
    format: postFormat.optional().describe('portrait by default.'),
    postType,
    pictures: postPictures.optional().describe("What the post shows. Without any, one of the brand's own."),
  }),
  // The answer has the order text, next step, pictures. The names come from the studio's answer
  // and not from the input, because a picture given as a path has a name in the library only once
  // the studio has taken it in.
  run: async ({ pictures: wanted, ...input }) => {
    const { system, user, fileNames } = await tellStudio('/brand/social-brief', {
      ...input,
      ...splitPictures(wanted),
    })
    // An answer without a list gives no pictures and an empty list in the next step, not an error.
    const files = Array.isArray(fileNames) ? fileNames.map(String) : []
    const blocks = [
      text(String(system)),
      text(String(user)),
      text(
        `Next: write_post with your JSON as template, and with exactly these fileNames, in this order: ${JSON.stringify(files)}`,
      ),
    ]
    return [...blocks, ...(await pictures(files, blocks))]
  },
})

export const writePost = defineTool({
  name: 'write_post',
  title: 'Save a post that you designed',
  description:
    'Saves your own layout as a new post of the brand, and shows you how it looks and what a check has found. Free, takes a few seconds. Call get_post_brief first: it tells how a layout is written. Mend what is wrong with write_post_format. Next: review_post, adapt_post or export_post.',
  effect: 'changes',
  resultIn: 'get_brand_posts',
  input: z.strictObject({
    brandId,
    template: postLayout,
    fileNames: z.array(z.string()).max(SOCIAL_POOL_MAX).describe('As get_post_brief has named them.'),
    format: postFormat.optional().describe('The one that the brief was for; portrait by default.'),
    brief: postBrief
      .optional()
      .describe('What the post is about. It goes along when the post is changed later.'),
    postType,
    folder: postFolder,
    writtenBy,
  }),
  // Without a format the request names none either, and the studio chooses. The fallback must
  // therefore be the format that the studio takes by default, or the version would be noted and
  // the layout shown under the wrong one.
  run: async (input) =>
    describeOwnLayout(await tellStudio('/brand/social-write', input), input.format ?? 'portrait'),
})

export const getFormatBrief = defineTool({
  name: 'get_format_brief',
  title: 'Get the brief for one format of a post',
  description:
    'All that you need to lay an existing post out for one more format yourself, or to rewrite a layout that it has. Free, immediate, and long: about 5,000 words. Next: write_post_format.',
  effect: 'reads',
  input: z.strictObject({ brandId, postId, format: postFormat }),
  // Serves two cases with one request. Where the answer holds an `adaptation` with a `system`
  // text, that and `user` are the rules; otherwise they are put together from the art direction,
  // medium and contract, and an existing layout is the thing to rewrite.
  run: async (input) => {
    const answer = await askStudio(postAddress(input, { format: input.format, brief: '1' }))
    const { adaptation, layout, contract, artDirection, medium, preview } = answer
    const { system, user, references, error } = isRecord(adaptation) ? adaptation : {}
    // Comes before the check for a missing design, so that the studio's own reason is told and not
    // the general one.
    if (typeof error === 'string') throw new Error(error)
    // Either one is enough: rules for a new format, or a layout that can be rewritten. With
    // neither there is nothing to start from.
    if (!system && !layout) {
      throw new Error('This post has no design yet that a layout could follow. get_post tells how it stands.')
    }
    const { pool } = isRecord(layout) ? layout : {}
    const rules = system ? [system, user] : [artDirection, medium, contract]
    const blocks = rules.map((part) => text(String(part)))
    if (layout) {
      blocks.push(text(`THE LAYOUT AS IT IS\n${JSON.stringify(layout)}`))
      // Noted only when the layout was really shown. write_post_format later reads this version
      // back under the same post and format.
      keepSeen(layoutOf(input.postId, input.format), answer['layoutVersion'])
    }
    blocks.push(
      text('Next: write_post_format with the whole layout as template. The pictures keep their slots.'),
    )
    // Without a list of references the post's own preview stands in as the only one. The spread
    // comes last, so a `line` in the preview would win over the one given here.
    const shown = Array.isArray(references)
      ? references
      : [{ line: 'The post as it is', ...asRecord(preview) }]
    for (const reference of shown) blocks.push(...showPicture(asRecord(reference), blocks))
    // The pictures of the adaptation go before the pool of the layout. An empty list still counts
    // as given, since `??` passes on only for null or undefined.
    const files = asRecord(adaptation)['pictures'] ?? pool
    return [
      ...blocks,
      ...(await pictures(Array.isArray(files) ? files.filter(Boolean).map(String) : [], blocks)),
    ]
  },
})

export const writePostFormat = defineTool({
  name: 'write_post_format',
  title: 'Save a layout that you designed',
  description:
    'Saves your own layout as one format of an existing post, and shows you how it looks and what a check has found. A layout that the format has already is replaced: send the whole of it. Free, takes a few seconds. Call get_format_brief first for a format that is new to you, or that the user or a review has changed since.',
  effect: 'changes',
  resultIn: 'get_post',
  input: z.strictObject({ brandId, postId, format: postFormat, template: postLayout, writtenBy }),
  run: async (input) => {
    // Must be read before the save, because `describeOwnLayout` then overwrites it with the new
    // version.
    const layoutVersion = lastSeen(layoutOf(input.postId, input.format))
    const answer = await tellStudio('/brand-social-format/write', { ...named(input), layoutVersion })
    return describeOwnLayout(answer, input.format)
  },
})

/** The assistant knows what it has just written. */
function describeOwnLayout(answer: Facts, format: string): Block[] {
  // The id is taken from the answer because a new post has none before it is saved. Without this
  // step a second write would send the version from before the first.
  keepSeen(layoutOf(readPost(answer).id, format), answer['layoutVersion'])
  return describeLayout(answer, format)
}

/**
 * Writers and readers of a version must both build the key here, such as 'layout p1 square'.
 * Leaving out the format would let the layouts of one post overwrite each other's versions.
 */
function layoutOf(post: string, format: string): string {
  return `layout ${post} ${format}`
}
