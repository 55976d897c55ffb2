import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setAppEnvironment } from '#desktop/app.ts'
import { closeDesktop, openWindow, startDesktop } from '#desktop/browsers.ts'
import { serveScheme } from '#desktop/page-server.ts'
import { DesktopWindow, type WindowOptions } from '#desktop/windows.ts'

export interface BareWindows {
  open: (options?: Partial<WindowOptions>) => Promise<DesktopWindow>
  close: () => Promise<void>
}

/** The desktop layer alone, inside the test's own process, with one bare page in place of the interface. */
export async function startBareWindows(html: string): Promise<BareWindows> {
  const userData = mkdtempSync(join(tmpdir(), 'lunet-bare-'))
  setAppEnvironment({ userData, version: '1.0.0', packaged: true })
  serveScheme('app', async () => ({ status: 200, text: html, headers: { 'content-type': 'text/html' } }))
  const { ready } = await startDesktop({
    identity: {
      name: 'Bare',
      icon: '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"><path d="M0 0h1v1z"/></svg>',
      titleBarColor: '#4f39f6',
      backgroundColor: '#ffffff',
    },
  })
  await ready
  return {
    open: async (options) => {
      const window = new DesktopWindow({ width: 800, height: 600, ...options })
      window.guardNavigation((url) => url.startsWith('app://./'))
      await openWindow(window, 'app://./index.html')
      await pageReady(window)
      return window
    },
    close: async () => {
      await closeDesktop()
      rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

const READY_TIMEOUT_MS = 60_000

/** Waits for the studio's page with its bridge; the window exists a moment earlier. */
export async function pageReady(window: DesktopWindow): Promise<void> {
  const giveUpAt = Date.now() + READY_TIMEOUT_MS
  // Between two documents a page can't be asked.
  const found = () =>
    inPage(window, `document.readyState === 'complete' && typeof appBridge`).catch(() => null)
  while ((await found()) !== 'object') {
    if (Date.now() > giveUpAt) throw new Error("The window doesn't show its page.")
    await new Promise((resolve) => {
      setTimeout(resolve, 20)
    })
  }
}

/** Runs an expression in the window's page, which may answer a promise. */
export async function inPage(window: DesktopWindow, expression: string): Promise<unknown> {
  const { result, exceptionDetails } = await window.session().send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
  })
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
  return result.value
}
