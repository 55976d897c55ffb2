/*
 * Renders posts to real pictures and judges them by their pixels. `post` builds a request from a
 * few options, `renderSocialPng` or `renderSocialImage` turns it into a file, and `colorAt` reads
 * single places of it. The pictures come from one page in a browser that is started before the
 * tests and shared by them. Some tests reach for that page with `renderPage` to change its theme,
 * crash it or freeze it, which works only while there is one.
 */
import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import type { SocialRenderRequest } from '#bridge/social-render.ts'
import { SAMPLE_LOGOS } from '#interface/dev/sample-logos.ts'
import { createBrand } from '#main/brands/brand-store.ts'
import { brandPatternMark } from '#main/brands/generation/pattern-mark.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import {
  disposeSocialRaster,
  renderSocialImage,
  renderSocialPng,
  tryExtractLogoMark,
} from '#main/media/social-raster.ts'
import { registerCustomSocialFormats } from '#shared/social/social-formats.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { renderPage, startPostRenderer } from './support/post-renderer.ts'

let renderer: Awaited<ReturnType<typeof startPostRenderer>>
before(async () => {
  renderer = await startPostRenderer()
})
// If the start failed, there is no renderer to close, and the error of the start should be the one
// that shows.
after(() => renderer?.close())

const FAMILIES = ['Lora', 'Poppins', 'Caveat', 'DejaVu Sans']

interface PostOptions {
  format?: string
  background?: string
  layers?: object[]
  logo?: string
  family?: string
  width?: number
}

/**
 * The template goes through the sanitizer, so the tests can leave out what they don't care about.
 * `width` is that of the finished picture in pixels; its height follows from the format.
 */
function post({
  format,
  background = '#ffffff',
  layers = [],
  logo,
  family = 'Lora',
  width = 400,
}: PostOptions): SocialRenderRequest {
  return {
    template: sanitizeSocialTemplate({ format, background, layers }, '', false),
    pool: [],
    look: {
      colors: [],
      displayFont: { family, category: 'serif', source: family === 'DejaVu Sans' ? 'local' : 'google' },
      bodyFont: null,
      brandName: '',
      logoSvgFileName: logo ?? null,
      logoVariants: null,
    },
    width,
  }
}

/** The colour at a place given in shares of the picture, as `#rrggbb`, with its opacity behind it. */
async function colorAt(png: Buffer, x: number, y: number): Promise<string> {
  const { data, info } = await sharp(png).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  // Four bytes a pixel, row by row. In a picture of 640 by 100, the place 0.99, 0.99 is column 633
  // of row 99 and begins at byte (99 × 640 + 633) × 4 = 255972. Shares have to stay below 1, which
  // would be past the edge.
  const start = (Math.floor(info.height * y) * info.width + Math.floor(info.width * x)) * 4
  return `#${data.subarray(start, start + 4).toString('hex')}`
}

/**
 * Gives neighbours different reds: 0 is `#0040c0`, 1 is `#0c40c0`. The highest index used is 21,
 * which makes 252, so no colour repeats.
 */
const hex = (index: number) => `#${((index * 12) % 256).toString(16).padStart(2, '0')}40c0`

async function savePicture(name: string, color: string): Promise<void> {
  // Twelve million pixels take a while to decode, so a render that did not wait for its photograph
  // would be noticed. The low compression keeps writing twenty of them quick.
  const picture = sharp({ create: { width: 4000, height: 3000, channels: 3, background: color } })
  await writeGeneratedMediaFile(name, await picture.png({ compressionLevel: 1 }).toBuffer())
}

test('twenty different posts in a row each show their own photograph, logo and letters', async () => {
  const logo =
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 10 10"><rect width="10" height="10"/></svg>'
  const posts = await Promise.all(
    Array.from({ length: 20 }, async (_, index) => {
      await savePicture(`photo-${index}.png`, hex(index))
      await writeGeneratedMediaFile(`mark-${index}.svg`, Buffer.from(logo))
      return post({
        logo: `mark-${index}.svg`,
        family: FAMILIES[index % FAMILIES.length],
        layers: [
          { type: 'image', fileName: `photo-${index}.png`, frame: { x: 0, y: 0, w: 1, h: 0.5 } },
          { type: 'logo', color: hex(index + 1), align: 'center', frame: { x: 0, y: 0.5, w: 0.5, h: 0.25 } },
          {
            type: 'text',
            role: 'headline',
            font: 'display',
            // A solid block, whatever the typeface.
            text: '█',
            fit: 'width',
            color: hex(index + 2),
            frame: { x: 0.5, y: 0.5, w: 0.5 },
          },
        ],
      })
    }),
  )
  // Asked for at the same moment, so that a picture, logo or typeface left over from another post
  // would turn up in the wrong place.
  const pictures = await Promise.all(posts.map(renderSocialPng))
  for (const [index, png] of pictures.entries()) {
    const shown = [
      await colorAt(png, 0.5, 0.25),
      await colorAt(png, 0.25, 0.62),
      await colorAt(png, 0.75, 0.75),
    ]
    // Photograph, logo and letters of one post have three colours in a row, so post 4 has those of
    // 4, 5 and 6. `ff` means fully opaque.
    const wanted = [index, index + 1, index + 2].map((own) => `${hex(own)}ff`)
    assert.deepEqual(shown, wanted, `post ${index}`)
  }
})

test('the thinnest banner and the largest format come out in exactly their size', async () => {
  const size = { name: 'Wall', width: 400, height: 4000, deleted: false }
  // Has to come before the request is built, which names this format. 400 by 4000 at a width of
  // 1600 makes 16000 pixels of height.
  registerCustomSocialFormats([{ id: 'custom-wall', ...size }])
  const cases = [
    { format: 'ad-320x50', width: 640, height: 100 },
    { format: 'custom-wall', width: 1600, height: 16_000 },
  ]
  for (const { format, width, height } of cases) {
    const ground = { type: 'shape', fill: '#102030', frame: { x: 0, y: 0.5, w: 1, h: 0.5 } }
    const png = await renderSocialPng(post({ format, width, layers: [ground] }))
    const found = await sharp(png).metadata()
    assert.deepEqual([found.width, found.height], [width, height])
    // The far corner shows that the picture is painted to its very end, and the place just above
    // the middle that nothing was stretched or shifted.
    assert.equal(await colorAt(png, 0.99, 0.99), '#102030ff')
    assert.equal(await colorAt(png, 0.01, 0.49), '#ffffffff')
  }
})

test('planes reach the edge and meet without a seam, wherever they end between two pixels', async () => {
  const plane = (x: number, y: number, w: number, h: number, more: object = {}) => ({
    type: 'shape',
    fill: '#102030',
    frame: { x, y, w, h },
    ...more,
  })
  // Both stops have the colour of the plain planes, and so do the dots and their ground. The
  // finished picture should be one flat colour, whatever each plane is made of.
  const gradient = { type: 'linear', stops: ['#102030', '#102030'].map((color, at) => ({ color, at })) }
  const dots = { type: 'pattern', pattern: 'dots', color: '#102030', background: '#102030' }
  const layers = [
    plane(0, 0, 0.437, 0.6171),
    plane(0.437, 0, 0.563, 0.6171, { gradient }),
    plane(0, 0.6171, 0.3333, 0.3829),
    plane(0.3333, 0.6171, 0.6667, 0.3829, dots),
  ]
  for (const [format, width] of [
    ['portrait', 400],
    ['portrait', 541],
    ['landscape', 1201],
    ['vertical', 1080],
  ] as const) {
    const png = await renderSocialPng(post({ format, width, layers }))
    const { channels } = await sharp(png).stats()
    const [, , blue] = channels.map(({ max }) => max)
    // The planes have a blue of 48 and the ground behind them 255, so a seam shows as a brighter
    // blue. Letting through 2 % of the ground would give about 52, and anything from 51 on fails.
    assert.ok(blue && blue < 0x33, `${format} ${width}: ${blue}`)
  }
})

test('a see-through ground stays so in a PNG, and is white in a JPEG', async () => {
  const request = post({ background: '#000000/0' })
  // Makes sure that there is a page to set the theme on. A dark theme could otherwise lend its own
  // colour to a ground that should stay empty.
  await renderSocialPng(request)
  const theme = [{ name: 'prefers-color-scheme', value: 'dark' }]
  await renderPage().session().send('Emulation.setEmulatedMedia', { features: theme })
  assert.match(await colorAt(await renderSocialPng(request), 0.5, 0.5), /00$/)
  // The quality lies far above 100, the top of the usual scale, and must still lead to a proper
  // JPEG. That format has no opacity, so the ground has to be filled in.
  const jpeg = await renderSocialImage({ ...request, format: 'jpeg', quality: 300 })
  assert.equal((await sharp(jpeg).metadata()).format, 'jpeg')
  assert.equal(await colorAt(jpeg, 0.5, 0.5), '#ffffffff')
})

test('letters that are only an outline show what lies behind them', async () => {
  const letters = {
    type: 'text',
    text: '█',
    fit: 'width',
    color: '#000000/0',
    stroke: { color: '#ff8000', width: 0.02 },
    frame: { x: 0.25, y: 0.2, w: 0.5 },
  }
  const png = await renderSocialPng(post({ background: '#00ff00', layers: [letters] }))
  assert.equal(await colorAt(png, 0.5, 0.5), '#00ff00ff')
  // The block begins at 0.25 and its outline reaches a little beyond that, so 0.24 hits the
  // outline, while the middle shows the green ground through the unfilled letter.
  assert.equal(await colorAt(png, 0.24, 0.5), '#ff8000ff')
})

test('a picture that is drawn smaller shows what its frame cut off before', async () => {
  const sea = sharp({ create: { width: 1600, height: 800, channels: 3, background: '#1040c0' } })
  const boat = { create: { width: 400, height: 800, channels: 3, background: '#ff8000' } } as const
  const picture = await sea
    .composite([{ input: boat, left: 0, top: 0 }])
    .png()
    .toBuffer()
  await writeGeneratedMediaFile('boat.png', picture)
  const image = { type: 'image', fileName: 'boat.png', frame: { x: 0, y: 0, w: 1, h: 1 } }
  // The boat is the left quarter of a picture twice as wide as high. In a square frame, for
  // example, zoom 1 shows the shares 0.25 to 0.75, so the place 0.05 falls on 0.275, which is sea.
  // At 0.5 the whole width fits and the same place lies in the boat.
  const edge = async (zoom: number) =>
    colorAt(await renderSocialPng(post({ layers: [{ ...image, zoom }] })), 0.05, 0.5)
  assert.deepEqual([await edge(1), await edge(0.5)], ['#1040c0ff', '#ff8000ff'])
})

test("a brand's patterns repeat the symbol of its logo, without the name beside it", async () => {
  await writeGeneratedMediaFile('nordlys.svg', Buffer.from(SAMPLE_LOGOS.symbolBeside))
  const { id } = createBrand({ name: 'Nordlys', logoSvgFileName: 'nordlys.svg' })
  const mark = await brandPatternMark(id)
  assert.ok(mark && mark.box.x + mark.box.w < 300, 'the name begins further to the right')
  // Takes the page away. The same mark has to come back without a new one being started, which
  // `renderPage` confirms by throwing.
  disposeSocialRaster()
  assert.deepEqual(await brandPatternMark(id), mark)
  assert.throws(renderPage, 'a symbol that is known is not cut out again')
  assert.equal(await tryExtractLogoMark('<svg'), null)
})

test('a page that is killed or freezes takes only its own picture with it', async (context) => {
  const next = () => renderSocialPng(post({ background: '#00ff00' }))
  // There has to be a page before it can be crashed.
  await next()

  const killed = renderSocialPng(post({ width: 4000 }))
  // Queued before the crash, so it has to be made by a new page after the first one is gone.
  const following = next()
  renderPage()
    .session()
    .send('Page.crash')
    .catch(() => {})
  await assert.rejects(killed, /^Error: The post renderer closed\.$/)
  assert.equal(await colorAt(await following, 0.5, 0.5), '#00ff00ff')

  // An endless loop keeps the page alive but busy, so nothing closes and only a time limit can end
  // the wait.
  renderPage()
    .session()
    .send('Runtime.evaluate', { expression: 'for (;;);' })
    .catch(() => {})
  // Has to happen before the render is asked for, so that its time limit runs on the mocked clock.
  // `setImmediate` stays real, which the wait below depends on.
  context.mock.timers.enable({ apis: ['setTimeout'] })
  const frozen = renderSocialPng(post({}))
  const afterwards = next()
  // The queue has to reach the picture before its time can run out.
  await new Promise(setImmediate)
  context.mock.timers.tick(45_000)
  await assert.rejects(frozen, /^Error: The p/)
  // Real time is back before the last picture is awaited, which needs a working page again.
  context.mock.timers.reset()
  assert.equal(await colorAt(await afterwards, 0.5, 0.5), '#00ff00ff')
})
