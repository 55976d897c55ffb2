import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Program } from '#desktop/life-cycle.ts'

/** Names the version that the launcher starts. */
export const NEWEST_FILE = 'newest'
export const VERSIONS_FOLDER = 'versions'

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
