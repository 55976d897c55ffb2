/*
 * Copies, moves and deletes posts, manages their folders, and lists and changes the formats that
 * posts can have. The tools for posts and folders all end in organize, which sends one request
 * with an action to one route and shapes the answer. The formats have a route of their own, read
 * by postFormats and written by changePostFormats.
 */
import { z } from 'zod'
import type { AgentPost } from '#shared/control/agent-posts.ts'
import { isRecord } from '#shared/records.ts'
import { SOCIAL_CUSTOM_FORMAT_LIMITS } from '#shared/social/social-formats.ts'
import { FOLDER_NAME_MAX, POST_NAME_MAX } from '#shared/social/social-posts.ts'
import { type Block, facts, text } from '../blocks.ts'
import { describePost } from '../post-view.ts'
import { askStudio, tellStudio } from '../studio.ts'
import { defineTool } from '../tool.ts'
import { brandId, named, postId } from './post-inputs.ts'

/**
 * Only the upper limit is shared; changePostFolders adds a lower one for the folder it acts on.
 */
const folderName = z.string().max(FOLDER_NAME_MAX)

export const copyPost = defineTool({
  name: 'copy_post',
  title: 'Copy a post',
  description:
    'Makes a copy of a post with all its formats, to try something without losing the original. Free, immediate.',
  effect: 'changes',
  input: z.strictObject({
    brandId,
    postId,
    name: z.string().max(POST_NAME_MAX).optional().describe('Of the copy; the same by default.'),
  }),
  // The action alone tells the studio what to do, as copying, moving and deleting share a route.
  // The rest is what named makes of the input.
  run: (input) => organize({ action: 'duplicate', ...named(input) }),
})

export const movePost = defineTool({
  name: 'move_post',
  title: 'Move a post',
  description: 'Puts a post into a folder of its brand, or out of any. Free, immediate.',
  effect: 'changes',
  input: z.strictObject({
    brandId,
    postId,
    folder: folderName
      .optional()
      .describe('Its name; made when there is none. Left out, the post lies in no folder.'),
  }),
  // A missing folder is a request in itself: the post is taken out of its folder. It must not be
  // turned into an error or filled with a default.
  run: (input) => organize({ action: 'move', ...named(input) }),
})

export const deletePost = defineTool({
  name: 'delete_post',
  title: 'Delete a post',
  description:
    'Deletes a post with all its formats, for good. Files that were exported stay. Free, immediate. Only when the user has asked for it.',
  effect: 'deletes',
  input: z.strictObject({ brandId, postId }),
  run: (input) => organize({ action: 'delete', ...named(input) }),
})

export const changePostFolders = defineTool({
  name: 'change_post_folders',
  title: "Change a brand's folders for posts",
  description:
    'Makes a folder for posts, renames one, or deletes one that is empty. Free, immediate. get_brand_posts names the folders.',
  effect: 'changes',
  input: z.strictObject({
    brandId,
    action: z.enum(['create', 'rename', 'delete']),
    folder: folderName.min(1).describe('Its name.'),
    newName: folderName.optional().describe('For rename.'),
  }),
  // The suffix keeps folders and posts apart on the shared route: "delete" becomes
  // "delete-folder", while a plain "delete" removes a post. To create "Spring", both folder and
  // name are "Spring"; to rename it, folder holds the old name and name the new one.
  run: ({ action, folder, newName, ...input }) =>
    organize({ ...input, action: `${action}-folder`, folder, name: action === 'create' ? folder : newName }),
})

/**
 * Takes creation out of the answer and puts it back as post, in the form that describePost gives.
 * The other members pass through unchanged.
 */
async function organize(request: object): Promise<Block[]> {
  const { creation, ...answer } = await tellStudio('/brand-social-posts/organize', request)
  // Without a creation the spread adds nothing, so the answer has no post member. isRecord proves
  // only that it is an object; the cast trusts the studio to send a whole AgentPost.
  return [
    facts({ ...answer, ...(isRecord(creation) && { post: describePost(creation as unknown as AgentPost) }) }),
  ]
}

export const postFormats = defineTool({
  name: 'post_formats',
  title: 'List post formats',
  description:
    'All sizes that posts can have, from feeds and stories to web banners, with their ids and where they are used. Free, immediate. enabled names those that the user works with.',
  effect: 'reads',
  input: z.strictObject({}),
  run: async () => [facts(await askStudio('/brand-social-formats'))],
})

/**
 * Bounds one side at a time, in whole pixels. How far the two may differ is told in the
 * description of height.
 */
const side = z.number().int().min(SOCIAL_CUSTOM_FORMAT_LIMITS.min).max(SOCIAL_CUSTOM_FORMAT_LIMITS.max)

export const changePostFormats = defineTool({
  name: 'change_post_formats',
  title: 'Change the post formats',
  description:
    "Adds a size of the user's own, renames or deletes one, or switches any format on or off for the window. Free, immediate. Posts that use a deleted format keep it.",
  effect: 'changes',
  input: z.strictObject({
    action: z.enum(['add', 'rename', 'enable', 'disable', 'delete']),
    id: z.string().optional().describe('From post_formats; for all but add.'),
    name: z.string().max(SOCIAL_CUSTOM_FORMAT_LIMITS.nameMax).optional().describe('For add and rename.'),
    width: side.optional().describe('In pixels, for add.'),
    height: side
      .optional()
      .describe(
        `In pixels, for add. No side may be more than ${SOCIAL_CUSTOM_FORMAT_LIMITS.maxRatio} times the other.`,
      ),
  }),
  run: async (input) => {
    const { added, formats } = await tellStudio('/brand-social-formats', input)
    // Picks only the switched-on formats and the user's own out of formats; the complete list is
    // left to post_formats. If formats is no record, both are undefined.
    const { enabled, custom } = isRecord(formats) ? formats : {}
    return [
      facts({ ...(isRecord(added) && { added }), enabled, custom }),
      text('The user sees it on the page of the posts.'),
    ]
  },
})
