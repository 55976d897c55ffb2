/*
 * Makes thumbnails of one picture of 1200 × 900 and checks when the cache converts, when it reuses
 * and when it throws away. The created flag in a result tells a conversion from a reuse. Each test
 * starts with an emptied cache and a newly written source. A thumbnail is stored as two files, the
 * image and a .json note beside it, so one thumbnail counts as 2 files.
 */
import assert from 'node:assert/strict'
import { mkdirSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, beforeEach, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import {
  acquireThumbnailSlot,
  clearImageThumbnailCache,
  deleteImageThumbnailsForPath,
  getImageTransformCacheInfo,
  getOrCreateImageThumbnail,
  rebuildImageThumbnailCacheForDirectory,
  releaseThumbnailSlot,
  stableJson,
} from '#main/media/thumbnail-cache.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
const source = join(studio.userData, 'a.png')
const thumbs = join(studio.userData, 'image-cache', 'thumbs')
const png = await sharp({ create: { width: 1200, height: 900, channels: 3, background: 'red' } })
  .png()
  .toBuffer()

beforeEach(async () => {
  await clearImageThumbnailCache()
  writeFileSync(source, png)
})
after(() => studio.close())

const thumbnail = async (path = source) => {
  const result = await getOrCreateImageThumbnail({ kind: 'path', path })
  assert.ok(result.ok, JSON.stringify(result))
  return result.thumb
}

test('requests for one new thumbnail share a conversion, later ones find it', async () => {
  const [first, second] = await Promise.all([thumbnail(), thumbnail()])
  assert.deepEqual(first, second)
  // Both callers see created as true because they share one result. The sides are halved, from
  // 1200 × 900 to 600 × 450.
  assert.deepEqual([first.created, first.width, first.height, first.sourceWidth], [true, 600, 450, 1200])
  assert.deepEqual(await thumbnail(), { ...first, created: false })

  // Losing the note must not cost a conversion: the image is still good, so its details are found
  // again and created stays false.
  rmSync(`${first.fullPath}.json`)
  const rebuilt = await thumbnail()
  assert.deepEqual([rebuilt.created, rebuilt.width, rebuilt.size], [false, 600, first.size])
  assert.equal(readdirSync(thumbs).length, 2, 'the note beside the thumbnail is back')
})

test('a changed source and a broken thumbnail are made anew', async () => {
  const first = await thumbnail()
  // The pixels stay the same and only the time of change moves. That alone must lead to another
  // path, so the old thumbnail is no longer found.
  utimesSync(source, 1, 1)
  const touched = await thumbnail()
  assert.equal(touched.created, true)
  assert.notEqual(touched.fullPath, first.fullPath)

  // The damaged file lies exactly where the cache looks, so its mere existence must not be enough.
  writeFileSync(touched.fullPath, 'half')
  assert.equal((await thumbnail()).created, true)
})

test('conversions wait while two others run', async () => {
  // The test takes both slots itself, so the conversion has to queue and is still waiting after 50
  // ms. One release lets it through; the last one gives back the other slot, which later tests
  // need.
  await Promise.all([acquireThumbnailSlot(), acquireThumbnailSlot()])
  const waiting = thumbnail()
  assert.equal(await Promise.race([waiting, wait(50, 'nothing yet')]), 'nothing yet')
  releaseThumbnailSlot()
  assert.equal((await waiting).created, true)
  releaseThumbnailSlot()
})

test('the thumbnails of a file go with it', async () => {
  assert.deepEqual(await getImageTransformCacheInfo(), { ok: true, bytes: 0, fileCount: 0 })
  await thumbnail()
  const info = await getImageTransformCacheInfo()
  assert.ok(info.ok && info.fileCount === 2 && info.bytes > 0)
  await deleteImageThumbnailsForPath(source)
  assert.deepEqual(readdirSync(thumbs), [])
})

test('a rebuild counts what worked and what did not', async () => {
  const folder = join(studio.userData, 'media')
  mkdirSync(join(folder, 'folder.png'), { recursive: true })
  for (const name of ['a.png', 'b.PNG']) writeFileSync(join(folder, name), png)
  for (const name of ['corrupt.png', 'c.svg', 'notes.txt']) writeFileSync(join(folder, name), 'hello')
  const result = await rebuildImageThumbnailCacheForDirectory(folder)
  // The two good pictures and corrupt.png make the total of 3. The directory with a picture's
  // name, the SVG and the text file are not counted, and one failure doesn't turn the whole result
  // into an error.
  assert.deepEqual(result, { ok: true, total: 3, generated: 2, failed: 1 })
})

test('the order of keys does not matter to an identity', () => {
  // Keys are sorted at every depth, also for objects inside an array, so equal settings give equal
  // text.
  assert.equal(stableJson({ b: [{ d: 1, c: 0.1 }], a: null }), '{"a":null,"b":[{"c":0.1,"d":1}]}')
})
