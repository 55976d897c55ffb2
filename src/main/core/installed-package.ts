import {
  existsSync,
  lstatSync,
  readFileSync,
  realpathSync,
  renameSync,
  symlinkSync,
  unlinkSync,
} from 'node:fs'
import { dirname, join, relative } from 'node:path'
import type { Program } from '#desktop/life-cycle.ts'

/** Names the version that the launcher starts. */
export const NEWEST_FILE = 'newest'
export const VERSIONS_FOLDER = 'versions'
/** Leads to the running version, for other programs that keep a path into this package. */
const CURRENT_LINK = 'current'

/**
 * The folder that holds the launcher and one folder for each version, or null when the studio doesn't run from such a
 * package. This code then lies in `versions/<version>/app`.
 */
export function installedPackage(): string | null {
  const versions = dirname(dirname(import.meta.dirname))
  const home = dirname(versions)
  return versions === join(home, VERSIONS_FOLDER) && existsSync(join(home, NEWEST_FILE)) ? home : null
}

/** The newest installed version; undefined leaves a restart to the running one. */
export function newestProgram(): Program | undefined {
  const home = installedPackage()
  if (!home) return undefined
  const version = join(home, VERSIONS_FOLDER, readFileSync(join(home, NEWEST_FILE), 'utf8').trim())
  return {
    path: join(version, process.platform === 'win32' ? 'node.exe' : 'node'),
    args: ['--enable-source-maps', join(version, 'app', 'main.js')],
  }
}

/** At each start, before older versions are removed. */
export function renewCurrentLink(): void {
  const home = installedPackage()
  if (!home) return
  const link = join(home, CURRENT_LINK)
  const next = `${link}.next`
  try {
    removeLink(next)
    if (process.platform === 'win32') {
      // Everybody may make a junction there. It needs its target whole, and none is put in another's place.
      symlinkSync(runningVersion(), next, 'junction')
      removeLink(link)
    } else symlinkSync(relative(home, runningVersion()), next)
    renameSync(next, link)
  } catch (error) {
    // A package that only an administrator may write to is also updated by one.
    console.warn('[package] could not renew the link to the running version:', error)
  }
}

/** Never what it leads to. */
function removeLink(path: string): void {
  if (lstatSync(path, { throwIfNoEntry: false })) unlinkSync(path)
}

/** The same file by a path that still leads to its successor after an update. */
export function lastingPath(path: string): string {
  const home = installedPackage()
  const link = home && join(home, CURRENT_LINK)
  const inside = relative(runningVersion(), path)
  if (!link || inside.startsWith('..') || !existsSync(link)) return path
  return realpathSync(link) === realpathSync(runningVersion()) ? join(link, inside) : path
}

function runningVersion(): string {
  return dirname(import.meta.dirname)
}
