/*
 * Serves the channels that list posts and folders and that move, copy and delete them. Handlers
 * turn untyped input into ids and names, look up what these refer to, and only then call the
 * stores. Copying and deleting pass through requireIdlePost and are refused while a post is busy;
 * reading and moving are not.
 */
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { socialPostsMembers } from '#bridge/social.ts'
import { requireBrand } from '#main/brands/brand-store.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, textOrEmpty, textStart, trimmedText } from '#shared/records.ts'
import {
  FOLDER_NAME_MAX,
  isSocialPostBusy,
  POST_NAME_MAX,
  type SocialCreation,
  type SocialFolder,
} from '#shared/social/social-posts.ts'
import { announcePost } from './creation-runs.ts'
import { deleteSocialCreation, duplicateSocialCreation, listSocialCreations } from './social-creations.ts'
import {
  createSocialFolder,
  deleteSocialFolder,
  listSocialFolders,
  moveSocialCreations,
  renameSocialFolder,
} from './social-folders.ts'
import {
  FOLDER_NOT_FOUND,
  readIds,
  readTargetFolder,
  requireOwnFolder,
  requirePost,
} from './social-requests.ts'

export function registerSocialPostsIpc(handle: Handle): void {
  registerHandlers(handle, socialPostsMembers, {
    socialList: () =>
      tryAnswer('Failed to list posts.', () => ({
        folders: listSocialFolders(),
        creations: listSocialCreations(),
      })),
    socialGetCreation: (id) =>
      tryAnswer('Failed to load the post.', () => ({ creation: requirePost(readId(id)) })),
    socialSaveFolder: (sent) =>
      tryAnswer('Failed to save the folder.', () => ({ folder: saveFolder(isRecord(sent) ? sent : {}) })),
    socialDeleteFolder: (id) =>
      tryAnswer('Failed to delete the folder.', () => {
        // A falsy answer means that no folder was deleted, which the caller hears as not found.
        if (!deleteSocialFolder(readId(id))) throw new Error(FOLDER_NOT_FOUND)
      }),
    socialMove: (sent) => tryAnswer('Failed to move the posts.', () => movePosts(isRecord(sent) ? sent : {})),
    socialDuplicate: (sent) =>
      tryAnswer('Failed to copy the post.', () => {
        const { id, name } = isRecord(sent) ? sent : {}
        // A name that is too long is cut, not refused.
        const copyName = textStart(textOrEmpty(name), POST_NAME_MAX)
        return { creation: duplicateSocialCreation(requireIdlePost(id), copyName) }
      }),
    socialDeleteCreation: (id) =>
      tryAnswer('Failed to delete the post.', () => {
        // The check comes first, so a busy post is neither deleted nor announced.
        const post = requireIdlePost(id)
        deleteSocialCreation(post.id)
        // It may be open elsewhere.
        announcePost(post.id)
      }),
  })
}

/** With an id, the folder gets a new name; without, the brand gets a new folder. */
function saveFolder({ id, name: sentName, brandId }: Record<string, unknown>): SocialFolder {
  // Unlike the name of a copied post, a folder's name must have something left after trimming.
  const name = textStart(trimmedText(sentName) ?? '', FOLDER_NAME_MAX)
  if (!name) throw failure('errors.post.folderName')
  // An empty id counts as none. The brand is read only on this path, so a brandId sent along with
  // a rename has no effect.
  if (!id) return createSocialFolder(name, requireBrand(textOrEmpty(brandId)).id)
  const folder = renameSocialFolder(readId(id), name)
  if (!folder) throw new Error(FOLDER_NOT_FOUND)
  return folder
}

function movePosts({ ids, folderId }: Record<string, unknown>): void {
  const wanted = readIds(ids)
  const folder = readTargetFolder(folderId)
  // All posts are checked before the first is moved: if the third of three ids is missing or
  // belongs to another brand than the folder, none of them moves. Without a folder the brand check
  // passes for any post.
  for (const post of wanted.map(requirePost)) requireOwnFolder(folder, post.brandId)
  // Null puts the posts directly under their brand.
  moveSocialCreations(wanted, folder?.id ?? null)
}

/**
 * Throws for a missing post as well as for a busy one, so callers can use the result without
 * further checks.
 */
function requireIdlePost(id: unknown): SocialCreation {
  const post = requirePost(readId(id))
  if (isSocialPostBusy(post)) throw failure('errors.post.stillBusy')
  return post
}
