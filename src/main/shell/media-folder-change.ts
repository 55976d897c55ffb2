import { cp, readdir, realpath, stat } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import type { IpcFailure, IpcResult } from '#bridge/ipc-result.ts'
import type { ChangedMediaFolder, MediaFolderInfo } from '#bridge/media.ts'
import { chooseFolder } from '#desktop/dialogs.ts'
import { openPath } from '#desktop/shell.ts'
import { inUserLanguage } from '#desktop/user-language.ts'
import type { DesktopWindow } from '#desktop/windows.ts'
import { errorMessage, tryAnswer } from '#main/core/channel-errors.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import { latestBoardFileNames } from '#main/generation/generation-board.ts'
import { rememberMediaDrive } from '#main/media/media-drive.ts'
import {
  getDefaultMediaDirectory,
  getMediaDirectory,
  isFolderWritable,
  reachFolder,
  setMediaDirectory,
  SVG_MASTERS_DIRNAME,
} from '#main/media/media-folder.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { parseListOrNull } from '#shared/records.ts'

let changing = false
/** Known until the application ends, so that the user can fetch the files that stayed there. */
let previousDirectory: string | null = null

export function mediaFolderInfo(): MediaFolderInfo {
  const currentPath = getMediaDirectory()
  const defaultPath = getDefaultMediaDirectory()
  return { currentPath, defaultPath, isCustom: resolve(currentPath) !== resolve(defaultPath) }
}

/**
 * From then on new files go to the chosen folder. Nothing is moved, so it must be empty, unless the studio's own files
 * lie there.
 */
export async function pickAndChangeMediaFolder(parent: DesktopWindow | null): Promise<ChangedMediaFolder> {
  if (changing) return { ok: false, error: failureSentence('errors.folder.choosing') }
  changing = true
  try {
    const title = inUserLanguage({ en: 'Choose a folder', pl: 'Wybierz folder' })
    const folder = await chooseFolder({ title, folder: getMediaDirectory() }, parent)
    return folder ? await changeMediaFolder(folder) : { ok: false, canceled: true }
  } catch (error) {
    return { ok: false, error: errorMessage(error, 'Failed to change folder.') }
  } finally {
    changing = false
  }
}

async function changeMediaFolder(folder: string): Promise<ChangedMediaFolder> {
  const chosen = await reachFolder(folder, { create: false })
  if (!(await isOrdinaryFolder(chosen))) throw failure('settings.general.outputFolder.notOrdinary')
  const current = await realpath(getMediaDirectory()).catch(() => resolve(getMediaDirectory()))
  if (chosen === current) throw failure('settings.general.outputFolder.isCurrent')
  const isFree = async () =>
    (await isEarlierFolder(chosen)) || (await isEmptyFolder(chosen)) || (await isMovedLibrary(chosen))
  if (!(await isFree())) return FOLDER_NOT_EMPTY
  const writable = await isFolderWritable(chosen)
  if (!writable.ok) return writable
  // Something may have appeared while the folder was tried.
  if (!(await isFree())) return FOLDER_NOT_EMPTY

  await copyMasters(current, chosen)
  await rememberMediaDrive(chosen)
  setSetting(EARLIER_FOLDERS_KEY, JSON.stringify([...new Set([...earlierFolders(), current])]))
  setMediaDirectory(chosen)
  previousDirectory = current
  const defaultPath = getDefaultMediaDirectory()
  const info = { currentPath: chosen, defaultPath, isCustom: chosen !== resolve(defaultPath) }
  return { ok: true, info, previousPath: current }
}

/**
 * People who take their logos along don't see the masters. Without them a logo that was made white would be missing on
 * every post.
 */
async function copyMasters(from: string, to: string): Promise<void> {
  const [masters, copies] = [from, to].map((folder) => join(folder, SVG_MASTERS_DIRNAME)) as [string, string]
  // A logo that lies there already may have other colours than here.
  const own = new Set(await readdir(to))
  const filter = (path: string) => path === masters || !own.has(basename(path))
  // The first recolouring makes the folder, and the old disk may be gone.
  await cp(masters, copies, { recursive: true, filter }).catch(() => {})
}

/** Opens the current folder in the file manager, or the one before the last change. */
export function openLibraryFolder(previous = false): Promise<IpcResult<{ path: string }>> {
  return tryAnswer('Failed to open folder.', async () => {
    const folder = previous ? previousDirectory : getMediaDirectory()
    if (!folder) throw failure('errors.folder.noPrevious')
    const path = await reachFolder(folder, { create: !previous })
    if (!(await isOrdinaryFolder(path))) throw failure('errors.folder.notMedia')
    await openPath(path)
    return { path }
  })
}

const FOLDER_NOT_EMPTY: IpcFailure = {
  ok: false,
  code: 'folder_not_empty',
  error: 'Choose an empty folder. No existing files were changed.',
}

/** On macOS folders with these endings are programs: opening one would run it. */
export async function isOrdinaryFolder(path: string): Promise<boolean> {
  return !/\.(app|bundle|workflow|scptd|action)$/i.test(basename(path)) && (await stat(path)).isDirectory()
}

/** Whoever has changed the folder by mistake goes back to it, and may notice only after a restart. */
async function isEarlierFolder(path: string): Promise<boolean> {
  const usual = await realpath(getDefaultMediaDirectory()).catch(() => null)
  return path === usual || earlierFolders().includes(path)
}

const EARLIER_FOLDERS_KEY = 'media_earlier_directories'

function earlierFolders(): unknown[] {
  return parseListOrNull(getSetting(EARLIER_FOLDERS_KEY)) ?? []
}

const PICTURES_LOOKED_FOR = 100

/** Somebody has moved the library by hand, or its drive has come back under another letter. */
async function isMovedLibrary(path: string): Promise<boolean> {
  const present = new Set(await readdir(path))
  const newest = latestBoardFileNames('TRUE', [], PICTURES_LOOKED_FOR)
  return newest.filter((name) => present.has(name)).length > newest.length / 2
}

async function isEmptyFolder(path: string): Promise<boolean> {
  return (await readdir(path)).every((name) => name === SVG_MASTERS_DIRNAME)
}
