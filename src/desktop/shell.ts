import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { failureSentence } from '#shared/failures.ts'
import { isMissingProgram, runProgram, type ProgramResult } from './run-program.ts'

/** What leaves the application: the system's programs, or a test that only notes it. */
export interface Opener {
  open: (target: string) => Promise<void>
  reveal: (path: string) => Promise<void>
}

const isWindows = process.platform === 'win32'

let opener: Opener = { open: openWithSystem, reveal: revealWithSystem }

export function setOpener(given: Opener): void {
  opener = given
}

/** No system waits longer for the second press of a double click. */
const DOUBLE_CLICK_MS = 1000
let last: { open: Opener['open']; target: string; at: number; opening: Promise<void> } | undefined

/** A double click on a link or on "Open folder" means one page, one folder. */
async function once(open: Opener['open'], target: string): Promise<void> {
  const at = performance.now()
  const isSame = last?.open === open && last.target === target && at - last.at < DOUBLE_CLICK_MS
  if (!last || !isSame) last = { open, target, at, opening: open(target) }
  try {
    await last.opening
  } catch (error) {
    last = undefined
    throw error
  }
}

/** Opens a web page in the user's own browser. Anything but an https address is refused. */
export async function openExternal(url: string): Promise<void> {
  if (!URL.canParse(url) || new URL(url).protocol !== 'https:') {
    throw new Error('Only https links can be opened.')
  }
  await once(opener.open, new URL(url).href)
}

/**
 * Opens an address that the studio itself has put together, whatever its scheme: a page to consent on, another program.
 * Never hand it one that a page, a service or an assistant has sent.
 */
export async function openOwnAddress(url: string): Promise<void> {
  await once(opener.open, new URL(url).href)
}

/** Opens a file in its program, or a folder in the file manager. Fails with the system's own words. */
export async function openPath(path: string): Promise<void> {
  await once(opener.open, path)
}

/** Shows a file in the file manager, selected. */
export async function showInFolder(path: string): Promise<void> {
  await once(opener.reveal, path)
}

/** The user's folder for downloads, where exports are offered first. */
export async function downloadsFolder(): Promise<string> {
  if (process.platform === 'linux') {
    try {
      const { output } = await runProgram('xdg-user-dir', ['DOWNLOAD'])
      // Without a folder of its own for downloads, the system answers the home folder.
      if (output.trim() !== '') return output.trim()
    } catch {
      // A system without this program keeps the usual name.
    }
  }
  return join(homedir(), 'Downloads')
}

async function openWithSystem(target: string): Promise<void> {
  if (process.platform === 'darwin') return succeed(runProgram('open', [target]))
  // The file manager takes an address with a query apart.
  if (isWindows && isAddress(target))
    return succeed(runProgram('rundll32.exe', ['url.dll,FileProtocolHandler', target]))
  if (isWindows) return runExplorer(target)
  await succeed(runProgram('xdg-open', [target]))
}

async function revealWithSystem(path: string): Promise<void> {
  if (process.platform === 'darwin') return succeed(runProgram('open', ['-R', path]))
  if (isWindows) return runExplorer(`/select,${path}`)
  try {
    await succeed(
      runProgram('dbus-send', [
        '--session',
        '--print-reply',
        '--dest=org.freedesktop.FileManager1',
        '/org/freedesktop/FileManager1',
        'org.freedesktop.FileManager1.ShowItems',
        // A comma would start a second file.
        `array:string:${pathToFileURL(path).href.replaceAll(',', '%2C')}`,
        'string:',
      ]),
    )
  } catch {
    // Not every file manager can select a file; every one can open the folder.
    await openWithSystem(dirname(path))
  }
}

/** A single letter before the colon names a disk. */
function isAddress(target: string): boolean {
  return /^[a-z][a-z0-9+.-]+:/i.test(target)
}

/** Its exit code says nothing: it answers 1 even when it has opened the target. */
async function runExplorer(target: string): Promise<void> {
  await runProgram('explorer.exe', [target])
}

async function succeed(run: Promise<ProgramResult>): Promise<void> {
  try {
    const { code, errors } = await run
    if (code !== 0) throw new Error(errors.trim() || failureSentence('errors.system.couldNotOpen'))
  } catch (error) {
    if (isMissingProgram(error)) throw new Error(failureSentence('errors.system.noProgram'), { cause: error })
    throw error
  }
}
