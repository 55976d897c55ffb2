import { setTimeout as wait } from 'node:timers/promises'
import { failure } from '#shared/failures.ts'
import { isPackaged } from './app.ts'
import type { BrowserProcess } from './browser-process.ts'
import { answerFileInputs } from './file-inputs.ts'
import { onNote } from './messages.ts'
import { COOKIE_NAME, MEDIA_PREFIX, type PageServer } from './page-server.ts'
import { INSTALL_PATH } from './web-app.ts'
import type { DesktopWindow, WindowHost } from './windows.ts'

/** A busy computer takes its time; only a window that never comes is given up. */
const ATTACH_TIMEOUT_MS = 60_000

/** A page that hangs doesn't hold up the end. */
const LEAVE_TIMEOUT_MS = 2_000

/** A running browser that holds windows of the application. */
export interface WindowBrowser extends WindowHost {
  open: (window: DesktopWindow, url: string) => Promise<void>
  windows: () => DesktopWindow[]
  /** Gives the browser what it needs to load the application's pages. */
  settleProfile: () => Promise<unknown>
  end: () => Promise<void>
}

/** Opens windows in a running browser, and decides what they may load. */
export async function holdWindows(
  browser: BrowserProcess,
  { origin, cookie }: PageServer,
): Promise<WindowBrowser> {
  const { connection } = browser
  const windows = new Map<string, { window: DesktopWindow; sessionId: string; ready: Promise<void> }>()
  const manifestId = `${origin}/`
  let opening: { window: DesktopWindow; attached: () => void } | null = null
  let lastOpening: Promise<void> = Promise.resolve()
  let profileSettled: Promise<unknown> = Promise.resolve()
  let windowsWereClosed = false

  connection.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId, type, url } }) => {
    // They show and change everything. Their window is a page only a moment later.
    if (url.startsWith('devtools:') && isPackaged()) return close(targetId)
    if (type !== 'page') return
    if (!opening) return close(targetId)
    const { window, attached } = opening
    opening = null
    const ready = window.attach({ browser: place, session: connection.page(sessionId), targetId })
    windows.set(targetId, { window, sessionId, ready })
    ready.catch(() => close(targetId))
    // A window that closes meanwhile needs no files.
    answerFileInputs(window).catch(() => {})
    attached()
  })
  connection.on('Target.detachedFromTarget', ({ sessionId }) => {
    const closed = [...windows].find(([, held]) => held.sessionId === sessionId)
    connection.forget(sessionId)
    windowsWereClosed = true
    if (!closed) return
    const [targetId, { window }] = closed
    void window.leave().then(() => windows.delete(targetId))
  })
  const breakdown = browser.ended.then((): never => {
    void leaveAll()
    throw failure('errors.start.browserEnded')
  })
  // Usually no window is waiting for it.
  breakdown.catch(() => {})

  function leaveAll(): Promise<unknown> {
    return Promise.all([...windows.values()].map(({ window }) => window.leave()))
  }

  // The one place where navigations can really be stopped, in every window and tab.
  connection.on('Fetch.requestPaused', async ({ requestId, frameId, request }) => {
    const allowed = await mayLoad(request.url, frameId)
    const decision = allowed
      ? connection.send('Fetch.continueRequest', { requestId })
      : connection.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    // The window may have been closed meanwhile.
    decision.catch(() => {})
  })

  async function mayLoad(address: string, frameId: string): Promise<boolean> {
    // Closing the last window makes the browser forget the cookie, and it can do so after the next one was opened.
    if (windowsWereClosed) void settleProfile()
    if (address === origin + INSTALL_PATH) return profileSettled.then(() => true)
    // Its frame isn't known before the window is attached.
    if (!windows.has(frameId)) await lastOpening
    const target = windows.get(frameId)
    if (!target || !target.window.mayShow(schemeAddress(address))) return false
    // The bridge must be in place before the page's own scripts, and the cookie before the request.
    return Promise.all([target.ready, profileSettled]).then(
      () => true,
      () => false,
    )
  }

  function schemeAddress(address: string): string {
    if (!address.startsWith(`${origin}/`)) return address
    const path = address.slice(origin.length)
    if (path.startsWith(MEDIA_PREFIX)) return `app-media://${path.slice(MEDIA_PREFIX.length)}`
    return isPackaged() ? `app://.${path}` : address
  }

  function pageAddress(url: string): string {
    return url.startsWith('app://./') ? origin + url.slice('app://.'.length) : url
  }

  function close(targetId: string): void {
    connection.send('Target.closeTarget', { targetId }).catch(() => {
      // It is closed already.
    })
  }

  /** A browser that ends tells its pages nothing, and they have yet to send what was typed last. */
  async function closePages(): Promise<void> {
    const held = [...windows.values()].filter(({ window }) => !window.isClosed())
    const closed = held.map(({ window, sessionId }) => {
      connection
        .page(sessionId)
        .send('Page.close')
        .catch(() => {
          // It is gone before it can answer.
        })
      return new Promise<void>((resolve) => {
        window.once('closed', resolve)
      })
    })
    await Promise.race([Promise.all(closed), wait(LEAVE_TIMEOUT_MS)])
  }

  /** Before each window: when the last one is closed, the browser forgets all of it. */
  function settleProfile(): Promise<unknown> {
    profileSettled = Promise.all([
      connection.send('Storage.setCookies', {
        cookies: [
          { name: COOKIE_NAME, value: cookie, url: `${origin}/`, httpOnly: true, sameSite: 'Strict' },
        ],
      }),
      // Everything that isn't named is denied.
      connection.send('Browser.grantPermissions', { origin, permissions: ['localFonts'] }),
      connection.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
    ])
    // Whoever loads a page waits for it.
    profileSettled.catch(() => {})
    return profileSettled
  }

  /** One at a time: a new page doesn't say which window it was opened for. */
  function open(window: DesktopWindow, url: string): Promise<void> {
    const turn = lastOpening.then(() => openNow(window, pageAddress(url)))
    lastOpening = turn.catch(() => {})
    return turn
  }

  async function openNow(window: DesktopWindow, url: string): Promise<void> {
    const attached = new Promise<void>((resolve) => {
      opening = { window, attached: resolve }
    })
    void settleProfile()
    try {
      await (window.options.offScreen ? createPage(window, url) : launchApp(url))
      await Promise.race([attached, breakdown, giveUpLater()])
    } finally {
      opening = null
    }
  }

  function giveUpLater(): Promise<never> {
    return new Promise((_resolve, reject) => {
      setTimeout(() => reject(new Error('The window did not open.')), ATTACH_TIMEOUT_MS).unref()
    })
  }

  async function createPage({ options: { width, height } }: DesktopWindow, url: string): Promise<void> {
    // Otherwise it would be a tab of the window that is open, if there is one at all.
    await connection.send('Target.createTarget', { url, width, height, newWindow: true })
  }

  async function launchApp(url: string): Promise<void> {
    try {
      await connection.send('PWA.launch', { manifestId, url })
    } catch {
      // The first start with this profile, or the user removed the app in the window's menu.
      if (await installApp()) {
        await connection.send('PWA.launch', { manifestId, url })
      } else {
        // One that has just broken down would be followed by a browser that nobody steers.
        await connection.send('Browser.getVersion')
        browser.openAppWindow(url)
      }
    }
  }

  async function installApp(): Promise<boolean> {
    try {
      await connection.send('PWA.install', { manifestId, installUrlOrBundleUrl: origin + INSTALL_PATH })
      // Otherwise it would open as a tab.
      await connection.send('PWA.changeAppUserSettings', { manifestId, displayMode: 'standalone' })
      return true
    } catch (error) {
      console.warn('[main] the browser draws an ordinary title bar:', error)
      return false
    }
  }

  async function restoreWindow(targetId: string): Promise<void> {
    const { windowId, bounds } = await connection.send('Browser.getWindowForTarget', { targetId })
    if (bounds.windowState !== 'minimized') return
    await connection.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } })
  }

  const place: WindowBrowser = {
    origin,
    open,
    close,
    restoreWindow,
    schemeAddress,
    pageAddress,
    settleProfile,
    windows: () => [...windows.values()].map(({ window }) => window),
    end: async () => {
      await closePages()
      await browser.close()
      await leaveAll()
    },
  }
  await Promise.all([
    connection.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
    connection.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
    }),
  ])
  return place
}

// What the layer's own script in a page tells about its window.
onNote('window:focused', ({ window }) => window.emit('focused'))
onNote('window:became-tab', ({ window }) => window.returnFromTab())
onNote('window:image-menu', ({ window }, click) => window.receiveImageClick(click))
