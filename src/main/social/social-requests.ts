import { failure, failureSentence } from '#shared/failures.ts'
import { isSocialFormatId } from '#shared/social/social-formats.ts'
import type { SocialCreation, SocialFolder } from '#shared/social/social-posts.ts'
import { getSocialCreation } from './social-creations.ts'
import { getSocialFolder } from './social-folders.ts'

/** What the requests of the post channels have in common. */
export const INVALID_REQUEST = 'Invalid request.'

/** Each once, and at least one. */
export function readIds(ids: unknown): string[] {
  const given = (Array.isArray(ids) ? ids : []).filter(
    (id): id is string => typeof id === 'string' && id !== '',
  )
  if (given.length === 0) throw new Error(INVALID_REQUEST)
  return [...new Set(given)]
}

/** While a post is worked on, ask again before each step that costs something: it may have been deleted. */
export function requirePost(id: string): SocialCreation {
  const post = getSocialCreation(id)
  if (!post) throw failure('errors.missing.post')
  return post
}

export const FOLDER_NOT_FOUND = failureSentence('errors.missing.postFolder')

/** Null for the place directly under the brand. */
export function readTargetFolder(id: unknown): SocialFolder | null {
  if (id == null) return null
  const folder = typeof id === 'string' ? getSocialFolder(id) : null
  if (!folder) throw new Error(FOLDER_NOT_FOUND)
  return folder
}

export function requireOwnFolder(folder: SocialFolder | null, brandId: string | null): void {
  if (folder && folder.brandId !== brandId) throw failure('errors.post.otherBrand')
}

export function isId(id: unknown): id is string {
  return typeof id === 'string' && id !== ''
}

export function idOrNull(id: unknown): string | null {
  return isId(id) ? id : null
}

export function onlyIds(list: unknown): string[] {
  return (Array.isArray(list) ? list : []).filter(isId)
}

export function onlyFormats(list: unknown): string[] {
  return (Array.isArray(list) ? list : []).filter(isSocialFormatId)
}
