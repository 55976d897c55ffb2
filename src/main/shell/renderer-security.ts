/*
 * Ties windows and request channels to the application's own page. A window is first registered
 * and has its navigation guarded; every later request is checked against that registration and
 * against the address the window shows at that moment. Answers and errors of the listeners pass
 * through the same wrapper, which also starts error recovery where it is called for.
 */
import { isPackaged } from '#desktop/app.ts'
import { onRequest, type MessageSender } from '#desktop/messages.ts'
import { DEVELOPMENT_ORIGIN, setDevelopmentPolicy } from '#desktop/page-server.ts'
import type { DesktopWindow } from '#desktop/windows.ts'
import { asksForRecovery } from '#main/core/channel-errors.ts'
import { requestErrorRecovery } from '#main/core/error-recovery.ts'
import { errorText } from '#main/core/error-text.ts'
import { contentSecurityPolicy } from './content-security-policy.ts'

export interface RendererSecurity {
  /** Call it before the window loads anything. */
  protectWindow: (window: DesktopWindow) => void
  /**
   * True only for a registered window that is still open and shows the application's own page.
   */
  isTrustedSender: (sender: MessageSender) => boolean
  /** The only way to register a request channel. */
  handle: (channel: string, listener: (sender: MessageSender, ...args: unknown[]) => unknown) => void
}

/** The one test whether an address is the application's own page. */
export function isAppDocument(url: string, isDev: boolean): boolean {
  // Text that isn't an address is refused here, because `new URL` would throw on it.
  if (!URL.canParse(url)) return false
  const { protocol, host, pathname, origin, username, password } = new URL(url)
  if (username !== '' || password !== '') return false
  // In development every path of that origin passes.
  if (isDev) return origin === DEVELOPMENT_ORIGIN
  return protocol === 'app:' && host === '.' && ['/', '/index.html'].includes(pathname)
}

let ofThisProcess: RendererSecurity | null = null

/** The one that guards every window of the running studio. */
export function rendererSecurity(): RendererSecurity {
  // Created on first use and then shared, since a window registered with one instance is unknown
  // to another.
  ofThisProcess ??= createRendererSecurity(!isPackaged())
  return ofThisProcess
}

/** Keeps windows on the application's own page, and answers requests from there only. */
export function createRendererSecurity(isDev: boolean): RendererSecurity {
  // Held weakly, so that being registered doesn't keep a window in memory.
  const protectedWindows = new WeakSet<DesktopWindow>()
  if (isDev) setDevelopmentPolicy(contentSecurityPolicy('', true))

  function protectWindow(window: DesktopWindow): void {
    protectedWindows.add(window)
    window.guardNavigation((url) => isAppDocument(url, isDev))
  }

  function isTrustedSender({ window }: MessageSender): boolean {
    return protectedWindows.has(window) && !window.isClosed() && isAppDocument(window.url(), isDev)
  }

  function handle(channel: string, listener: (sender: MessageSender, ...args: unknown[]) => unknown): void {
    onRequest(channel, async (sender, ...args) => {
      // Stands outside the `try`, so a refused request doesn't set off error recovery.
      if (!isTrustedSender(sender)) throw new Error('Untrusted IPC sender.')
      try {
        const answer = await listener(sender, ...args)
        // Some failures come back as ordinary answers rather than exceptions, and these can ask
        // for recovery too.
        if (asksForRecovery(answer)) requestErrorRecovery()
        return answer
      } catch (error) {
        requestErrorRecovery()
        // The page gets a readable message, or the error as a string where no text is found. The
        // original stays attached as the cause.
        throw new Error(errorText(error) || String(error), { cause: error })
      }
    })
  }

  return { protectWindow, isTrustedSender, handle }
}
