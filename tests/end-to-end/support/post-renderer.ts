import { closeDesktop, startDesktop } from '#desktop/browsers.ts'
import { serveScheme } from '#desktop/page-server.ts'
import { allWindows, type DesktopWindow } from '#desktop/windows.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { setupSocialRaster } from '#main/media/social-raster.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { rendererSecurity } from '#main/shell/renderer-security.ts'
import { serveInterface, serveMedia } from '#main/shell/url-schemes.ts'
import { startFontService } from '#stand-ins/fonts.ts'
import { openTestStudio } from '../../support/studio.ts'

/**
 * What draws posts as pictures, inside this process: the built interface, the media folder and a font service, but no
 * window that anybody sees. Run `scripts/build.ts` before.
 */
export async function startPostRenderer(): Promise<{ close: () => Promise<void> }> {
  const studio = openTestStudio()
  runMigrations(migrateStores)
  const close = await startRenderPage()
  return {
    close: async () => {
      await close()
      studio.close()
    },
  }
}

/** The same inside a studio that is open already. Answers how to end it. `hasFonts`: a service runs for it. */
export async function startRenderPage({ hasFonts = false } = {}): Promise<() => Promise<void>> {
  const fonts = hasFonts ? null : await startFontService()
  Object.assign(process.env, fonts?.environment)
  serveScheme('app', (url) => serveInterface(url, 'build/interface'))
  serveScheme('app-media', serveMedia)
  const { ready } = await startDesktop({
    identity: {
      name: 'Posts',
      icon: '<svg xmlns="http://www.w3.org/2000/svg"/>',
      titleBarColor: '#000000',
      backgroundColor: '#ffffff',
    },
  })
  await ready
  setupSocialRaster(rendererSecurity().protectWindow)
  return async () => {
    await closeDesktop()
    await fonts?.close()
  }
}

/** The page that draws, from the first picture on. */
export function renderPage(): DesktopWindow {
  const [page] = allWindows()
  if (!page) throw new Error('No post was drawn yet.')
  return page
}
