/*
 * Exports small pictures as a single converted image and as a zip, then reads the files back from
 * disk instead of relying on the returned result alone. The tests share one temporary folder,
 * which is removed at the end, so each of them writes under a path of its own.
 */
import assert from 'node:assert/strict'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import { exportConvertedImage, exportConvertedImagesZip } from '#main/media/media-exports.ts'

const folder = mkdtempSync(join(tmpdir(), 'lunet-test-'))
after(() => rmSync(folder, { recursive: true }))

/**
 * The colour is red with alpha 0, so a format without transparency has to put something behind it.
 * The width tells the pictures apart after conversion.
 */
const solid = (width: number) =>
  sharp({ create: { width, height: 9, channels: 4, background: '#f000' } })
    .png()
    .toBuffer()

test('an image is exported as asked, into a folder that may be new', async () => {
  const path = join(folder, 'new', 'one.jpg')
  const input = { kind: 'buffer', buffer: await solid(16) } as const
  const result = await exportConvertedImage(input, { format: 'jpg', quality: 85 }, path)
  const size = readFileSync(path).length
  assert.ok(result.ok)
  assert.deepEqual([result.exportedPath, result.image.width, result.image.size], [path, 16, size])
  // JPEG knows no transparency. The first pixel must be white, not the red that hides under the
  // zero alpha.
  assert.deepEqual([...(await sharp(path).raw().toBuffer()).subarray(0, 3)], [255, 255, 255])
})

test('an archive holds its images side by side, the later of two with one name', async () => {
  const path = join(folder, 'all.zip')
  // Folders are dropped and extensions become webp, so posts/a.png and a.jpg both end as a.webp.
  // The width of 30 checked below belongs to the later one.
  const images = [
    { name: 'posts/a.png', buffer: await solid(10) },
    { name: 'b.png', buffer: await solid(20) },
    { name: 'a.jpg', buffer: await solid(30) },
  ]
  const options = { format: 'webp', quality: 100 } as const
  assert.deepEqual(await exportConvertedImagesZip(images, options, path), { ok: true, exportedPath: path })

  const archive = readFileSync(path)
  const entries = unzipSync(archive)
  assert.deepEqual(Object.keys(entries), ['a.webp', 'b.webp'])
  assert.equal((await sharp(entries['a.webp']).metadata()).width, 30)
  // The bytes of the image appear unbroken in the zip, which they would not if the archive had
  // compressed them again.
  assert.ok(archive.includes(entries['a.webp']!), 'images are stored as they are')
})

test('one bad image fails the whole archive', async () => {
  const path = join(folder, 'bad.zip')
  const images = [
    { name: 'a.png', buffer: await solid(10) },
    { name: 'b.png', buffer: Buffer.from('hello') },
  ]
  const result = await exportConvertedImagesZip(images, { format: 'png', quality: 100 }, path)
  assert.equal(result.ok, false)
  assert.equal(existsSync(path), false)
  // The good first image must leave no partial archive behind either.
  assert.equal(
    readdirSync(folder).some((name) => name.endsWith('.part')),
    false,
  )
})
