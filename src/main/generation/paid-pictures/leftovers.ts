import { mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { statMediaFiles } from '#main/media/file-statuses.ts'
import { getMediaDirectory, getSvgMasterDirectory } from '#main/media/media-folder.ts'
import { isMediaFileName, shortMediaId } from '#main/media/media-names.ts'
import { isWholeImage } from '#main/media/whole-image.ts'
import { SESSION_STARTED_AT } from '../generation-records.ts'
import { seenExtension } from './finish-picture.ts'
import { unsavedImagesFolder } from './unsaved-images.ts'

const PROBE = /^\.ostrivel-write-test-/
/** What `writeFileAtomic` writes before a file gets its name. */
const UNNAMED = /^\.?(.+)\.[0-9a-f]{8}\.part$/
/** Earlier versions had backgrounds removed in the system's temporary folder. */
const CUTOUT_FOLDER = /^corvane-cutout-/

/** Clears away what crashes have left behind. A whole picture is never cleared: it gets to where the user finds it. */
export async function clearLeftovers(): Promise<void> {
  const media = getMediaDirectory()
  for (const folder of [media, getSvgMasterDirectory(), unsavedImagesFolder()]) {
    for (const name of await oldEntries(folder, UNNAMED)) await settleUnnamedFile(folder, name)
  }
  for (const name of await oldEntries(tmpdir(), CUTOUT_FOLDER)) {
    await rescue(join(tmpdir(), name, 'source'))
    await rm(join(tmpdir(), name), { recursive: true, force: true })
  }
  for (const name of await oldEntries(media, PROBE)) await removeIfEmpty(join(media, name))
  await removePlaceholders(media)
}

/** Without those that this run has written. */
async function oldEntries(folder: string, pattern: RegExp): Promise<string[]> {
  const names = (await readdir(folder).catch(() => [])).filter((name) => pattern.test(name))
  const old = names.map(async (name) => {
    const { mtimeMs } = await stat(join(folder, name)).catch(() => ({ mtimeMs: Infinity }))
    return mtimeMs < SESSION_STARTED_AT ? [name] : []
  })
  return (await Promise.all(old)).flat()
}

/** The write was cut short before its last step, which is made up for where the name is still free. */
async function settleUnnamedFile(folder: string, unnamed: string): Promise<void> {
  const path = join(folder, unnamed)
  const name = UNNAMED.exec(unnamed)?.[1] ?? ''
  const image = await readFile(path)
  const named = await readFile(join(folder, name)).catch((error: NodeJS.ErrnoException) =>
    error.code === 'ENOENT' ? Buffer.alloc(0) : null,
  )
  // A paid picture is finished once more by this run, under the same name.
  if (named?.equals(image)) return rm(path, { force: true })
  if (named?.length === 0 && isMediaFileName(name) && (await isWholeImage(image))) {
    return rename(path, join(folder, name))
  }
  await rescue(path)
}

/** Takes a whole picture to the others that never reached the library, and removes what is none. */
async function rescue(path: string): Promise<void> {
  const image = await readFile(path).catch(() => null)
  if (!image) return
  if (!(await isWholeImage(image))) return rm(path, { force: true })
  const folder = unsavedImagesFolder()
  await mkdir(folder, { recursive: true })
  const name = `found-${shortMediaId()}.${(await seenExtension(image)) ?? 'png'}`
  await writeFileAtomic(join(folder, name), image)
  await rm(path, { force: true })
}

/** Empty files that only held a name for a picture. */
async function removePlaceholders(folder: string): Promise<void> {
  const names = (await readdir(folder).catch(() => [])).filter(isMediaFileName)
  for (const [name, { size, modifiedAt }] of await statMediaFiles(folder, names)) {
    if (size === 0 && modifiedAt < SESSION_STARTED_AT) await removeIfEmpty(join(folder, name))
  }
}

/** Some network drives don't know how large a file is before it is read. */
async function removeIfEmpty(path: string): Promise<void> {
  if ((await readFile(path)).length === 0) await rm(path, { force: true })
}
