/*
 * Holds the input fields that the post tools share, and the helpers that bring such input into the
 * form of the studio's routes. A tool's run splits its pictures, renames its post id or builds an
 * address here before it calls the studio.
 */
import { isAbsolute } from 'node:path'
import { z } from 'zod'
import { FOLDER_NAME_MAX } from '#shared/social/social-posts.ts'
import { SOCIAL_BRIEF_MAX, SOCIAL_POOL_MAX, SOCIAL_POST_TYPES } from '#shared/social/social-template.ts'
import { imageReference } from './images.ts'

/** What the tools for posts are told, in the same words. */
export const brandId = z.string().describe('From list_brands.')
export const postId = z.string().describe('From get_brand_posts.')
export const postFormat = z.string().describe('From post_formats, such as portrait or square.')
export const postPictures = z.array(imageReference).max(SOCIAL_POOL_MAX)
export const postBrief = z.string().max(SOCIAL_BRIEF_MAX)
export const postType = z
  .enum(SOCIAL_POST_TYPES.map(({ value }) => value))
  .optional()
  .describe(SOCIAL_POST_TYPES.map(({ value, hint }) => `${value}: ${hint}`).join('; '))
export const postFolder = z
  .string()
  .max(FOLDER_NAME_MAX)
  .optional()
  .describe('The name of a folder; made when there is none.')

/** The studio's routes call a post a template. */
export function named<Input extends { postId: string }>({ postId: templateId, ...input }: Input) {
  // `postId` is replaced, not kept beside the new name: { postId: 'p1', format: 'square' } goes on
  // as { format: 'square', templateId: 'p1' }.
  return { ...input, templateId }
}

export function postAddress(
  { brandId: brand, postId: id }: { brandId: string; postId: string },
  others: Record<string, string> = {},
): string {
  // Both the id and the query are encoded, so a slash or an ampersand in a value can't change the
  // route.
  return `/brand-social-format/${encodeURIComponent(id)}?${new URLSearchParams({ brand, ...others }).toString()}`
}

/** The studio's routes take files of the library apart from others. */
export function splitPictures(wanted: readonly string[] = []) {
  // ['a.png', '~/b.png'] gives fileNames ['a.png'] and paths ['~/b.png']. Order holds within each
  // list; without pictures both are empty.
  const isPath = (name: string) => isAbsolute(name) || name.startsWith('~')
  return { fileNames: wanted.filter((name) => !isPath(name)), paths: wanted.filter(isPath) }
}
