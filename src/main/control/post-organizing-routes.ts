/*
 * Carries out small housekeeping actions on a brand's posts and folders, and on the list of
 * formats. Each of the two POST routes looks up the body's `action` in its own table and runs the
 * function found there. Changes are followed by an announcement, for one post or for all, made
 * after the store has been changed so that whoever reads again finds the new state. The format
 * route ends with a fresh catalogue.
 */
import { announceAllPosts, announcePost } from '#main/social/creation-runs.ts'
import {
  deleteSocialCreation,
  duplicateSocialCreation,
  getSocialCreation,
  listSocialCreations,
} from '#main/social/social-creations.ts'
import { deleteSocialFolder, moveSocialCreations, renameSocialFolder } from '#main/social/social-folders.ts'
import {
  addSocialCustomFormat,
  deleteSocialCustomFormat,
  renameSocialCustomFormat,
  setSocialFormatEnabled,
} from '#main/social/social-formats.ts'
import { textStart } from '#shared/records.ts'
import { isActiveSocialFormatId } from '#shared/social/social-formats.ts'
import {
  FOLDER_NAME_MAX,
  POST_NAME_MAX,
  type SocialCreation,
  type SocialFolder,
} from '#shared/social/social-posts.ts'
import { answering, answeringBody, type Fields, orRefuse, Refusal, str3 } from './answers.ts'
import { requireBrand } from './brand-routes.ts'
import {
  brandFolderId,
  creationFromBody,
  ensureBrandFolder,
  findBrandFolder,
  requireIdle,
  socialErrorCode,
} from './post-requests.ts'
import { describeCreation, formatCatalogue } from './post-view.ts'

/**
 * The result becomes the body of the answer. Actions on a post alone can ignore `brandId`, because
 * `creationFromBody` reads the brand from the body itself.
 */
type Action = (body: Fields, brandId: string) => object

const POST_ACTIONS: Record<string, Action> = {
  duplicate: (body) => {
    const copy = duplicateSocialCreation(idlePost(body), textStart(nameIn(body), POST_NAME_MAX))
    // The copy is announced, not the post it was made from, which hasn't changed.
    announcePost(copy.id)
    return { creation: describeCreation(copy) }
  },
  delete: (body) => {
    const { id } = idlePost(body)
    // The post was found a moment ago, so false here means that there was nothing left to delete.
    if (!deleteSocialCreation(id)) throw new Refusal(404, 'Post not found.')
    announcePost(id)
    return { deleted: id }
  },
  move: (body, brandId) => {
    const post = idlePost(body)
    // Without a folder name this is null, which takes the post out of its folder. A name that the
    // brand doesn't have yet makes the folder.
    moveSocialCreations([post.id], brandFolderId(brandId, str3(body, 'folder')))
    announcePost(post.id)
    // Read again because `post` dates from before the move and still carries the old folder; it
    // only stands in if the post can't be found any more.
    return { creation: describeCreation(getSocialCreation(post.id) ?? post) }
  },
  'create-folder': (body, brandId) => {
    const name = nameIn(body)
    if (!name) throw new Refusal(400, 'name is required.')
    // Asking twice is harmless: names are compared without regard to case, so "spring" returns an
    // existing "Spring" and makes no second folder.
    return describeFolder(ensureBrandFolder(brandId, name))
  },
  'rename-folder': (body, brandId) => {
    const { id } = requireFolder(body, brandId)
    const name = nameIn(body)
    if (!name) throw new Refusal(400, 'name is required: the new name.')
    return describeFolder(renameSocialFolder(id, name))
  },
  'delete-folder': (body, brandId) => {
    const { id } = requireFolder(body, brandId)
    // Counted over the posts of all brands, by folder id alone, so a single post in the folder is
    // enough to refuse.
    const count = listSocialCreations().filter(({ folderId }) => folderId === id).length
    if (count > 0) {
      throw new Refusal(
        409,
        `The folder still holds ${count} post(s). Move them out first; deleting only empties a folder.`,
      )
    }
    deleteSocialFolder(id)
    announceAllPosts()
    return { deleted: id }
  },
}

/** Puts a brand's posts and folders in order. */
export const routeBrandSocialOrganize = answeringBody((body) => {
  // The brand is settled before the action is looked up, and its id is what the folder actions
  // search within.
  const { id } = requireBrand(str3(body, 'brandId'))
  const action = actionIn(POST_ACTIONS, body)
  if (!action) {
    throw new Refusal(
      400,
      'action must be duplicate, delete, move, create-folder, rename-folder or delete-folder.',
    )
  }
  return orRefuse('Could not do that.', () => action(body, id), socialErrorCode)
})

function actionIn<Act>(actions: Record<string, Act>, body: Fields): Act | undefined {
  const name = str3(body, 'action')
  // Own keys only. A plain lookup of "constructor" would find the one that objects inherit and run
  // it as an action.
  return Object.hasOwn(actions, name) ? actions[name] : undefined
}

/**
 * For actions that must not run while work on the post is going on; a busy post is refused with
 * 409.
 */
function idlePost(body: Fields): SocialCreation {
  const post = creationFromBody(body)
  requireIdle(post)
  return post
}

/**
 * Cut to the length of a folder name, for posts as well. Empty when no name was sent, which the
 * folder actions refuse.
 */
function nameIn(body: Fields): string {
  return textStart(str3(body, 'name'), FOLDER_NAME_MAX)
}

function requireFolder(body: Fields, brandId: string): SocialFolder {
  const folder = findBrandFolder(brandId, str3(body, 'folder'))
  if (!folder) throw new Refusal(404, 'Folder not found.')
  return folder
}

function describeFolder(folder: SocialFolder | null): object {
  // Announces as well as describes. Callers pass the changed folder as the argument, so the change
  // is already made when this runs.
  announceAllPosts()
  return { folder: folder && { id: folder.id, name: folder.name } }
}

export const routeBrandSocialFormatsGet = answering(() => ({ formats: formatCatalogue() }))

const FORMAT_ACTIONS: Record<string, (body: Fields) => object> = {
  add: ({ name, width, height }) => {
    const { custom } = addSocialCustomFormat({ name, width, height })
    // Deleted custom formats stay in the list with a mark, so the last one without it is reported:
    // of A, B and a deleted C, that is B.
    return { added: custom.findLast(({ deleted }) => !deleted) ?? null }
  },
  enable: (body) => switchFormat(body, true),
  disable: (body) => switchFormat(body, false),
  delete: (body) => {
    const id = customId(body, 'Only a custom format can be deleted; built-ins are disabled instead.')
    deleteSocialCustomFormat(id)
    // Nothing of its own to tell, as the route adds the catalogue to every result.
    return {}
  },
  rename: (body) => {
    renameSocialCustomFormat(customId(body, 'Only a custom format can be renamed.'), body['name'])
    return {}
  },
}

/** Changes which formats posts can have. */
export const routeBrandSocialFormatsPost = answeringBody(async (body) => {
  const action = actionIn(FORMAT_ACTIONS, body)
  if (!action) throw new Refusal(400, 'action must be add, rename, enable, disable or delete.')
  const result = await orRefuse('Could not change the formats.', () => action(body))
  announceAllPosts()
  // The catalogue is built after the action and therefore shows the change.
  return { ...result, formats: formatCatalogue() }
})

function switchFormat(body: Fields, enabled: boolean): object {
  const id = str3(body, 'id')
  // Checked here so that a mistyped id is refused and never reaches the stored settings.
  if (!isActiveSocialFormatId(id)) throw new Refusal(400, 'Unknown format id.')
  setSocialFormatEnabled(id, enabled)
  return {}
}

function customId(body: Fields, refusal: string): string {
  const id = str3(body, 'id')
  // Custom ids are told apart by their prefix: "custom-12" passes, "square" gets the caller's
  // refusal.
  if (!id.startsWith('custom-')) throw new Refusal(400, refusal)
  return id
}
