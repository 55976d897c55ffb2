/*
 * Runs images through transformImageOrThrow and its neighbours and checks size, orientation,
 * metadata and ground of the result by decoding it again. Options are tested on their own first,
 * as normalizeOptions either refuses them or brings them within limits. Most image tests start
 * from one small JPEG in memory; others write a file into the studio's folder to go through a path
 * or a library name.
 */
import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import {
  isDecodableImage,
  normalizeOptions,
  readMediaImageForModel,
  transformImageOrThrow,
  type ImageTransformOptions,
} from '#main/media/image-transforms.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
before(migrateAppSettings)
after(() => studio.close())

/**
 * Stored as 400 by 300, but orientation 6 asks for a quarter turn, so it is seen as 300 by 400.
 */
const sideways = await sharp({ create: { width: 400, height: 300, channels: 3, background: 'red' } })
  .withMetadata({ orientation: 6 })
  .jpeg()
  .toBuffer()

test('options outside the lists are refused, the box stays within its limits', () => {
  const options = { format: 'webp', quality: 85 } as const
  assert.throws(
    () => normalizeOptions({ ...options, quality: 90 as 85 }),
    /^Error: Unsupported image quality\.$/,
  )
  assert.throws(() => normalizeOptions({ ...options, format: 'gif' as 'png' }), /Unsupported image format\./)
  // The edge is held between 1 and 2048 and rounded down, so 99.9 gives 99. Without a value it is
  // 600, and a value given without thumb is ignored, as the last case shows.
  const boxes: [Partial<ImageTransformOptions>, number][] = [
    [{ thumb: true, thumbMaxDimension: 5000 }, 2048],
    [{ thumb: true, thumbMaxDimension: 0 }, 1],
    [{ thumb: true, thumbMaxDimension: 99.9 }, 99],
    [{ thumb: true }, 600],
    [{ thumbMaxDimension: 99 }, 600],
  ]
  for (const [given, edge] of boxes) {
    assert.equal(normalizeOptions({ ...options, ...given }).thumbMaxDimension, edge)
  }
})

test('images come out upright, fitted but never enlarged, without their metadata', async () => {
  // The upright picture is 300 by 400. A box of 200 halves it to 150 by 200, and a box of 900
  // leaves it alone because nothing is enlarged.
  const cases: [Partial<ImageTransformOptions>, number, number][] = [
    [{}, 300, 400],
    [{ thumb: true, thumbMaxDimension: 200 }, 150, 200],
    [{ thumb: true, thumbMaxDimension: 900 }, 300, 400],
  ]
  for (const format of ['jpg', 'png', 'webp'] as const) {
    for (const [options, width, height] of cases) {
      const input = { kind: 'buffer', buffer: sideways } as const
      const image = await transformImageOrThrow(input, { format, quality: 85, ...options })
      assert.deepEqual([image.width, image.height], [width, height])
      // The source size is the stored one, before the turn, unlike the width and height above.
      assert.deepEqual([image.sourceWidth, image.sourceHeight], [400, 300])
      const made = await sharp(image.buffer).metadata()
      assert.deepEqual(
        [made.width, made.height, made.orientation, made.exif],
        [width, height, undefined, undefined],
      )
    }
  }
})

test('a photo that only makes the decoder grumble is converted, half a photo is not', async () => {
  const photo = Buffer.from(sideways)
  // The bytes ff da begin the scan header of a JPEG. Two bytes of length follow, then the number
  // of components at offset 4 and two bytes for each. The first coefficient comes next and the
  // last one after it, so with three components it lies at offset 12.
  const scan = photo.lastIndexOf(Buffer.from([0xff, 0xda]))
  // Many phones write 0 for the last of 63 coefficients here.
  const lastCoefficient = scan + 6 + 2 * photo[scan + 4]!
  // Makes sure that the offset hits the right byte before it is overwritten.
  assert.equal(photo[lastCoefficient], 63)
  photo[lastCoefficient] = 0
  const convert = (buffer: Buffer) =>
    transformImageOrThrow({ kind: 'buffer', buffer }, { format: 'png', quality: 100 })
  assert.equal((await convert(photo)).width, 300)
  // Cut 60 bytes after the marker, the file still has its headers but hardly any picture data,
  // which must fail and not give a partly filled image.
  await assert.rejects(convert(photo.subarray(0, scan + 60)), /premature end/)
})

test('a transparent image gets the chosen ground as JPEG', async () => {
  // Red with an alpha of 0. Dropping the alpha without a ground would show the red; expected is
  // white by default or the colour that was asked for.
  const clear = await sharp({ create: { width: 8, height: 8, channels: 4, background: '#f000' } })
    .png()
    .toBuffer()
  for (const [background, level] of [
    [undefined, 255],
    ['#000000', 0],
  ] as const) {
    const input = { kind: 'buffer', buffer: clear } as const
    const { buffer } = await transformImageOrThrow(input, { format: 'jpg', quality: 100, background })
    assert.deepEqual([...(await sharp(buffer).raw().toBuffer()).subarray(0, 3)], [level, level, level])
  }
})

test('a file that changed under its name is read afresh', async () => {
  const path = join(studio.userData, 'a.png')
  // Both rounds write to the same path, so a result remembered by path alone would still report a
  // width of 10 in the second.
  for (const width of [10, 20]) {
    writeFileSync(path, await sharp(sideways).resize(width, 10).png().toBuffer())
    const image = await transformImageOrThrow({ kind: 'path', path }, { format: 'webp', quality: 75 })
    assert.equal(image.sourceWidth, width)
  }
  const folder = { kind: 'path', path: studio.userData } as const
  await assert.rejects(transformImageOrThrow(folder, { format: 'png', quality: 75 }), /source is not a file/)
})

test('a logo that holds a large picture can still be drawn', async () => {
  const path = join(studio.userData, 'logo.svg')
  // libxml2 by default refuses an attribute value above ten million characters, and this id is
  // just longer, as an embedded picture can be.
  const filling = 'x'.repeat(10_100_000)
  writeFileSync(
    path,
    `<svg xmlns="http://www.w3.org/2000/svg" width="4" height="3"><g id="${filling}"/></svg>`,
  )
  const { width } = await transformImageOrThrow({ kind: 'path', path }, { format: 'webp', quality: 75 })
  assert.equal(width, 4)
})

test('models get a small WebP of a library image', async () => {
  await writeGeneratedMediaFile('a.jpg', sideways)
  const { data, ...rest } = await readMediaImageForModel('a.jpg', 100)
  assert.deepEqual(rest, { mimeType: 'image/webp', sourceWidth: 400, sourceHeight: 300 })
  // The limit applies to the longer side of the upright picture, so 300 by 400 becomes 75 by 100.
  assert.equal((await sharp(data).metadata()).height, 100)
  await assert.rejects(readMediaImageForModel('../a.jpg'), /Invalid file name: \.\.\/a\.jpg/)
})

test('only images count as decodable', async () => {
  assert.equal(await isDecodableImage(sideways), true)
  // Upper case and an unfinished tag are enough here: an SVG is recognised by how its text begins,
  // not by drawing it.
  assert.equal(await isDecodableImage(Buffer.from('<?xml version="1.0"?><SVG>')), true)
  assert.equal(await isDecodableImage(Buffer.from('hello')), false)
})
