/*
 * Checks how pictures of social posts are sized, stored and reused. One studio, opened at load
 * time, serves all the tests, and its user data folder receives the thumbnails. Sizes are computed
 * straight from a sanitized layout, thumbnails are saved through the bridge and then pruned
 * directly, and reference pictures are made with sharp. A reference carries a key derived from its
 * layout, which ties the picture to that state of the post.
 */
import assert from 'node:assert/strict'
import { existsSync, mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import type { SocialFormatReference } from '#bridge/social-render.ts'
import { socialRenderSize } from '#main/media/social-raster.ts'
import {
  assertSocialFormatReference,
  prepareSocialFormatReference,
} from '#main/social/social-format-reference.ts'
import { pruneSocialThumbs } from '#main/social/social-thumbs.ts'
import { socialFormatReferenceKey } from '#shared/social/social-posts.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { openBridge } from '../../support/bridge.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)

const layoutOf = (format?: string) => sanitizeSocialTemplate({ id: 'post', format }, 'Hello', false)

test('a post is drawn in its format, neither too small to see nor too large to hold', () => {
  // The height follows the format's ratio, and both sides are held within bounds. Portrait at
  // width 10 is raised to 64, which gives 64 x 80; a square at 10,000 stops at 4096; the 320 x 50
  // banner at width 64 would be 10 high and gets 16.
  const cases: [format: string, width: number, size: [number, number]][] = [
    ['portrait', 1080, [1080, 1350]],
    ['landscape', 1200, [1200, 628]],
    ['portrait', 10, [64, 80]],
    ['square', 10_000, [4096, 4096]],
    ['ad-320x50', 64, [64, 16]],
  ]
  for (const [format, width, size] of cases) {
    assert.deepEqual(Object.values(socialRenderSize(layoutOf(format), width)), size, `${format} ${width}`)
  }
})

test('thumbnails are kept under their hash, and only the newest of them', async () => {
  const { bridge } = openBridge()
  const folder = join(studio.userData, 'social-thumbs')
  const save = async (hash: string, bytes = 10) =>
    (await bridge.socialSaveThumb(hash, new Uint8Array(bytes))).ok
  assert.equal(await save('a'.repeat(64)), true)
  assert.ok(existsSync(join(folder, `${'a'.repeat(64)}.jpg`)))
  // An upper-case name, one of 31 characters and one that would climb out of the folder: the hash
  // becomes a file name, so its form is checked before anything is written.
  for (const refused of ['A'.repeat(32), 'a'.repeat(31), `../${'a'.repeat(32)}`]) {
    assert.equal(await save(refused), false, refused)
  }
  assert.equal(await save('b'.repeat(32), 2_000_001), false)

  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'notes.txt'), '')
  // Rising modification times give the files a definite age, which writing them in quick
  // succession would not. With the thumbnail saved above there are 2003 pictures; 2000 stay, so
  // indexes 0, 1 and 2 go and 3 is the oldest one left. The text file is not counted, hence 2001
  // entries.
  for (let index = 0; index < 2002; index += 1) {
    const path = join(folder, `${index.toString(16).padStart(32, '0')}.jpg`)
    writeFileSync(path, '')
    utimesSync(path, 1000 + index, 1000 + index)
  }
  await pruneSocialThumbs()
  const left = readdirSync(folder)
  assert.equal(left.length, 2001)
  assert.ok(left.includes('notes.txt'))
  assert.equal(left.includes(`${'2'.padStart(32, '0')}.jpg`), false)
  assert.ok(left.includes(`${'3'.padStart(32, '0')}.jpg`))
})

test('other formats are adapted from a picture of the first layout as it is now', async () => {
  const layout = layoutOf()
  const post = { formats: ['portrait', 'square'], layouts: { portrait: layout } }
  const draw = (width: number, height: number) =>
    sharp({ create: { width, height, channels: 3, background: 'teal' } })
  const reference = (data: Buffer): SocialFormatReference => ({
    format: 'portrait',
    layoutKey: socialFormatReferenceKey(layout),
    data,
  })
  const png = await draw(2160, 2700).png().toBuffer()
  const prepared = await prepareSocialFormatReference(reference(png), post)
  const { width, height } = await sharp(prepared?.data).metadata()
  assert.deepEqual([width, height], [1024, 1280])
  assert.equal(await prepareSocialFormatReference(undefined, post), null)

  // The reference still carries the key of the unedited layout, so changing the background alone
  // is enough to make it stale.
  const edited = { ...post, layouts: { portrait: { ...layout, background: 'accent' } } }
  assert.throws(() => assertSocialFormatReference(reference(png), edited), /^Error: The primary post changed/)
  assert.throws(() => assertSocialFormatReference(reference(Buffer.alloc(23)), post), /^Error: Invalid post/)
  // The first has the right type but a square shape, the second the right shape but the wrong
  // type; both end in the same message.
  for (const other of [draw(1080, 1080).png(), draw(1080, 1350).jpeg()]) {
    const wrong = prepareSocialFormatReference(reference(await other.toBuffer()), post)
    await assert.rejects(wrong, /must be a PNG of the primary format/)
  }
})
