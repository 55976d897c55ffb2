/*
 * Compares copying a post with ten photos to the clipboard with the bare work on those photos,
 * once by total time and once by how long small file reads wait meanwhile. A window and the photos
 * are prepared first, and one copy runs untimed, so that what only a first copy needs stays out of
 * the ratio. In the timed runs both sides go through the same request timer, which fills one list
 * of waits per side while the total is taken around it.
 */
import { randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { deflateRaw } from 'node:zlib'
import sharp from 'sharp'
import { closeDesktop, openWindow, startDesktop } from '#desktop/browsers.ts'
import { serveScheme } from '#desktop/page-server.ts'
import { DesktopWindow } from '#desktop/windows.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { copySocialToFigma, type SocialFigmaCopy } from '#main/figma/copy-post.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { pageReady } from '../end-to-end/support/bare-window.ts'
import { postLayout } from '../support/social.ts'
import { openTestStudio } from '../support/studio.ts'
import { ratioOfTimes, report } from './limits.ts'

const PHOTOS = 10
const ROUNDS = 5
const REQUEST_EVERY_MS = 10

const studio = openTestStudio()
runMigrations(migrateStores)
// Has to be in place before the window below opens its page under this scheme.
serveScheme('app', async () => ({ status: 200, text: '<p>Studio', headers: { 'content-type': 'text/html' } }))
const { ready } = await startDesktop({
  identity: {
    name: 'Studio',
    icon: '<svg xmlns="http://www.w3.org/2000/svg"/>',
    titleBarColor: '#000000',
    backgroundColor: '#ffffff',
  },
})
await ready
const window = new DesktopWindow({ width: 800, height: 600 })
window.guardNavigation((url) => url.startsWith('app://./'))
await openWindow(window, 'app://./index.html')
await pageReady(window)

const photos = Array.from({ length: PHOTOS }, (_, index) => `photo-${index}.jpg`)
for (const photo of photos) await writeGeneratedMediaFile(photo, await twelveMegapixels())

/** With the grain of a real photo. */
async function twelveMegapixels(): Promise<Buffer> {
  const [width, height] = [800, 600]
  // Five times 800 by 600 is 4000 by 3000, twelve million pixels, and the enlargement spreads each
  // random value over several of them.
  const grain = sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })
  return grain.resize(4000, 3000, { kernel: 'cubic' }).jpeg({ quality: 90 }).toBuffer()
}

/**
 * One image layer per photo, all over the full frame, with slots numbered from 0 like the entries
 * of the pool.
 */
const post: SocialFigmaCopy = {
  template: postLayout({
    layers: photos.map((_, slot) => ({ type: 'image', slot, frame: { x: 0, y: 0, w: 1, h: 1 } })) as never,
  }),
  pool: photos,
  look: { colors: [], displayFont: null, bodyFont: null },
  width: 1080,
  name: 'Post',
  fit: new Map(),
  rasters: new Map(),
  text: new Map(),
}

async function bareSteps(): Promise<void> {
  const pack = promisify<Uint8Array, Buffer>(deflateRaw)
  for (const photo of photos) {
    // A photo of 4000 by 3000 becomes 2560 by 1920. Both sharp and the asynchronous `deflateRaw`
    // work off the main thread, so this side leaves the event loop mostly free for the small
    // requests.
    const image = sharp(await readFile(join(studio.userData, 'media', photo))).autoOrient()
    await pack(await image.resize(2560, 2560, { fit: 'inside' }).jpeg({ quality: 90 }).toBuffer())
  }
}

const waits = { copy: [] as number[], bare: [] as number[] }

/** How long small requests take that come in meanwhile, also those that find nobody to take them. */
async function withRequests(times: number[], work: () => Promise<unknown>): Promise<void> {
  let next = performance.now()
  const timer = setInterval(() => {
    // A blocked event loop also holds up the timer, so the loop makes up for the missed requests
    // and counts from when they were due. With `next` at 100 and the timer firing at 135, requests
    // for 100, 110, 120 and 130 start at once, already 35, 25, 15 and 5 ms late.
    for (; next <= performance.now(); next += REQUEST_EVERY_MS) {
      const askedAt = next
      void readFile(import.meta.filename).then(() => times.push(performance.now() - askedAt))
    }
  })
  await work()
  clearInterval(timer)
}

await copySocialToFigma(post)
const ratio = await ratioOfTimes(
  ROUNDS,
  () => withRequests(waits.copy, () => copySocialToFigma(post)),
  () => withRequests(waits.bare, bareSteps),
)
/**
 * The mean and not the median: a few long blocks among many quick reads would vanish in a median.
 */
const mean = (times: readonly number[]) => times.reduce((sum, time) => sum + time, 0) / times.length
report('a post with ten photos on the clipboard against preparing and packing them', ratio, 1.5)
report('a small request meanwhile', mean(waits.copy) / mean(waits.bare), 2)
await closeDesktop()
studio.close()
