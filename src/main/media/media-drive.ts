import { readdir, realpath, stat } from 'node:fs/promises'
import { dirname, sep } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import { failure } from '#shared/failures.ts'
import { isMediaFileName } from './media-names.ts'

/** Where the drive with the chosen media folder is mounted. */
const MOUNT_KEY = 'media_directory_mount'

/** To be called while the folder is surely there. */
export async function rememberMediaDrive(folder: string): Promise<void> {
  setSetting(MOUNT_KEY, await mountPointOf(await realpath(folder)))
}

async function mountPointOf(path: string): Promise<string> {
  return (await isMounted(path)) ? path : mountPointOf(dirname(path))
}

/** Windows has a root for each drive, which goes with it. */
async function isMounted(path: string): Promise<boolean> {
  const parent = dirname(path)
  const [own, parents] = await Promise.all([stat(path), stat(parent)])
  return parent === path || own.dev !== parents.dev
}

/**
 * Fails while the drive with the media folder is gone. Its mount point can stay behind as an empty folder, which takes
 * files that nobody sees again once the drive is back.
 */
export async function requireMediaDrive(folder: string): Promise<void> {
  const mount = getSetting(MOUNT_KEY)
  if (!mount || !`${folder}${sep}`.startsWith(mount.endsWith(sep) ? mount : `${mount}${sep}`)) return
  if (await isMounted(mount).catch(() => false)) return
  // Somebody may have copied the folder to this disk, to stay.
  if (!(await holdsPictures(folder))) throw failure('errors.folder.driveGone')
}

/** How long a paid picture waits for its drive before it goes to another place. */
const PATIENCE_MS = 5 * 60_000
const LOOK_AGAIN_MS = 1_000

/** A network drive can take a while to come back after the computer has slept, and a plug is soon put in again. */
export async function awaitMediaDrive(folder: string): Promise<void> {
  const isThere = () =>
    requireMediaDrive(folder).then(
      () => true,
      () => false,
    )
  const begun = performance.now()
  while (performance.now() - begun < PATIENCE_MS && !(await isThere())) await wait(LOOK_AGAIN_MS)
}

/** For folders that were chosen before their drives were remembered. */
export async function noteMediaDrive(folder: string): Promise<void> {
  if (!getSetting(MOUNT_KEY) && (await holdsPictures(folder))) await rememberMediaDrive(folder)
}

async function holdsPictures(folder: string): Promise<boolean> {
  const names = await readdir(folder).catch(() => [])
  return names.some(isMediaFileName)
}
