import { isPackaged } from '#desktop/app.ts'
import { openWindow } from '#desktop/browsers.ts'
import { isQuitting } from '#desktop/life-cycle.ts'
import { onNote } from '#desktop/messages.ts'
import { DEVELOPMENT_ORIGIN } from '#desktop/page-server.ts'
import { DesktopWindow } from '#desktop/windows.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { trackTelemetryActive } from '#main/core/telemetry/telemetry.ts'
import { disposeSocialRaster } from '#main/media/social-raster.ts'
import { attachContextMenu } from './image-context-menu.ts'
import { rendererSecurity } from './renderer-security.ts'
import { splashHtml } from './splash.ts'

/** The interface has painted its first screen. */
export const RENDERER_READY_CHANNEL = 'app:renderer-ready'
const REVEAL_TIMEOUT_MS = 20_000
/** The interface's own, so that the frame never flashes in the other colour. */
const BACKGROUND = { light: '#ffffff', dark: '#0f172a' }

/** Opens the main window. A splash covers it until the interface has painted, or plainly won't. */
export async function createWindow(): Promise<void> {
  const window = new DesktopWindow({
    width: 1200,
    height: 800,
    cover: splashHtml(),
    background: BACKGROUND,
  })
  const security = rendererSecurity()
  security.protectWindow(window)

  const revealTimer = setTimeout(reveal, REVEAL_TIMEOUT_MS)
  const stopListening = onNote(RENDERER_READY_CHANNEL, (sender) => {
    if (sender.window === window && security.isTrustedSender(sender)) reveal()
  })
  // A broken interface shows its error rather than hanging behind the splash.
  window.once('loadFailed', reveal)
  window.once('crashed', reveal)
  window.once('closed', () => {
    clearTimeout(revealTimer)
    stopListening()
    disposeSocialRaster()
  })

  let revealed = false
  function reveal(): void {
    if (revealed) return
    revealed = true
    stopListening()
    window.show().catch((error: unknown) => {
      if (!window.isClosed() && !isQuitting()) captureHandled(error, 'main window')
    })
  }

  window.on('focused', trackTelemetryActive)
  attachContextMenu(window)
  await openWindow(window, isPackaged() ? 'app://./index.html' : `${DEVELOPMENT_ORIGIN}/`)
}
