/*
 * Saves logos through the upload functions, reads the files back by the names they return and
 * checks the SVG text or the decoded pixels. Brand logos are redrawn as ink in a frame of their
 * own with a JPG beside them, while a user's own logo keeps its bytes inside an SVG. Other tests
 * cover the time limit on slow drawings, refused files and the measuring of frames and grounds.
 * The media folder isn't emptied between tests, so a test that counts files must compare with what
 * was there before.
 */
import assert from 'node:assert/strict'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import {
  flattenSvgToJpgInMedia,
  saveBrandLogoUpload,
  saveLogoVariantFile,
  saveUserLogoUpload,
} from '#main/media/brand-logos.ts'
import { flattenLogoInTime, openDrawing } from '#main/media/drawings.ts'
import { measureLogoGround, tightenSvgViewBox } from '#main/media/logo-measures.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { readSvgAspect, readSvgViewBox, sizeSvg } from '#shared/svg-text.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
before(migrateAppSettings)
after(() => studio.close())

/**
 * Twice as wide as high; the ratios of 2 and the sizes of 1536 by 768 expected below come from
 * this frame.
 */
const svg = (body: string) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 200 100">${body}</svg>`
/**
 * A white sheet with a navy square from (50, 20) to (90, 60) and a light square inside it, from
 * (60, 30) to (80, 50). The sheet must count as ground and the light square as a hole.
 */
const ring = svg(
  '<rect width="200" height="100" fill="#fff"/><path fill="navy" d="M50 20h40v40h-40z"/><path fill="#eee" d="M60 30h20v20h-20z"/>',
)
const read = (name: string) => readFileSync(join(getMediaDirectory(), name))

test('a drawn logo becomes one black shape in a tight frame, with a picture beside it', async () => {
  const saved = await saveBrandLogoUpload('Logo.SVG', Buffer.from(ring))
  assert.ok(saved.ok)
  assert.match(saved.fileName, /^brand-logo-[a-z0-9]+\.jpg$/)
  assert.equal(saved.logoSvgFileName, saved.fileName.replace('.jpg', '.svg'))
  const logo = read(saved.logoSvgFileName).toString()
  assert.match(logo, /^<svg[^>]*><path fill="#000000" fill-rule="\w+" d="[^"]+"\/><\/svg>$/)
  const box = readSvgViewBox(logo)
  // The frame shrinks from 200 units to the navy square, which starts at 50 and is 40 wide. One
  // unit of tolerance is left for tracing.
  assert.ok(box && Math.abs(box.minX - 50) < 1 && Math.abs(box.width - 40) < 1, JSON.stringify(box))
  const { width, height } = await sharp(read(saved.fileName)).metadata()
  assert.equal(Math.max(width, height), 1536)
})

test('a scanned logo becomes a black shape behind a mask of its mark', async () => {
  const scan = await sharp(Buffer.from(ring), { density: 800 })
    .flatten({ background: '#ddd' })
    .jpeg()
    .toBuffer()
  const saved = await saveBrandLogoUpload('scan.jpg', scan)
  assert.ok(saved.ok)
  const logo = read(saved.logoSvgFileName)
  assert.match(
    logo.toString(),
    /<rect width="1536" height="768" fill="#000000" mask="url\(#ostrivel-raster-logo-alpha\)"\/>/,
  )
  const { data, info } = await sharp(logo).raw().toBuffer({ resolveWithObject: true })
  // Takes fractions of the picture's width and height, so it works at any size; the fourth byte of
  // a pixel is its alpha.
  const alphaAt = (x: number, y: number) =>
    data[(Math.floor(y * info.height) * info.width + Math.floor(x * info.width)) * info.channels + 3]
  // The fractions hold only for a picture cropped to the ring. A tenth of its 40 units leads to
  // (54, 24), which is navy, and the half to (70, 40), inside the light square. On the whole sheet
  // both points would be white.
  assert.ok(alphaAt(0.1, 0.1)! > 200, 'ink on the rim')
  assert.ok(alphaAt(0.5, 0.5)! < 30, 'a hole in the middle')
})

test('transparent surroundings outline a mark, a flat picture has none', async () => {
  // The dot reaches from 10 to 90 and the white square from 150 to 190, so the mark spans 10 to
  // 190 across and 10 to 90 down. The frame expected below starts at 9 and a fraction and is 181
  // and a fraction by 81 and a fraction, which is the mark with less than a unit around it. The
  // white part belongs to the mark because only transparency separates it from its surroundings.
  const dotAndWord = '<circle cx="50" cy="50" r="40" fill="red"/><path fill="#fff" d="M150 30h40v40h-40z"/>'
  const mark = await sharp(Buffer.from(svg(dotAndWord)))
    .png()
    .toBuffer()
  // Opaque and of one colour, so no mark can be told from its ground; the picture then goes in
  // whole and without a mask.
  const flat = await sharp({ create: { width: 60, height: 60, channels: 3, background: '#888' } })
    .png()
    .toBuffer()
  for (const [bytes, image] of [
    [mark, /^<svg[^>]* viewBox="9\S+ 9\S+ 181\S+ 81\S+".*<mask.*<image width="200" height="100"/],
    [flat, /^<svg[^>]*><image width="60" height="60"/],
  ] as const) {
    const saved = await saveBrandLogoUpload('logo.png', bytes)
    assert.ok(saved.ok)
    assert.match(read(saved.logoSvgFileName).toString(), image)
  }
})

test('logos of every make come out as ink with a hole, in their own frame', async () => {
  const hole = '<path fill="#fff" d="M80 30h40v40h-40z"/>'
  const rounded = `<rect width="200" height="100" rx="20"/>${hole}`
  const cutOut = await sharp(Buffer.from(svg(rounded)))
    .png()
    .toBuffer()
  const root = svg(`<path d="M0 0h200v100h-200z"/>${hole}`)
  // Each of these is the same picture, ink over 200 by 100 with a hole from (80, 30) to (120, 70),
  // so one set of checks fits them all. They differ in how the size is given: by viewBox, in
  // millimetres, in pixels only, or in units divided by 1000, where 200 becomes 0.2. The poster
  // also has over 300 characters before its svg tag.
  const logos = {
    'ink up to the edge': root,
    'a size in millimetres': root.replace('<svg', '<svg width="180mm" height="90mm"'),
    'a poster, after a long comment': `<!--${' '.repeat(300)}-->${root.replace('<svg', '<svg width="9000mm" height="4500mm"')}`,
    'a size in pixels alone': root.replace('viewBox="0 0 200 100"', 'width="200" height="100"'),
    'units smaller than a pixel': root
      .replace('200 100"', '0.2 0.1"')
      .replaceAll(/d="[^"]+"/g, (path) => path.replaceAll(/\d+/g, (number) => String(Number(number) / 1000))),
    'one light colour': svg(rounded.replace('<rect', '<rect fill="orange"')),
    'a transparent picture with white parts': cutOut,
  }
  for (const [name, logo] of Object.entries(logos)) {
    // The PNG is uploaded under a name without extension, so its kind has to come from its bytes.
    const saved = await saveBrandLogoUpload(logo === cutOut ? 'logo' : 'logo.svg', Buffer.from(logo))
    assert.ok(saved.ok, `${name}: ${JSON.stringify(saved)}`)
    const drawing = read(saved.logoSvgFileName).toString()
    // A drawing whose ratio can't be read counts as 0 and fails here.
    assert.ok(Math.abs((readSvgAspect(drawing) ?? 0) - 2) < 0.02, name)
    // Drawn 200 pixels wide, the logo has one pixel for each unit of the original, so the points
    // below are plain drawing coordinates: (100, 50) is the middle of the hole, the other two are
    // ink.
    const { data, info } = await sharp(Buffer.from(sizeSvg(drawing, 200)))
      .raw()
      .toBuffer({ resolveWithObject: true })
    const opacity = (x: number, y: number) => data[(y * info.width + x) * 4 + 3]!
    assert.deepEqual(
      [opacity(30, 50) > 250, opacity(100, 50) < 5, opacity(170, 90) > 250],
      [true, true, true],
      name,
    )
  }
})

test("the user's own logo is kept byte by byte, also a large one", async () => {
  // Uncompressed, the picture takes 1700 × 1500 × 3 bytes, about 7.65 million. Base64 adds a
  // third, so the SVG holds more than ten million characters in one attribute.
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
  const photo = sharp({ create: { width: 1700, height: 1500, channels: 3, background: 'red', noise } })
  const large = await photo.png({ compressionLevel: 0 }).toBuffer()
  const saved = await saveUserLogoUpload('logo.png', large)
  assert.ok(saved.ok, JSON.stringify(saved))
  assert.match(saved.fileName, /^brand-logo-upload-/)
  const logo = read(saved.logoSvgFileName).toString()
  const [, data = ''] = /href="data:image\/png;base64,([^"]+)"/.exec(logo) ?? []
  assert.equal(Buffer.from(data, 'base64').equals(large), true)

  // 19,000,000 bytes are over the limit whether a megabyte is taken as 1000 × 1000 bytes or as
  // 1024 × 1024, which makes 18,874,368.
  const tooLarge = Buffer.concat([large, Buffer.alloc(19_000_000 - large.length)])
  assert.deepEqual(await saveUserLogoUpload('logo.png', tooLarge), {
    ok: false,
    error: 'The logo file is too large; keep it under 18 MB.',
  })
  const tiff = await photo.resize(9).tiff().toBuffer()
  const error = 'The logo image has no usable dimensions.'
  assert.deepEqual(await saveLogoVariantFile('logo.tif', tiff), { ok: false, error })
})

test("a user's logo reaches models as it looks, in every format and from every camera", async () => {
  const sheet = sharp(Buffer.from(svg('<path fill="#d00" d="M0 0h60v60h-60z"/>'))).flatten({
    background: '#fff',
  })
  // The pixels are turned a quarter to the left, and orientation 6 tells a viewer to turn them
  // back to the right. Shown properly, the photograph looks like the sheet; with the tag ignored
  // it would stand on its side.
  const photograph = await sharp(await sheet.toBuffer())
    .rotate(-90)
    .withMetadata({ orientation: 6 })
    .jpeg()
    .toBuffer()
  // All these calls change the one sheet pipeline, so they are awaited in turn. The colour profile
  // stays set once given and therefore comes last.
  const uploads = {
    'logo.webp': await sheet.webp().toBuffer(),
    'logo.gif': await sheet.gif().toBuffer(),
    'photograph.jpg': photograph,
    'wide-gamut.png': await sheet.withIccProfile('p3').png().toBuffer(),
  }
  for (const [name, bytes] of Object.entries(uploads)) {
    const saved = await saveUserLogoUpload(name, bytes)
    assert.ok(saved.ok, name)
    const { data, info } = await sharp(read(saved.fileName)).raw().toBuffer({ resolveWithObject: true })
    // White has a high green value and the red square next to none, so green tells them apart.
    const isRed = (x: number, y: number) => data[(y * info.width + x) * 3 + 1]! < 100
    const red = data[(200 * info.width + 200) * 3]!
    // The fill #d00 has a red value of 0xdd, or 221. JPEG may shift it a little, but wide-gamut
    // numbers copied without conversion would miss by more than 8.
    assert.ok(Math.abs(red - 0xdd) < 8, `${name}: ${red}`)
    assert.deepEqual([info.width, info.height], [1536, 768], name)
    // The scale is 1536 / 200 = 7.68, so the square of 60 ends near 461. Only the point near the
    // top left lies in it, which also shows that nothing was turned or mirrored.
    assert.deepEqual([isRed(200, 200), isRed(1300, 200), isRed(200, 700)], [true, false, false], name)
  }
})

/** Nobody has found out its one shape yet. */
function tangledDrawing(): string {
  // Slivers one unit wide run from the top to the bottom. The factors scatter their ends without
  // chance: number 1 goes from 919 to 729, number 2 from 838 to 458. They cross each other so
  // often that uniting them into one shape takes very long, and equally so in each run.
  const lines = Array.from(
    { length: 2_000 },
    (_, at) => `M${(at * 7919) % 1000} 0L${(at * 104_729) % 1000} 1000l1 0z`,
  )
  return svg(`<path d="${lines.join('')}"/><path fill="#ffffff" d="M0 0h9v9z"/>`)
}

test('a logo that would take minutes stays as it is', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const tangled = tangledDrawing()
  const flattened = flattenLogoInTime(tangled)
  // Gives the call a turn to set its timer before the clock is moved; setImmediate isn't mocked
  // and really runs.
  await nextTurn()
  t.mock.timers.tick(30_000)
  assert.equal(await flattened, tangled)
})

test('drawings that take for ever don’t hold up an honest one', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] })
  // The four slow drawings are asked for first, so the ring has to get its result in spite of
  // those ahead of it.
  const hostile = Array.from({ length: 4 }, () => flattenLogoInTime(tangledDrawing()))
  const honest = flattenLogoInTime(ring)
  for (const _ of hostile) {
    await nextTurn()
    t.mock.timers.tick(2000)
  }
  // Had a slow drawing settled before the ring, the race would give its text instead, and the
  // comparison would fail.
  const first = await Promise.race([honest, ...hostile])
  assert.equal(first, await honest)
  // Lets the time of the remaining drawings run out, so that none is still pending when the test
  // ends.
  t.mock.timers.tick(30_000)
  await Promise.all(hostile)
})

test('a drawing outlives the process that draws it', { skip: process.platform !== 'linux' }, async () => {
  // Linux lists the ids of the child processes here, separated by spaces; other systems have no
  // such file, hence the skip.
  const children = () => readFileSync(`/proc/${process.pid}/task/${process.pid}/children`, 'utf8').trim()
  const drawn = openDrawing({ svg: Buffer.from(ring) })
  // The drawing isn't awaited yet, because its process must be caught while it exists. SIGKILL
  // can't be handled by the child, so the result has to come about without it.
  while (!children()) await nextTurn()
  for (const id of children().split(' ')) process.kill(Number(id), 'SIGKILL')
  const { info } = await (await drawn).toBuffer({ resolveWithObject: true })
  assert.equal(info.width, 2 * info.height)
})

test('an SVG that is stored as UTF-16 says so', async () => {
  const bytes = Buffer.from(`\uFEFF${ring}`, 'utf16le')
  const error = 'This SVG file is stored as UTF-16. Save it as UTF-8 and try again.'
  assert.deepEqual(await saveUserLogoUpload('logo.svg', bytes), { ok: false, error })
  assert.deepEqual(await saveBrandLogoUpload('logo.svg', bytes), { ok: false, error })
  // These bytes are plain ASCII; the declared encoding alone gets the file refused, and the
  // message names it.
  const japanese = Buffer.from(`<?xml version="1.0" encoding="ISO-2022-JP"?>${ring}`)
  assert.deepEqual(await saveLogoVariantFile('logo.svg', japanese), {
    ok: false,
    error: error.replace('UTF-16', 'ISO-2022-JP'),
  })
})

test('variants are drawings only, flattened drawings pictures only', async () => {
  const earlier = new Set(readdirSync(getMediaDirectory()))
  const variant = await saveLogoVariantFile('a.svg', Buffer.from(ring))
  const flat = await flattenSvgToJpgInMedia(ring)
  assert.ok(variant.ok && flat.ok)
  assert.equal(read(variant.fileName).toString(), ring)
  // Exactly two new files may appear: the variant brings no JPG with it, and the flattened drawing
  // leaves no SVG behind.
  const added = readdirSync(getMediaDirectory()).filter((name) => !earlier.has(name))
  assert.deepEqual(added.toSorted(), [variant.fileName, flat.fileName].toSorted())
  assert.match(added.toSorted().join(), /^brand-logo-variant-\w+\.svg,flat-\w+\.jpg$/)
  assert.deepEqual(await flattenSvgToJpgInMedia(' '), { ok: false, error: 'Empty SVG content.' })
})

test('a frame that the drawing fills stays, and light marks ask for a dark ground', async () => {
  // The path touches all four edges, so there is nothing to trim and the text must come back
  // unchanged. The same goes for an SVG without content.
  const full = svg('<path fill="black" d="M0 0h200v100h-50v-50z"/>')
  assert.equal(await tightenSvgViewBox(full), full)
  assert.equal(await tightenSvgViewBox('<svg/>'), '<svg/>')
  const off = await tightenSvgViewBox(svg('<path fill="white" d="M150 60h40v20h-40z"/>'))
  assert.ok(Math.abs((readSvgAspect(off) ?? 0) - 2) < 0.1)

  // A white mark needs a dark ground, unless it fills the whole frame and so is a ground itself.
  // An empty drawing gets the light one.
  const cases = [
    ['<path fill="white" d="M9 9h40v40h-40z"/>', 'dark'],
    ['<path fill="black" d="M9 9h40v40h-40z"/>', 'light'],
    ['<path fill="white" d="M0 0h200v100h-200z"/>', 'light'],
    ['', 'light'],
  ] as const
  for (const [body, ground] of cases) assert.equal(await measureLogoGround(svg(body)), ground, body)
})
