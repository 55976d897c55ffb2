import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setAppEnvironment } from '#desktop/app.ts'
import { closeDesktop, startDesktop } from '#desktop/browsers.ts'
import { capturePage, resizePage } from '#desktop/page-output.ts'
import { serveScheme } from '#desktop/page-server.ts'
import { allWindows } from '#desktop/windows.ts'
import { SAMPLE_LOOK, samplePosts } from '#interface/dev/sample-posts.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { closeDatabase } from '#main/core/database/database.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { rendererSecurity } from '#main/shell/renderer-security.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { serveInterface, serveMedia } from '#main/shell/url-schemes.ts'
import { renderSocialPng, setupSocialRaster } from '#main/social/social-raster.ts'
import { startFontService } from '#stand-ins/fonts.ts'
import { drawAnswer } from '#stand-ins/pictures.ts'
import { inPage } from '../end-to-end/support/bare-window.ts'
import { ratioOfTimes, report } from './limits.ts'

const ROUNDS = 25
const POST = { width: 1080, height: 1350 }
const OTHER = { width: 800, height: 600 }

const userData = mkdtempSync(join(tmpdir(), 'lunet-posts-'))
setAppEnvironment({ userData, version: '1.0.0', packaged: true })
const fonts = await startFontService()
Object.assign(process.env, fonts.environment)
runMigrations(migrateStores)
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

const pool = ['photo-0.jpg', 'photo-1.jpg', 'photo-2.jpg']
for (const name of pool) {
  const { b64_json } = await drawAnswer({ model: '', prompt: name, resolution: '2K', output_format: 'jpeg' })
  await writeGeneratedMediaFile(name, Buffer.from(b64_json, 'base64'))
}
const [template] = samplePosts().filter(({ id }) => id === 'sample-portrait')
if (!template) throw new Error('The sample is missing.')
const drawPost = () => renderSocialPng({ template, pool, look: SAMPLE_LOOK, width: POST.width })

await drawPost()
const [page] = allWindows()
if (!page) throw new Error('The page that draws posts is missing.')
const TWO_FRAMES = 'new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))'

const ratio = await ratioOfTimes(
  ROUNDS,
  drawPost,
  async () => {
    await resizePage(page, POST)
    await inPage(page, TWO_FRAMES)
    await capturePage(page, POST)
  },
  () => resizePage(page, OTHER),
)
report('a post as a picture against its drawn page, resized and captured', ratio, 1.5)

await closeDesktop()
closeDatabase()
await fonts.close()
rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
