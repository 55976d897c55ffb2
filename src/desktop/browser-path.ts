/*
 * Builds a list of candidate paths in order of preference and returns the first that exists. What
 * the environment variable names goes ahead of the platform's usual places. Only existence is
 * checked; nothing is run.
 */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { delimiter, join } from 'node:path'

const LINUX_NAMES = [
  'google-chrome-stable',
  'google-chrome',
  'chromium',
  'chromium-browser',
  'microsoft-edge-stable',
  'microsoft-edge',
]
const LINUX_PATHS = ['/opt/google/chrome/chrome', '/opt/microsoft/msedge/msedge']
// Last, because a snap may read no profile outside its own folder.
const SNAP_PATH = '/snap/bin/chromium'
const MAC_NAMES = ['Google Chrome', 'Chromium', 'Microsoft Edge']
const WINDOWS_PATHS = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']

/** The installed browser that draws the windows, or null. `LUNET_BROWSER` names another one. */
export function findBrowser(): string | null {
  // Blank counts as unset, and a path that doesn't exist falls through to the usual ones.
  const wanted = process.env['LUNET_BROWSER']?.trim()
  return [...(wanted ? [wanted] : []), ...usualPaths()].find((path) => existsSync(path)) ?? null
}

function usualPaths(): string[] {
  if (process.platform === 'darwin') {
    // The folder counts before the browser here: Edge in the first folder wins over Chrome in the
    // second.
    return ['/Applications', join(homedir(), 'Applications')].flatMap((folder) =>
      MAC_NAMES.map((name) => join(folder, `${name}.app`, 'Contents', 'MacOS', name)),
    )
  }
  if (process.platform === 'win32') {
    const folders = ['ProgramFiles', 'ProgramFiles(x86)', 'LocalAppData'].flatMap(
      (name) => process.env[name] ?? [],
    )
    // Chrome in any of the folders comes before Edge.
    return WINDOWS_PATHS.flatMap((path) => folders.map((folder) => join(folder, path)))
  }
  // Otherwise a snap's `chromium` on the PATH would be found before `LINUX_PATHS`.
  const folders = (process.env['PATH'] ?? '').split(delimiter).filter((folder) => !folder.startsWith('/snap'))
  return [
    ...LINUX_NAMES.flatMap((name) => folders.map((folder) => join(folder, name))),
    ...LINUX_PATHS,
    SNAP_PATH,
  ]
}
