/*
 * Makes thumbnails of 200 photos through the cache and compares the time with converting the same
 * files by sharp alone, as many at once as the cache allows itself. What the ratio shows above 1
 * is the cost of the cache's own work.
 */
import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import {
  clearImageThumbnailCache,
  getOrCreateImageThumbnail,
  THUMBNAIL_CONCURRENCY,
} from '#main/media/thumbnail-cache.ts'
import { openTestStudio } from '../support/studio.ts'
import { ratioOfTimes, report } from './limits.ts'

const studio = openTestStudio()
const folder = join(studio.userData, 'media')
mkdirSync(folder)
const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
const photo = await sharp({ create: { width: 2400, height: 1600, channels: 3, background: 'red', noise } })
  .blur(2)
  .jpeg()
  .toBuffer()
const paths = Array.from({ length: 200 }, (_, index) => join(folder, `${index}.jpg`))
for (const path of paths) writeFileSync(path, photo)

async function makeThumbnails(): Promise<void> {
  // Without an empty cache, later rounds would find the thumbnails of the first; the assertion
  // below checks that each was really made.
  await clearImageThumbnailCache()
  const results = await Promise.all(paths.map((path) => getOrCreateImageThumbnail({ kind: 'path', path })))
  assert.ok(results.every((result) => result.ok && result.thumb.created))
}

async function convertThem(): Promise<void> {
  // All workers draw from this one iterator, so each path is converted once, and a worker that is
  // done takes the next path left.
  const queue = paths.values()
  await Promise.all(
    Array.from({ length: THUMBNAIL_CONCURRENCY }, async () => {
      for (const path of queue) {
        const image = sharp(path, { failOn: 'warning' }).autoOrient()
        await image.resize(600, 600, { fit: 'inside' }).webp({ quality: 75, effort: 4 }).toBuffer()
      }
    }),
  )
}

const ratio = await ratioOfTimes(4, makeThumbnails, convertThem)
report('200 thumbnails against their bare conversion', ratio, 1.3)
studio.close()
