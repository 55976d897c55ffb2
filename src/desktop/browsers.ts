import { join } from 'node:path'
import type { WebSocket } from 'ws'
import { isPackaged, userDataPath } from './app.ts'
import { failure } from '#shared/failures.ts'
import { findBrowser } from './browser-path.ts'
import { startBrowserProcess } from './browser-process.ts'
import { setQuestionWindow } from './dialogs.ts'
import { listenToPage } from './messages.ts'
import { startPageServer, type PageServer } from './page-server.ts'
import { askInOwnWindow } from './question-window.ts'
import { webAppPages, type WebAppIdentity } from './web-app.ts'
import { holdWindows, type WindowBrowser } from './window-browser.ts'
import type { DesktopWindow } from './windows.ts'

export interface DesktopOptions {
  identity: WebAppIdentity
  /** Lets tests steer the windows. Whoever finds the port controls the studio: never in the package. */
  debuggingPort?: boolean
}

let server: Promise<PageServer> | null = null
let options: DesktopOptions | null = null
const browsers = new Map<BrowserKind, Promise<WindowBrowser>>()

let isClosing = false

type BrowserKind = 'onScreen' | 'offScreen'

/**
 * Starts the browser ahead of the first window, so that both are ready at the same time. Resolves once its process
 * has been started, `ready` when it answers.
 */
export async function startDesktop(given: DesktopOptions): Promise<{ ready: Promise<unknown> }> {
  options = given
  server = startPageServer({
    development: !isPackaged(),
    ownPages: webAppPages(given.identity),
    findPage,
    renewCookie: async () => Promise.all((await runningBrowsers()).map((browser) => browser.settleProfile())),
  })
  setQuestionWindow((box) => askInOwnWindow(box, openWindow))
  if (!hasDisplay()) console.warn('[main] no display was found; windows are drawn off screen')
  // A port that is taken is told by `ready`.
  await Promise.allSettled([server])
  const ready = runningBrowser(hasDisplay() ? 'onScreen' : 'offScreen')
  // Whoever opens the first window waits for it.
  ready.catch(() => {})
  return { ready }
}

/** Resolves when the window exists; its page may still be loading. */
export async function openWindow(window: DesktopWindow, url: string): Promise<void> {
  // Whoever asked in a window that has just closed would open another one.
  if (isClosing) throw new Error('The application is ending.')
  const unseen = window.options.offScreen || !hasDisplay()
  const browser = await runningBrowser(unseen ? 'offScreen' : 'onScreen')
  if (!window.isClosed()) await browser.open(window, url)
}

/** Closes every window with its browser. */
export async function closeDesktop(): Promise<void> {
  isClosing = true
  await Promise.all((await runningBrowsers()).map((browser) => browser.end()))
  const pages = await server?.catch(() => null)
  pages?.close()
}

async function findPage(token: string): Promise<{ connect: (socket: WebSocket) => void } | undefined> {
  const windows = (await runningBrowsers()).flatMap((browser) => browser.windows())
  const window = windows.find((one) => one.hasToken(token))
  return window && { connect: (socket) => listenToPage(socket, window) }
}

async function runningBrowsers(): Promise<WindowBrowser[]> {
  const started = await Promise.allSettled(browsers.values())
  return started.flatMap((browser) => (browser.status === 'fulfilled' ? browser.value : []))
}

function hasDisplay(): boolean {
  if (process.platform !== 'linux') return true
  return Boolean(process.env['DISPLAY'] || process.env['WAYLAND_DISPLAY'])
}

function runningBrowser(kind: BrowserKind): Promise<WindowBrowser> {
  const running = browsers.get(kind)
  if (running) return running
  const starting = startWindowBrowser(kind)
  browsers.set(kind, starting)
  // The next window tries again.
  starting.catch(() => browsers.delete(kind))
  return starting
}

async function startWindowBrowser(kind: BrowserKind): Promise<WindowBrowser> {
  const program = findBrowser()
  if (!program) throw failure('errors.start.noBrowser')
  if (!server || !options) throw new Error('The desktop layer was not started.')
  const pages = await server
  const browser = await startBrowserProcess({
    program,
    profile: join(userDataPath(), kind === 'onScreen' ? 'browser' : 'off-screen-browser'),
    port: pages.port,
    offScreen: kind === 'offScreen',
    debuggingPort: options.debuggingPort ?? false,
  })
  void browser.ended.then(() => browsers.delete(kind))
  return holdWindows(browser, pages)
}
