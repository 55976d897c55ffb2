import { mediaFileExists } from '#main/media/media-folder.ts'
import { editingPaused } from '#main/social/open-sheet.ts'
import { createSocialFolder, listSocialFolders } from '#main/social/social-folders.ts'
import { resolveSocialCreation } from '#main/social/writing/requested-work.ts'
import { UNSEEN_LAYOUT } from '#main/social/writing/written-posts.ts'
import { type FailureKey, recogniseFailure } from '#shared/failures.ts'
import { textStart, trimmedText } from '#shared/records.ts'
import { isActiveSocialFormatId } from '#shared/social/social-formats.ts'
import {
  FOLDER_NAME_MAX,
  isSocialPostBusy,
  type SocialCreation,
  type SocialFolder,
} from '#shared/social/social-posts.ts'
import { SOCIAL_POOL_MAX } from '#shared/social/social-template.ts'
import { saveBrandAttachment } from './agent-files.ts'
import { type Fields, Refusal, str3 } from './answers.ts'
import { requireBrand } from './brand-routes.ts'

/** The post that a request names. */
export function creationFromBody(body: Fields): SocialCreation {
  const brandId = str3(body, 'brandId')
  const id = str3(body, 'templateId')
  if (!brandId || !id) {
    throw new Refusal(400, 'brandId and templateId are required (from get_brand_posts).')
  }
  const post = resolveSocialCreation(requireBrand(brandId).id, id)
  if (!post) throw new Refusal(404, 'Post not found on this brand. Call get_brand_posts for its posts.')
  return post
}

/** The same once its user has paused: work on it would take the post out of their hands in the middle of a word. */
export async function pausedCreationFromBody(body: Fields): Promise<SocialCreation> {
  const { id } = creationFromBody(body)
  if (await editingPaused(id)) return creationFromBody(body)
  throw new Refusal(
    409,
    'The user is editing this post in the window just now, so nothing was begun. Ask them to finish, then try again.',
  )
}

export function requireIdle(post: SocialCreation): void {
  if (isSocialPostBusy(post)) {
    throw new Refusal(409, 'This post is being worked on. Wait for it to finish.')
  }
}

export function formatFromBody(body: Fields, member = 'format'): string {
  const format = str3(body, member)
  if (isActiveSocialFormatId(format)) return format
  throw new Refusal(
    400,
    `${member} must be one of the format ids from get_brand_posts (for example "portrait", "square", "ad-728x90" or a custom-… id).`,
  )
}

/** Each once. `isKnown` is for requests that may also name a format that the user has deleted. */
export function formatsFromBody(body: Fields, hint: string, isKnown = isActiveSocialFormatId): string[] {
  const formats = textsIn(body['formats'])
  const unknown = formats.filter((format) => !isKnown(format))
  if (unknown.length > 0) throw new Refusal(400, `Unknown format(s): ${unknown.join(', ')}. ${hint}`)
  return formats
}

/** Files of the library, followed by those that are taken in from elsewhere. A post shows the first ten. */
export async function postPictureFileNames(body: Fields): Promise<string[]> {
  const fileNames = textsIn(body['fileNames'])
  await requirePictures(fileNames, 'Call get_brand_posts to see what the brand has.')
  const paths = textsIn(body['paths'])
  if (paths.length > SOCIAL_POOL_MAX) {
    throw new Refusal(400, `A post takes at most ${SOCIAL_POOL_MAX} picture paths. Send fewer paths.`)
  }
  const pictures = new Set(fileNames)
  for (const path of paths) {
    if (/\.svg$/i.test(path)) {
      throw new Refusal(400, `"${path}" is an svg; a post needs a png/jpg/webp/gif.`)
    }
    const file = await saveBrandAttachment({ path }, 'reference')
    if (!file.ok) throw new Refusal(400, file.error)
    pictures.add(file.fileName)
  }
  return [...pictures]
}

export async function requirePictures(fileNames: readonly string[], hint: string): Promise<void> {
  const exist = await Promise.all(fileNames.map(mediaFileExists))
  const missing = fileNames.filter((_, index) => !exist[index])
  if (missing.length > 0) {
    throw new Refusal(400, `These pictures do not exist: ${missing.join(', ')}. ${hint}`)
  }
}

/** Null without a name. */
export function brandFolderId(brandId: string, name: string): string | null {
  return name ? ensureBrandFolder(brandId, name).id : null
}

/** The brand's folder of that name, made when there is none. */
export function ensureBrandFolder(brandId: string, name: string): SocialFolder {
  return findBrandFolder(brandId, name) ?? createSocialFolder(textStart(name, FOLDER_NAME_MAX), brandId)
}

export function findBrandFolder(brandId: string, name: string): SocialFolder | null {
  // A longer name was cut when its folder was made.
  const wanted = textStart(name, FOLDER_NAME_MAX).toLowerCase()
  const found = listSocialFolders().find(
    (folder) => folder.brandId === brandId && folder.name.toLowerCase() === wanted,
  )
  return found ?? null
}

/** Under this name the assistant stands on the layouts that it writes. */
export function writerLabel(writtenBy: string): string {
  const name = writtenBy
    .toLowerCase()
    .replace(/[^a-z0-9.-]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 40)
  return name ? `mcp/${name}` : 'mcp'
}

const POST_IN_WORK: ReadonlySet<FailureKey> = new Set([
  'errors.post.busy',
  'errors.post.stillBusy',
  'errors.post.wait',
  'errors.post.waitForPictures',
])

/** The status that belongs to what the rooms below say about posts. */
export function socialErrorCode(message: string): number {
  const key = recogniseFailure(message)?.key
  if (key?.startsWith('errors.missing.')) return 404
  return message === UNSEEN_LAYOUT || (key && POST_IN_WORK.has(key)) ? 409 : 400
}

/** Each once, without white space around it. */
export function textsIn(list: unknown): string[] {
  const texts = (Array.isArray(list) ? list : []).map(trimmedText).filter((text) => text !== null)
  return [...new Set(texts)]
}
