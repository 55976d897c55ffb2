import { spawn, type ChildProcess } from 'node:child_process'
import { chmodSync, mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { isDeepStrictEqual } from 'node:util'
import { failureSentence } from '#shared/failures.ts'
import { connectToBrowser, type BrowserConnection } from './browser-connection.ts'

export interface BrowserProcess {
  connection: BrowserConnection
  /** Resolves once the process is gone, whoever ended it. */
  ended: Promise<void>
  /** For a browser that can't install web apps: a second start hands the address over to this one. */
  openAppWindow: (url: string) => void
  close: () => Promise<void>
}

export interface BrowserStart {
  program: string
  /** A profile of the studio's own, never the user's. */
  profile: string
  /** Where the addresses of the application's pages lead. */
  port: number
  offScreen: boolean
  /** Lets other programs steer the browser: for tests only. */
  debuggingPort: boolean
}

const SETTINGS: Record<string, unknown> = {
  // Otherwise a key and a translate sign appear in the title bar.
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  browser: { enable_spellchecking: false },
  printing: { enabled: false },
  // A page could name any host to connect to in advance, and no policy would be asked.
  net: { network_prediction_options: 2 },
}

/** Long enough to write down what pages keep, also on a busy computer. */
const CLOSE_TIMEOUT_MS = 20_000
const START_ATTEMPTS = 10
const RESTART_DELAY_MS = 300

/** A restart can meet the browser of the run before, which still holds the profile for a moment. */
export async function startBrowserProcess(start: BrowserStart): Promise<BrowserProcess> {
  for (let attempt = 1; ; attempt += 1) {
    const browser = launch(start)
    try {
      await browser.connection.send('Browser.getVersion')
      return browser
    } catch (error) {
      if (attempt === START_ATTEMPTS)
        throw new Error(failureSentence('errors.start.browserFailed'), { cause: error })
      await browser.ended
      await new Promise((resolve) => {
        setTimeout(resolve, RESTART_DELAY_MS)
      })
    }
  }
}

function launch(start: BrowserStart): BrowserProcess {
  prepareProfile(start.profile)
  const child = spawn(start.program, flags(start), {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      PATH: pathWithoutMenuEntries(start.profile),
      // Otherwise they lie in the folder of the user's own browser.
      BREAKPAD_DUMP_LOCATION: join(start.profile, 'Crash Reports'),
    },
    // Ctrl+C in a terminal is for the main process, which closes the browser in its own time.
    detached: process.platform !== 'win32',
  })
  const connection = connectToBrowser(child.stdio[3] as Writable, child.stdio[4] as Readable)
  const ended = new Promise<void>((resolve) => {
    child.on('exit', (code, signal) => {
      // To the user it looks as if the studio had quit.
      if (code || signal) console.warn(`[main] the browser ended with ${signal ?? code}`)
      resolve()
    })
    child.on('error', () => resolve())
  }).finally(() => {
    for (const pipe of child.stdio) pipe?.destroy()
  })
  return {
    connection,
    ended,
    openAppWindow: (url) => openAppWindow(start, url),
    close: () => close(child, connection, ended),
  }
}

function openAppWindow({ program, profile }: BrowserStart, url: string): void {
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  spawn(program, [`--user-data-dir=${profile}`, `--app=${url}`, ...asRoot], {
    stdio: 'ignore',
    detached: true,
  }).unref()
}

async function close(
  child: ChildProcess,
  connection: BrowserConnection,
  ended: Promise<void>,
): Promise<void> {
  const tooSlow = setTimeout(() => child.kill('SIGKILL'), CLOSE_TIMEOUT_MS)
  connection.send('Browser.close').catch(() => {
    // It has ended already, or will be killed.
  })
  await ended
  clearTimeout(tooSlow)
}

function flags({ profile, port, offScreen, debuggingPort }: BrowserStart): string[] {
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    `--host-resolver-rules=MAP *.lunet.localhost 127.0.0.1:${port}`,
    '--no-startup-window',
    '--no-first-run',
    '--no-default-browser-check',
    // Only the last flag of this name counts: further features are joined with commas.
    '--enable-features=DesktopPWAsWindowControlsOverlayWithNoToggle',
    // A size given to a single window is ignored.
    '--window-size=1200,800',
    // Shader effects need WebGL, also on a computer without a graphics card.
    '--enable-unsafe-swiftshader',
    // The browser keeps no secrets here, and would ask to unlock the keyring.
    '--password-store=basic',
    '--disable-extensions',
    '--disable-sync',
    '--disable-background-networking',
    '--disable-component-update',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...(offScreen ? ['--headless=new'] : []),
    ...(debuggingPort ? ['--remote-debugging-port=0'] : []),
  ]
}

function prepareProfile(profile: string): void {
  if (isStillUsed(profile)) return
  settlePreferences(join(profile, 'Default'))
  // A lock left from another computer name would make the browser wait behind a question that nobody sees.
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
    rmSync(join(profile, name), { force: true })
  }
}

/** The browser keeps them in a file of its own, beside much else. */
function settlePreferences(folder: string): void {
  const path = join(folder, 'Preferences')
  const kept = readPreferences(path)
  const settled = { ...kept }
  for (const [name, value] of Object.entries(SETTINGS)) {
    settled[name] = typeof value === 'object' ? { ...Object(kept[name]), ...value } : value
  }
  if (isDeepStrictEqual(settled, kept)) return
  mkdirSync(folder, { recursive: true })
  writeFileSync(path, JSON.stringify(settled))
}

function readPreferences(path: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(readFileSync(path, 'utf8'))) as Record<string, unknown>
  } catch {
    // There are none yet, or none that the browser could read either.
    return {}
  }
}

/** The browser of a run that was killed needs another moment to end. A second one would damage the profile. */
function isStillUsed(profile: string): boolean {
  try {
    const pid = readlinkSync(join(profile, 'SingletonLock')).split('-').at(-1)
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(profile)
  } catch {
    return false
  }
}

/** The browser would enter the studio's page into the user's menu, where it can't work without this process. */
function pathWithoutMenuEntries(profile: string): string {
  const path = process.env['PATH'] ?? ''
  if (process.platform !== 'linux') return path
  const folder = join(profile, 'no-menu-entries')
  mkdirSync(folder, { recursive: true })
  for (const name of ['xdg-desktop-menu', 'xdg-icon-resource']) {
    const program = join(folder, name)
    writeFileSync(program, '#!/bin/sh\n')
    chmodSync(program, 0o755)
  }
  return [folder, path].join(delimiter)
}
