import { randomUUID } from 'node:crypto'
import { getBrand } from '#main/brands/brand-store.ts'
import { insertSocialCreation, listSocialCreations } from '#main/social/social-creations.ts'
import { createSocialFolder, listSocialFolders } from '#main/social/social-folders.ts'
import { listCustomFormats, resolveSocialImportFormat } from '#main/social/social-formats.ts'
import { textStart } from '#shared/records.ts'
import { socialBrandImagePool, socialTemplatePool } from '#shared/social/social-pictures.ts'
import {
  FOLDER_NAME_MAX,
  isSocialPostBusy,
  isWaitingForPictures,
  POST_NAME_MAX,
  sanitizeSocialCreationLayout,
  type SocialCreation,
} from '#shared/social/social-posts.ts'
import { SOCIAL_POOL_MAX, type SocialTemplate } from '#shared/social/social-template.ts'
import {
  changeLayouts,
  type PortableFolder,
  type PortableSocial,
  validatePortableSocial,
} from './portable-social.ts'

export interface SerializedSocial {
  social: PortableSocial
  /** Names of the posts that are still being made. */
  skippedPosts: string[]
}

/** All posts of a brand, in their folders. The pictures of its board travel with the brand itself. */
export function buildBrandSocial(brandId: string): SerializedSocial {
  const posts = listSocialCreations().filter((post) => post.brandId === brandId)
  const folders = listSocialFolders().filter((folder) => folder.brandId === brandId)
  return serializePosts(
    posts,
    folders.map(({ id, name }) => ({ key: id, name })),
  )
}

/** Posts that travel without their brand take along what they borrow from its board. */
export function buildChosenSocial(posts: readonly SocialCreation[]): SerializedSocial {
  const boards = new Map(
    [...new Set(posts.map(({ brandId }) => brandId))].map((brandId) => [
      brandId,
      socialBrandImagePool(brandId ? getBrand(brandId) : null),
    ]),
  )
  return serializePosts(
    posts.map((post) => withBoardPictures(post, boards.get(post.brandId) ?? [])),
    [],
  )
}

function withBoardPictures(post: SocialCreation, board: readonly string[]): SocialCreation {
  return changeLayouts(post, (layout) => {
    const pool = socialTemplatePool(layout, board).slice(0, SOCIAL_POOL_MAX)
    return pool.length > 0 ? { ...layout, pool } : layout
  })
}

function serializePosts(posts: readonly SocialCreation[], folders: PortableFolder[]): SerializedSocial {
  const finished = posts.filter((post) => !isBeingMade(post))
  const usedFormats = new Set(
    finished.flatMap(({ formats, layouts }) => [...formats, ...Object.keys(layouts)]),
  )
  const section: PortableSocial = {
    posts: finished.map(({ name, formats, layouts, approved, look, folderId }) => {
      const folderKey = folders.some(({ key }) => key === folderId) ? folderId : null
      return changeLayouts({ name, formats, layouts, approved, look, folderKey }, withoutFailedPictures)
    }),
    folders,
    customFormats: listCustomFormats()
      .filter(({ id }) => usedFormats.has(id))
      .map(({ id, name, width, height }) => ({ key: id, name, width, height })),
  }
  return {
    // What would be refused on arrival is refused here, where it can still be mended.
    social: validatePortableSocial(section),
    skippedPosts: posts.filter(isBeingMade).map(({ name }) => name),
  }
}

function isBeingMade(post: SocialCreation): boolean {
  return isSocialPostBusy(post) || Object.values(post.layouts).some(isWaitingForPictures)
}

/** They won't come any more: their places stay empty. */
function withoutFailedPictures({
  pendingSlots: _slots,
  pendingError: _error,
  ...layout
}: SocialTemplate): SocialTemplate {
  return layout
}

/**
 * Stores the posts of a section under a brand: in one folder, or in new folders like those they come from. Belongs
 * inside the transaction of the whole import.
 */
export function insertPortableSocial(
  { posts, folders, customFormats }: PortableSocial,
  { brandId, folderId }: { brandId: string; folderId?: string | null },
): SocialCreation[] {
  const localFormats = new Map(customFormats.map((format) => [format.key, resolveSocialImportFormat(format)]))
  const localFormat = (key: string) => localFormats.get(key) ?? key
  const newFolders = new Map<string | null, string>()
  // Lists show the newest first. What is stored last is the newest, so the pack's order stays when it starts at the end.
  if (folderId === undefined) {
    for (const { key, name } of folders.toReversed()) {
      newFolders.set(key, createSocialFolder(textStart(name, FOLDER_NAME_MAX), brandId).id)
    }
  }
  const stored = posts.toReversed().map(({ name, formats, layouts, approved, look, folderKey }) => {
    const id = randomUUID()
    return insertSocialCreation({
      id,
      folderId: folderId ?? newFolders.get(folderKey) ?? null,
      brandId,
      name: textStart(name, POST_NAME_MAX),
      formats: [...new Set(formats.map(localFormat))],
      layouts: layoutsByLocalFormat(layouts, localFormat, id),
      approved,
      look,
      run: null,
      reply: null,
      sourcePostId: null,
    })
  })
  return stored.toReversed()
}

/** Two formats of the pack may be one here: the first layout for it wins. */
function layoutsByLocalFormat(
  layouts: Record<string, SocialTemplate>,
  localFormat: (key: string) => string,
  id: string,
): Record<string, SocialTemplate> {
  const local: Record<string, SocialTemplate> = {}
  for (const [key, layout] of Object.entries(layouts)) {
    const format = localFormat(key)
    local[format] ??= sanitizeSocialCreationLayout({ ...layout, id }, format)
  }
  return local
}
