import { randomBytes } from 'node:crypto'
import { EventEmitter } from 'node:events'
import type { WebSocket } from 'ws'
import { isPackaged } from './app.ts'
import type { BrowserSession } from './browser-connection.ts'
import { bridgeScript, coverScript, UNCOVER } from './page-scripts.ts'
import { sameText } from './same-text.ts'
import { sendMessage } from './send-message.ts'

export interface WindowOptions {
  width: number
  height: number
  /** Never shown: a page that is only drawn to be captured. */
  offScreen?: boolean
  /** Only asks something and goes with the answer: nobody takes it for the studio's window. */
  asksOnly?: boolean
  /** HTML without scripts that is drawn over the page until `show`. */
  cover?: string
  /** Fills the window before its page has painted, by the system's theme. */
  background?: { light: string; dark: string }
}

/** A right click on an image of the page. */
export interface ImageClick {
  /** `app-media://…` for the studio's own pictures. */
  source: string
  /** False for a broken image. */
  drawn: boolean
  x: number
  y: number
}

interface WindowEvents {
  closed: []
  /** The page hears what is sent from now on. */
  connected: []
  /** The page's process ended; the window shows the browser's own notice. */
  crashed: [reason: string]
  loadFailed: [reason: string]
  focused: []
  imageClicked: [click: ImageClick]
}

/** The browser that holds a window. */
export interface WindowHost {
  origin: string
  close: (targetId: string) => void
  restoreWindow: (targetId: string) => Promise<void>
  /** `app://./index.html` for what the browser knows as `http://app.lunet.localhost/index.html`. */
  schemeAddress: (address: string) => string
  pageAddress: (url: string) => string
}

/** Where an attached window lives in its browser. */
export interface WindowPlace {
  browser: WindowHost
  session: BrowserSession
  targetId: string
}

/** How long a page that is gone is still listened to. */
const LAST_WORDS_MS = 2000

const openWindows = new Set<DesktopWindow>()
const lastWindowListeners: (() => void)[] = []

/** All windows that are not closed, the oldest first. */
export function allWindows(): DesktopWindow[] {
  return [...openWindows]
}

/** The window that shows the interface, or will in a moment; null when the user has closed it. */
export function findAppWindow(): DesktopWindow | null {
  return allWindows().find(({ options }) => !options.offScreen && !options.asksOnly) ?? null
}

/** The user closed the last window, or its browser ended. Neither pages drawn off screen nor questions count. */
export function onAllWindowsClosed(listener: () => void): void {
  lastWindowListeners.push(listener)
}

/** Sends an event to every open window and answers what went wrong with those that couldn't be reached. */
export function sendToAllWindows(channel: string, ...args: unknown[]): unknown[] {
  return allWindows().flatMap((window) => {
    try {
      window.send(channel, ...args)
      return []
    } catch (error) {
      return [error]
    }
  })
}

/** A window of the application. `openWindow` puts it on the screen; it shows nothing that its guard refuses. */
export class DesktopWindow extends EventEmitter<WindowEvents> {
  readonly options: Readonly<WindowOptions>
  /** Stands only inside the script that the layer puts into this window's top page. */
  readonly #token = randomBytes(32).toString('base64url')
  #guard: (url: string) => boolean = () => false
  #place: WindowPlace | null = null
  #socket: WebSocket | null = null
  #url = ''
  #cover: string | null = null
  #closed = false
  #leaving: Promise<void> | null = null

  constructor(options: WindowOptions) {
    super()
    this.options = options
    openWindows.add(this)
  }

  /** Decides which addresses the top page may show. */
  guardNavigation(guard: (url: string) => boolean): void {
    this.#guard = guard
  }

  mayShow(url: string): boolean {
    return this.#guard(url)
  }

  isClosed(): boolean {
    return this.#closed
  }

  /** What the page shows, as `app://./index.html#/library`; empty before anything has loaded. */
  url(): string {
    return this.#url
  }

  /** An event for the page's bridge. A page that doesn't listen yet misses it. */
  send(channel: string, ...args: unknown[]): void {
    if (this.#socket) sendMessage(this.#socket, { kind: 'note', channel, args })
  }

  /** Takes the cover off and brings the window to the front. */
  async show(): Promise<void> {
    const { session } = this.#placed()
    if (this.#cover) {
      // A page that is being loaded anew gets this twice, and complains the second time.
      await session
        .send('Page.removeScriptToEvaluateOnNewDocument', { identifier: this.#cover })
        .catch(() => {})
      await session.send('Runtime.evaluate', { expression: UNCOVER })
      this.#cover = null
    }
    await this.focus()
  }

  /** Brings the window to the front, also when it was minimised. */
  async focus(): Promise<void> {
    const { session, browser, targetId } = this.#placed()
    await browser.restoreWindow(targetId)
    await session.send('Page.bringToFront')
  }

  close(): void {
    if (this.#place) this.#place.browser.close(this.#place.targetId)
    this.detach()
  }

  /** While a message box or file dialog belongs to the window, the page gets no clicks and no keys. */
  async setInputIgnored(ignore: boolean): Promise<void> {
    await this.#place?.session.send('Input.setIgnoreInputEvents', { ignore })
  }

  /** The browser's side tells that the window exists. Its first page waits until this has finished. */
  async attach(place: WindowPlace): Promise<void> {
    this.#place = place
    const { session, browser, targetId } = place
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return
      if (frame.unreachableUrl) this.emit('loadFailed', `${frame.unreachableUrl} could not be loaded.`)
      else this.#arriveAt(browser.schemeAddress(`${frame.url}${frame.urlFragment ?? ''}`))
    })
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === targetId) this.#url = browser.schemeAddress(url)
    })
    session.on('Inspector.targetCrashed', () => this.emit('crashed', 'crashed'))
    // Nobody waits for it; a window that closes meanwhile doesn't need it.
    if (this.options.background) fillBackground(session, this.options.background).catch(() => {})
    const settings = { token: this.#token, origin: browser.origin, development: !isPackaged() }
    const source = await bridgeScript(settings)
    const [cover] = await Promise.all([
      this.options.cover &&
        session.send('Page.addScriptToEvaluateOnNewDocument', { source: coverScript(this.options.cover) }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
      session.send('Page.enable'),
      session.send('Inspector.enable'),
    ])
    this.#cover = cover ? cover.identifier : null
  }

  /**
   * The page is gone, whoever closed it. What was typed last is sent as it goes, and may arrive after the news of its
   * end: only then is the window closed.
   */
  leave(): Promise<void> {
    this.#leaving ??= lastWords(this.#socket).then(() => this.detach())
    return this.#leaving
  }

  /** The window is gone, and nothing more is heard of it. */
  detach(): void {
    if (this.#closed) return
    this.#closed = true
    openWindows.delete(this)
    this.#socket?.terminate()
    this.emit('closed')
    if (!this.options.offScreen && !this.options.asksOnly && !findAppWindow()) {
      for (const listener of lastWindowListeners) listener()
    }
  }

  /** Steers the page. Only the desktop layer's own files do that. */
  session(): BrowserSession {
    return this.#placed().session
  }

  pageOrigin(): string {
    return this.#placed().browser.origin
  }

  hasToken(given: string): boolean {
    return sameText(given, this.#token)
  }

  /** The page's bridge has proven itself. A page that was loaded anew replaces its predecessor. */
  connect(socket: WebSocket): void {
    this.#socket?.terminate()
    this.#socket = socket
    this.emit('connected')
  }

  async returnFromTab(): Promise<void> {
    const { session, browser } = this.#placed()
    await session.send('PWA.openCurrentPageInApp', { manifestId: `${browser.origin}/` })
  }

  /** The place comes from the page and goes into a script later: it must be numbers, whatever the page says. */
  receiveImageClick(click: unknown): void {
    const { source, drawn, x, y } = Object(click) as Record<keyof ImageClick, unknown>
    const address = this.#placed().browser.schemeAddress(String(source))
    this.emit('imageClicked', { source: address, drawn: drawn === true, x: Number(x), y: Number(y) })
  }

  /** `about:blank` and `blob:` pages ask nobody before they show: lead the window back. */
  #arriveAt(url: string): void {
    if (this.#url !== '' && !this.#guard(url)) {
      const { session, browser } = this.#placed()
      session.send('Page.navigate', { url: browser.pageAddress(this.#url) }).catch(() => {
        // The window was closed meanwhile.
      })
    } else this.#url = url
  }

  #placed(): WindowPlace {
    if (!this.#place || this.#closed) throw new Error('The window is closed.')
    return this.#place
  }
}

/** Resolves when everything has arrived that the page had sent. */
async function lastWords(socket: WebSocket | null): Promise<void> {
  if (!socket || socket.readyState === socket.CLOSED) return
  await new Promise((resolve) => {
    socket.once('close', resolve)
    setTimeout(resolve, LAST_WORDS_MS).unref()
  })
}

async function fillBackground(session: BrowserSession, { light, dark }: { light: string; dark: string }) {
  const { result } = await session.send('Runtime.evaluate', {
    expression: `matchMedia('(prefers-color-scheme: dark)').matches`,
  })
  const [r = 0, g = 0, b = 0] = Buffer.from((result.value ? dark : light).slice(1), 'hex')
  await session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r, g, b } })
}
