/*
 * Checks which directory serves as media folder, which names and contents may enter it, how a file
 * is replaced and where a name may lead. The tests share one studio and lean on its earlier state:
 * x.png from the second test is looked up later, and secret.png serves at the end as a file where
 * a folder is wanted. The constant for the folder holds the default directory, so a test that
 * chooses another one has to set it back.
 */
import assert from 'node:assert/strict'
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { toBuffer } from '#main/media/encode-for-library.ts'
import {
  deleteSvgMaster,
  fitToMediaLimit,
  getDefaultMediaDirectory,
  getMediaDirectory,
  getSvgMasterDirectory,
  isFolderWritable,
  mediaFileExists,
  resolveMediaFilePath,
  resolveSvgMasterPath,
  setMediaDirectory,
  writeGeneratedMediaFile,
} from '#main/media/media-folder.ts'
import { migrateMediaTags, readMediaTags, writeMediaTags } from '#main/media/media-tags.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
const png = await sharp({ create: { width: 4, height: 3, channels: 3, background: 'red' } })
  .png()
  .toBuffer()
const svg = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="4" height="4"/>')
const folder = getDefaultMediaDirectory()
before(() => {
  migrateAppSettings()
  migrateMediaTags()
})
after(() => studio.close())

test('the folder is the chosen one, or the default when nothing was chosen', () => {
  setMediaDirectory('/some/where ')
  // A space at the end is part of the path and is kept, while a choice made of spaces alone counts
  // as none.
  assert.equal(getMediaDirectory(), '/some/where ')
  setMediaDirectory('  ')
  assert.equal(getMediaDirectory(), join(studio.userData, 'media'))
})

test('a file lands inside the folder under a safe name, or not at all', async () => {
  // A valid PNG padded with zeros to one byte above the limit. Cut by that byte, it is the largest
  // file accepted.
  const tooLarge = Buffer.concat([png, Buffer.alloc(25_000_001 - png.length)])
  // 251 letters and the 4 characters of the extension make 255, the longest file name that common
  // file systems take.
  const longest = `${'z'.repeat(251)}.png`
  const cases: [string, Uint8Array, string | { error: string }][] = [
    ['my photo é.png', png, 'my_photo__.png'],
    ['../../x.png', png, 'x.png'],
    ['x.png', png, { error: 'A file with that name already exists.' }],
    ['logo.SVG', svg, 'logo.SVG'],
    [longest, png, longest],
    ['largest.png', tooLarge.subarray(0, 25_000_000), 'largest.png'],
    ['larger.png', tooLarge, { error: 'Images must be between 1 byte and 25 MB.' }],
    ['empty.png', Buffer.alloc(0), { error: 'Images must be between 1 byte and 25 MB.' }],
    ['photo.jpg', png, { error: 'The image content does not match its file extension.' }],
    [`${'a'.repeat(300)}.png`, png, { error: 'The file name is too long.' }],
    ['...', png, { error: 'Supported images: JPG, PNG, WebP, GIF and SVG.' }],
    ['notes.txt', png, { error: 'Supported images: JPG, PNG, WebP, GIF and SVG.' }],
  ]
  // The cases must run in turn, because the refusal of x.png needs the file that the case before
  // it wrote.
  for (const [name, bytes, expected] of cases) {
    const result = await writeGeneratedMediaFile(name, bytes)
    assert.deepEqual(
      result,
      typeof expected === 'string' ? { ok: true, fileName: expected } : { ok: false, ...expected },
    )
  }
  // The listing shows that refused writes leave nothing behind, not even a temporary file.
  assert.deepEqual(readdirSync(folder).toSorted(), [
    'largest.png',
    'logo.SVG',
    'my_photo__.png',
    'x.png',
    longest,
  ])
})

test('of several writers of one name at the same moment, one wins', async () => {
  const writers = Array.from({ length: 5 }, () => writeGeneratedMediaFile('race.png', png))
  const results = await Promise.all(writers)
  // All five start before any has finished, so looking for the name first and writing later could
  // let several through. The four losers must answer a failure and leave the winner's bytes alone.
  assert.equal(results.filter((result) => result.ok).length, 1)
  assert.deepEqual(readFileSync(join(folder, 'race.png')), png)
  assert.deepEqual(
    readdirSync(folder).filter((name) => name.startsWith('.')),
    [],
  )
})

test('overwriting replaces the file and forgets its tags, a refused one changes nothing', async () => {
  await writeGeneratedMediaFile('pose.png', png)
  writeMediaTags('pose.png', { colors: ['red'], subjects: ['man'], medium: null })
  // SVG bytes don't fit a .png name. That has to be noticed before the old picture or its tags are
  // touched.
  assert.equal((await writeGeneratedMediaFile('pose.png', svg, { overwrite: true })).ok, false)
  assert.deepEqual(readFileSync(join(folder, 'pose.png')), png)
  assert.equal(readMediaTags().has('pose.png'), true)

  const newer = await sharp(png).resize(2).png().toBuffer()
  assert.equal((await writeGeneratedMediaFile('pose.png', newer, { overwrite: true })).ok, true)
  assert.deepEqual(readFileSync(join(folder, 'pose.png')), newer)
  // The tags described the picture that was replaced, so they must not pass to the new one.
  assert.equal(readMediaTags().has('pose.png'), false)
})

test('a name resolves only to a place inside the folder', async () => {
  const outside = join(studio.userData, 'secret.png')
  writeFileSync(outside, png)
  // The link itself lies in the folder, so only following it reveals that it leads out.
  symlinkSync(outside, join(folder, 'link.png'))
  mkdirSync(join(folder, 'folder.png'))
  // The names cover a link leading out, a directory, a climb, a drive prefix, a hidden file, an
  // unsupported extension, a line break and a value that is no string.
  for (const name of [
    'link.png',
    'folder.png',
    '../secret.png',
    'c:x.png',
    '.hidden.png',
    'a.txt',
    'a\n.png',
    7,
  ]) {
    assert.deepEqual(await resolveMediaFilePath(name), { ok: false }, String(name))
  }
  // Resolving doesn't require the file to exist, so a free name gets its future path. Whether
  // something is there is a separate question.
  assert.deepEqual(await resolveMediaFilePath('new.png'), { ok: true, fullPath: join(folder, 'new.png') })
  assert.equal(await mediaFileExists('new.png'), false)
  assert.equal(await mediaFileExists('x.png'), true)
})

test('masters of logos lie in a real folder of their own', async () => {
  // A master must be an SVG, so this name is refused before the folder matters.
  assert.deepEqual(await resolveSvgMasterPath('a.png'), { ok: false })
  const masters = getSvgMasterDirectory()
  // With the masters' folder itself a link, even a valid name is refused. The place of that folder
  // depends on the media folder, so choosing a second one gives a real directory to go on with.
  symlinkSync(studio.userData, masters)
  assert.deepEqual(await resolveSvgMasterPath('a.svg'), { ok: false })
  setMediaDirectory(join(studio.userData, 'second'))
  mkdirSync(getSvgMasterDirectory(), { recursive: true })
  writeFileSync(join(getSvgMasterDirectory(), 'a.svg'), svg)
  await deleteSvgMaster('a.svg')
  assert.deepEqual(readdirSync(getSvgMasterDirectory()), [])
  setMediaDirectory('')
})

test('an image above the limit is squeezed under it, upright and with its transparency', async () => {
  const noise = {
    create: { width: 300, height: 200, channels: 3, background: 'red', noise: gaussian },
  } as const
  const photo = await sharp(noise).withMetadata({ orientation: 6 }).jpeg({ quality: 100 }).toBuffer()
  // A limit one byte below the photograph forces a new compression. The quarter turn is worked
  // into the pixels, so 300 × 200 becomes 200 × 300, and the extension jpeg comes back as jpg.
  const smaller = await fitToMediaLimit(photo, 'jpeg', photo.length - 1)
  assert.equal(smaller.ext, 'jpg')
  const { width, height } = await sharp(smaller.data).metadata()
  assert.deepEqual([width, height], [200, 300])

  const cutout = await sharp(noise).ensureAlpha(0.5).png().toBuffer()
  // WebP can compress with loss and still keep the half transparent pixels, which JPEG could not.
  const webp = await fitToMediaLimit(cutout, 'png', cutout.length - 1)
  assert.equal(webp.ext, 'webp')
  assert.equal((await sharp(webp.data).metadata()).hasAlpha, true)

  // A drawing is handed back untouched, even when it is above the limit.
  assert.deepEqual(await fitToMediaLimit(svg, 'svg', 1), { data: svg, ext: 'svg' })
  // No compression gets this photograph into 100 bytes, so giving up must be an error and not an
  // oversized result.
  await assert.rejects(fitToMediaLimit(photo, 'jpg', 100), /too large to save, even compressed/)
})
/**
 * The test above reads this inside its callback, which must not run before the constant is set.
 */
const gaussian = { type: 'gaussian', mean: 128, sigma: 60 } as const

test('bytes are taken in every form the bridge delivers', () => {
  const bytes = Uint8Array.of(1, 2, 3, 4)
  // Every form holds just 2 and 3. The first is a view into four bytes, so taking its whole
  // underlying buffer would wrongly bring 1 and 4 along.
  for (const data of [bytes.subarray(1, 3), bytes.slice(1, 3).buffer, [2, 3], Buffer.of(2, 3)]) {
    assert.deepEqual(toBuffer(data), Buffer.of(2, 3))
  }
  assert.throws(() => toBuffer('text'), /Invalid binary payload/)
  assert.throws(() => toBuffer(new ArrayBuffer(25_000_001)), /must not exceed 25 MB/)
})

test('a folder that cannot be written says so', async () => {
  // The check creates missing folders on the way, and whatever it does to try out writing leaves
  // no file behind.
  assert.deepEqual(await isFolderWritable(join(studio.userData, 'new', 'one')), { ok: true })
  assert.deepEqual(readdirSync(join(studio.userData, 'new', 'one')), [])
  // An earlier test wrote secret.png as a file, so no folder can be made below it. The answer is a
  // result, not an exception.
  assert.equal((await isFolderWritable(join(studio.userData, 'secret.png', 'x'))).ok, false)
})
