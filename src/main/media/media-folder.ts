import { randomBytes } from 'node:crypto'
import { constants, lstatSync, realpathSync } from 'node:fs'
import { access, link, lstat, mkdir, open, realpath, unlink } from 'node:fs/promises'
import { basename, dirname, extname, join, resolve } from 'node:path'
import sharp from 'sharp'
import { userDataPath } from '#desktop/app.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import { errorText } from '#main/core/error-text.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { writeFileAtomic } from './atomic-write.ts'
import { encodeForLibrary, PICTURE_INPUT, MAX_MEDIA_FILE_BYTES, requireUtf8 } from './encode-for-library.ts'
import { failureOf } from './failure.ts'
import { requireMediaDrive } from './media-drive.ts'
import { FORMAT_BY_EXTENSION, isMediaFileName, LONGEST_FILE_NAME, sanitizeFileName } from './media-names.ts'
import { deleteMediaTags } from './media-tags.ts'
import { readImageHeader } from './open-image.ts'

const MEDIA_DIRECTORY_KEY = 'media_directory'
/** Holds the pristine copies of recolourable SVG logos, each under its media file's name. */
export const SVG_MASTERS_DIRNAME = '.svg-masters'

const NAME_TOO_LONG = failureSentence('errors.file.nameTooLong')

export type MediaWriteResult = { ok: true; fileName: string } | { ok: false; error: string }
export type LibraryPathResult = { ok: true; fullPath: string } | { ok: false }

export function getDefaultMediaDirectory(): string {
  return join(userDataPath(), 'media')
}

/** Read afresh on every call, so that a change of folder takes effect at once. */
export function getMediaDirectory(): string {
  const chosen = getSetting(MEDIA_DIRECTORY_KEY)
  return chosen?.trim() ? chosen : getDefaultMediaDirectory()
}

/** The caller has made sure that the folder is ordinary and writable, and holds no files but the studio's own. */
export function setMediaDirectory(folder: string): void {
  setSetting(MEDIA_DIRECTORY_KEY, folder)
}

export function getSvgMasterDirectory(): string {
  return join(getMediaDirectory(), SVG_MASTERS_DIRNAME)
}

export interface MediaWriteOptions {
  overwrite?: boolean
  /** Where the same bytes have been flushed to a disk already: if it is this one, they aren't written again. */
  twin?: string
}

/**
 * The only way into the media folder. Whoever reads the folder meets the complete file, whatever ends the
 * process meanwhile; a kill can leave at most an empty file that holds the name. The name is never changed to
 * avoid another file: make it unique with `shortMediaId`, or ask for `overwrite`.
 */
export async function writeGeneratedMediaFile(
  name: string,
  bytes: Uint8Array,
  { overwrite = false, twin }: MediaWriteOptions = {},
): Promise<MediaWriteResult> {
  const fileName = sanitizeFileName(name)
  const destination = join(getMediaDirectory(), fileName)
  try {
    await validateMediaBytes(fileName, bytes)
    await requireMediaDrive(dirname(destination))
    await mkdir(dirname(destination), { recursive: true })
    const own = /\.svg$/i.test(fileName) ? await withoutStrangers(bytes) : bytes
    if (overwrite) await writeFileAtomic(destination, own, { hidden: true })
    else if (!twin || own !== bytes || !(await linkFile(twin, destination)))
      await createFile(destination, own)
  } catch (error) {
    return { ok: false, error: describeWriteError(error, destination) }
  }
  if (overwrite) forgetTags(fileName)
  return { ok: true, fileName }
}

/** What reads drawings is loaded with the first one. */
async function withoutStrangers(drawing: Uint8Array): Promise<Uint8Array> {
  const { cleanSvg } = await import('./clean-svg.ts')
  return cleanSvg(drawing)
}

/** Gives a file a second name. False where that can't be done, such as between two disks. */
async function linkFile(path: string, name: string): Promise<boolean> {
  return link(path, name).then(
    () => true,
    (error: NodeJS.ErrnoException) => (error.code === 'EEXIST' ? Promise.reject(error) : false),
  )
}

/** Of two writers of one name, only one gets to create the placeholder. */
async function createFile(destination: string, bytes: Uint8Array): Promise<void> {
  const placeholder = await open(destination, 'wx')
  await placeholder.close()
  try {
    await writeFileAtomic(destination, bytes, { hidden: true })
  } catch (error) {
    await removeIfEmpty(destination)
    throw error
  }
}

/** Somebody may have overwritten the placeholder with a real file meanwhile. */
async function removeIfEmpty(path: string): Promise<void> {
  try {
    if ((await lstat(path)).size === 0) await unlink(path)
  } catch {
    // The failure that led here is the one to report.
  }
}

function forgetTags(fileName: string): void {
  try {
    deleteMediaTags(fileName)
  } catch (error) {
    console.error('[media-tags]', error)
  }
}

export async function validateMediaBytes(name: string, bytes: Uint8Array): Promise<void> {
  if (name.length > LONGEST_FILE_NAME) throw new Error(NAME_TOO_LONG)
  if (!isMediaFileName(name)) throw failure('errors.file.formats')
  if (bytes.length < 1 || bytes.length > MAX_MEDIA_FILE_BYTES) {
    throw failure('errors.file.size')
  }
  if (/\.svg$/i.test(name)) requireUtf8(bytes)
  const { format, width, height } = await readImageHeader(bytes)
  if (format !== FORMAT_BY_EXTENSION[extname(name).toLowerCase()] || !width || !height) {
    throw failure('errors.file.otherFormat')
  }
}

/** Callers build the file's name from the returned extension: a large PNG comes back as WebP or JPEG. */
export async function fitToMediaLimit(
  bytes: Buffer,
  extension: string,
  limit = MAX_MEDIA_FILE_BYTES,
): Promise<{ data: Buffer; ext: string }> {
  if (bytes.length <= limit || extension.toLowerCase() === 'svg') return { data: bytes, ext: extension }
  // The encoders drop the orientation tag, so the pixels are turned here.
  const image = sharp(bytes, PICTURE_INPUT).autoOrient()
  const { hasAlpha } = await image.metadata()
  const { data, format } = await encodeForLibrary(image, hasAlpha, { skipPng: true, limit })
  return { data, ext: format === 'jpeg' ? 'jpg' : format }
}

export function describeWriteError(error: unknown, destination: string): string {
  const code = (error as NodeJS.ErrnoException | null)?.code ?? ''
  if (code === 'EACCES' || code === 'EPERM') {
    return failureSentence('errors.folder.forbidden', { folder: dirname(destination) })
  }
  return WRITE_ERRORS[code] ?? failureOf(error).error
}

const WRITE_ERRORS: Record<string, string> = {
  ENAMETOOLONG: NAME_TOO_LONG,
  ENOSPC: failureSentence('errors.folder.full'),
  EROFS: failureSentence('errors.folder.readOnly'),
  EEXIST: failureSentence('errors.file.exists'),
}

export function resolveMediaFilePath(name: unknown): Promise<LibraryPathResult> {
  return resolveLibraryPath(name, false)
}

export async function resolveSvgMasterPath(name: unknown): Promise<LibraryPathResult> {
  if (typeof name !== 'string' || !/\.svg$/i.test(name)) return { ok: false }
  return resolveLibraryPath(name, true)
}

/** The check before a media file is read, served or deleted. A path where nothing exists yet is fine. */
export async function resolveLibraryPath(name: unknown, master: boolean): Promise<LibraryPathResult> {
  if (!isMediaFileName(name)) return { ok: false }
  try {
    const root = await realMediaRoot()
    const directory = master ? join(root, SVG_MASTERS_DIRNAME) : root
    if (master && !(await isMissingOr('directory', directory))) return { ok: false }
    const fullPath = join(directory, name)
    return (await isMissingOr('file', fullPath)) ? { ok: true, fullPath } : { ok: false }
  } catch {
    return { ok: false }
  }
}

/**
 * The same check at once, for what must not wait in the middle: answers the path of the file, null while there is none.
 * A slow disk holds up everything meanwhile.
 */
export function findMediaFile(name: unknown): { ok: true; fullPath: string | null } | { ok: false } {
  if (!isMediaFileName(name)) return { ok: false }
  try {
    const fullPath = join(realpathSync(getMediaDirectory()), name)
    return lstatSync(fullPath).isFile() ? { ok: true, fullPath } : { ok: false }
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'ENOENT' ? { ok: true, fullPath: null } : { ok: false }
  }
}

async function realMediaRoot(): Promise<string> {
  const folder = resolve(getMediaDirectory())
  try {
    return await realpath(folder)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
    return join(await realpath(dirname(folder)), basename(folder))
  }
}

/** A symbolic link counts as neither file nor directory. */
async function isMissingOr(kind: 'file' | 'directory', path: string): Promise<boolean> {
  const status = await lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null
    throw error
  })
  if (!status) return true
  if (!(kind === 'file' ? status.isFile() : status.isDirectory())) return false
  return dirname(await realpath(path)) === dirname(path)
}

export async function mediaFileExists(name: unknown): Promise<boolean> {
  return isThere(await resolveMediaFilePath(name))
}

/** Logos are drawn from their master where there is one. */
export async function logoFileExists(name: unknown): Promise<boolean> {
  return (await isThere(await resolveSvgMasterPath(name))) || mediaFileExists(name)
}

async function isThere(path: LibraryPathResult): Promise<boolean> {
  if (!path.ok) return false
  return access(path.fullPath, constants.F_OK).then(
    () => true,
    () => false,
  )
}

export async function writeSvgMaster(name: string, drawing: Uint8Array): Promise<void> {
  const path = await resolveSvgMasterPath(name)
  if (!path.ok) throw new Error(`Cannot write the master of ${name}.`)
  await mkdir(dirname(path.fullPath), { recursive: true })
  await writeFileAtomic(path.fullPath, drawing)
}

export async function deleteSvgMaster(name: unknown): Promise<void> {
  const path = await resolveSvgMasterPath(name)
  // A logo without a master is the usual case.
  if (path.ok) await unlink(path.fullPath).catch(() => {})
}

/** A folder's real path. The system's own words about a drive that isn't there name calls and codes: they help nobody. */
export async function reachFolder(folder: string, { create }: { create: boolean }): Promise<string> {
  const existing = await realpath(folder).catch(() => null)
  if (existing) return existing
  try {
    if (create) await mkdir(folder, { recursive: true })
    return await realpath(folder)
  } catch {
    throw failure('errors.folderUnreachable', { folder })
  }
}

export async function isFolderWritable(folder: string): Promise<{ ok: true } | { ok: false; error: string }> {
  // A hundred images that start at the same moment must not meet in one name.
  const probe = join(folder, `.ostrivel-write-test-${Date.now()}-${randomBytes(8).toString('hex')}`)
  try {
    // Usually the folder is there: then three short steps are enough, also on a slow drive.
    const file = await open(probe, 'wx').catch(async (error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error
      await mkdir(folder, { recursive: true })
      return open(probe, 'wx')
    })
    await file.close()
    await unlink(probe)
    return { ok: true }
  } catch (error) {
    return { ok: false, error: errorText(error) || 'Folder is not writable.' }
  }
}
