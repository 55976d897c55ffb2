/*
 * Turns chosen posts into a zip archive with their media, and looks into or takes in such an
 * archive. Building serializes the posts, collects their files, removes references to files that
 * are missing and zips the manifest with the rest. Inspecting and importing share one reader that
 * checks the archive, so both apply the same rules. The import hands a reading and an inserting
 * step to importPack, and the destination is checked in each of them.
 */
import type { IpcResult } from '#bridge/ipc-result.ts'
import { getBrand } from '#main/brands/brand-store.ts'
import { getSocialFolder } from '#main/social/social-folders.ts'
import { requirePost } from '#main/social/social-requests.ts'
import { failure } from '#shared/failures.ts'
import { slugify } from '#shared/slugify.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import { MAX_PACK_FILES, readPackArchive, zipPack } from './pack-archive.ts'
import { importPack } from './pack-import.ts'
import {
  type PackBuildResult,
  type PackImportResult,
  type PackManifest,
  readPackManifest,
} from './pack-manifest.ts'
import { collectPackMedia, type PackFiles, validatePackFiles, validatePackMedia } from './pack-media.ts'
import {
  type PortableSocial,
  portableSocialFileNames,
  remapPortableSocial,
  validatePortableSocial,
  validatePortableSocialMedia,
} from './portable-social.ts'
import { buildChosenSocial, insertPortableSocial } from './social-transfer.ts'
import { packFailure } from './unfit-post.ts'

export const POST_PACK_FORMAT = 'corvane.post-pack'
/**
 * The reader accepts exactly this number, so raising it makes packs written with 1 unreadable
 * unless the comparison in readPostPack changes too.
 */
export const POST_PACK_VERSION = 1

/** Posts without their brand: they get the one that is chosen where they arrive. */
export async function buildPostPack(
  ids: readonly string[],
  appVersion: string,
): Promise<PackBuildResult<{ skippedPosts: string[] }>> {
  try {
    // An id sent twice counts once. Posts still being made are left out of the section and come
    // back by name in skippedPosts.
    const { social, skippedPosts } = buildChosenSocial([...new Set(ids)].map(requirePost))
    const [first] = social.posts
    // Reached when no post is left, for instance because all the chosen ones are still being made.
    if (!first) throw failure('errors.pack.postsUnfinished')
    const { files, payload, missing } = await collectPackMedia(portableSocialFileNames(social))
    // Files that couldn't be collected don't stop the export. Their names are taken out of the
    // posts here, as readPostPack would otherwise refuse the pack for lacking them; the caller
    // learns of them through missingFiles.
    const manifest: PackManifest & { social: PortableSocial } = {
      format: POST_PACK_FORMAT,
      version: POST_PACK_VERSION,
      appVersion,
      exportedAt: Date.now(),
      social: remapPortableSocial(social, (name) => (missing.has(name) ? undefined : name)),
      files,
    }
    return {
      ok: true,
      data: zipPack(manifest, payload),
      fileName: `${slugify(first.name, 'posts')}-posts.zip`,
      missingFiles: [...missing],
      skippedPosts,
    }
  } catch (error) {
    return packFailure(error, 'Could not build the post pack.')
  }
}

/** What a pack holds, or why it can't be taken in. */
export async function inspectPostPack(
  archive: Buffer,
): Promise<IpcResult<{ count: number; names: string[] }>> {
  try {
    // Runs the full check, media included, so faults in the pack show up before the user picks a
    // destination.
    const { social } = await readPostPack(archive)
    return { ok: true, count: social.posts.length, names: social.posts.map(({ name }) => name) }
  } catch (error) {
    return packFailure(error, 'Could not inspect the post pack.')
  }
}

/** Where the posts of a pack go; without a folder, directly under the brand. */
export interface PostPackTarget {
  brandId: string
  folderId: string | null
}

export function importPostPack(
  archive: Buffer,
  target: PostPackTarget,
): Promise<PackImportResult<{ creations: SocialCreation[] }>> {
  return importPack({
    read: () => {
      // The destination is checked before the archive is read, which spares that work when the
      // brand or folder is already gone.
      if (!getBrand(target.brandId)) throw failure('errors.pack.targetGone')
      if (!hasFolder(target)) throw failure('errors.pack.targetFolder')
      return readPostPack(archive)
    },
    insert: ({ social }, newName) => {
      // The user may have deleted either while the files were written.
      if (!getBrand(target.brandId) || !hasFolder(target)) {
        throw failure('errors.pack.destinationGone')
      }
      // The posts must point to the names under which the import stored the files. As
      // target.folderId is a string or null, never undefined, insertPortableSocial creates no
      // folders from the pack.
      return { creations: insertPortableSocial(remapPortableSocial(social, newName), target) }
    },
    fallbackError: 'Could not import the post pack.',
  })
}

function hasFolder({ brandId, folderId }: PostPackTarget): boolean {
  // A folder that no longer exists yields undefined, which differs from the brand id, so it fails
  // just like a folder of another brand.
  return folderId === null || getSocialFolder(folderId)?.brandId === brandId
}

/** Checks the whole pack before anything of it is used. */
async function readPostPack(
  archive: Buffer,
): Promise<{ social: PortableSocial; files: PackFiles; names: string[] }> {
  const entries = await readPackArchive(archive)
  const manifest = readPackManifest(entries, { format: POST_PACK_FORMAT, kind: 'post' })
  // Compared before the posts are read, since their checks fit this version's layout alone.
  if (manifest['version'] !== POST_PACK_VERSION) throw new Error('Unsupported post pack version.')
  const social = validatePortableSocial(manifest['social'])
  const files = validatePackFiles(manifest['files'], entries, MAX_PACK_FILES, true)
  // Needs both validated parts: the names come from the posts, the files from the manifest. It
  // runs before the media themselves are checked, so a pack that lacks a file fails early.
  validatePortableSocialMedia(social, files)
  await validatePackMedia(files)
  return { social, files, names: portableSocialFileNames(social) }
}
