/*
 * Reads, measures and deletes files of the media folder by name. Most calls go through
 * withMediaPath, which resolves the name and translates a missing file, while requireMediaFile and
 * mediaFileSizes resolve names themselves. Before a file is reported as missing or left out,
 * requireMediaDrive gets the chance to fail, so an absent drive isn't mistaken for a deletion.
 */
import { constants } from 'node:fs'
import { lstat, open, stat, unlink } from 'node:fs/promises'
import { extname } from 'node:path'
import sharp from 'sharp'
import { failure, failureSentence } from '#shared/failures.ts'
import { PICTURE_INPUT, MAX_MEDIA_FILE_BYTES } from './encode-for-library.ts'
import { failureOf, orFailure, type Failure } from './failure.ts'
import { removeFavorite } from './favorites.ts'
import { requireMediaDrive } from './media-drive.ts'
import { getMediaDirectory, resolveMediaFilePath } from './media-folder.ts'
import { mimeTypeForExtension } from './media-names.ts'
import { deleteMediaTags } from './media-tags.ts'

export type MediaBytes = { ok: true; data: Buffer; mimeType: string } | Failure
/** The size as displayed, after turning upright; null for an SVG. */
export type MediaImageInfo = { ok: true; width: number | null; height: number | null; size: number } | Failure

const FILE_NOT_FOUND = failureSentence('imageTile.missing')

export function readMediaFileBytes(name: string): Promise<MediaBytes> {
  return withMediaPath(name, async (path) => {
    // Refuses a symbolic link as the last part of the path; where the platform lacks this flag, 0
    // leaves it out.
    const file = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0))
    try {
      // Asked of the open handle, so the check and the read concern the same file even if the name
      // is replaced in between.
      const status = await file.stat()
      if (!status.isFile() || status.size > MAX_MEDIA_FILE_BYTES) {
        throw failure('errors.file.unfit')
      }
      return { ok: true, data: await file.readFile(), mimeType: mimeTypeForExtension(extname(name)) }
    } finally {
      await file.close()
    }
  })
}

export function mediaImageInfo(name: string): Promise<MediaImageInfo> {
  return withMediaPath(name, async (path) => {
    const { size } = await stat(path)
    if (/\.svg$/i.test(name)) return { ok: true, width: null, height: null, size }
    // A photo stored as 4000 × 3000 with a quarter turn in its tag is reported as 3000 × 4000.
    const { autoOrient } = await sharp(path, PICTURE_INPUT).metadata()
    return { ok: true, width: autoOrient.width || null, height: autoOrient.height || null, size }
  })
}

/** The full path of a file that is really there. */
export async function requireMediaFile(name: string): Promise<string> {
  const path = await resolveMediaFilePath(name)
  // lstat doesn't follow links, so a symbolic link counts as missing here.
  const status = path.ok ? await lstat(path.fullPath).catch(() => null) : null
  if (!path.ok || !status?.isFile()) throw await missingFile()
  return path.fullPath
}

/** While its drive is away, nobody can say that a file is gone: whoever took it for deleted would forget about it. */
async function missingFile(cause?: unknown): Promise<Error> {
  // Rejects when the drive is gone, and that error then replaces the one below. Otherwise the
  // error is returned, not thrown, which lets deleteMediaFile finish its cleaning up first.
  await requireMediaDrive(getMediaDirectory())
  return new Error(FILE_NOT_FOUND, { cause })
}

/** Names without a file are left out. */
export async function mediaFileSizes(names: string[]): Promise<Record<string, number>> {
  const sizes = await Promise.all(
    names.map(async (name) => {
      const path = await resolveMediaFilePath(name)
      const status = path.ok ? await lstat(path.fullPath).catch(() => null) : null
      // A pair in a list, or an empty list that flat() removes later.
      return status?.isFile() ? [[name, status.size] as const] : []
    }),
  )
  // One missing name is enough to ask for the drive; if it is away, the whole call fails instead
  // of returning a shortened record.
  if (sizes.some((size) => size.length === 0)) await requireMediaDrive(getMediaDirectory())
  return Object.fromEntries(sizes.flat())
}

/**
 * Deletes the file with its favourite and its tags. Thumbnails and the SVG master go first: they are found
 * through the file.
 */
export function deleteMediaFile(name: string): Promise<{ ok: true } | Failure> {
  return withMediaPath(name, async (path) => {
    // Any error but ENOENT ends the deletion here, with favourite and tags untouched.
    const existed = await unlink(path).then(
      () => true,
      (error: NodeJS.ErrnoException) => (error.code === 'ENOENT' ? false : Promise.reject(error)),
    )
    // Has to come before the next two steps: with the drive away it throws, and favourite and tags
    // survive. If the file is truly gone, they are still removed, but the caller gets a failure.
    const missing = existed ? null : await missingFile()
    removeFavorite(name)
    deleteMediaTags(name)
    return missing ? failureOf(missing) : { ok: true }
  })
}

function withMediaPath<T>(name: string, work: (path: string) => Promise<T>): Promise<T | Failure> {
  return orFailure(async () => {
    const path = await resolveMediaFilePath(name)
    if (!path.ok) {
      await requireMediaDrive(getMediaDirectory())
      throw failure('errors.file.invalidName')
    }
    // Covers ENOENT from any step of the work, such as a file that vanishes after its name was
    // resolved. Other errors pass on unchanged.
    return work(path.fullPath).catch(async (error: NodeJS.ErrnoException) => {
      throw error.code === 'ENOENT' ? await missingFile(error) : error
    })
  })
}
