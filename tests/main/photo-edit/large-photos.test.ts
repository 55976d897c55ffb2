/*
 * Stores an edit of two very large photos and compares the quarter farthest from the mark with the
 * same quarter of the original. The first photo has to come back exactly, the second is stored as
 * a JPEG and may differ slightly.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { persistPhotoEditResult, photoEditMediaPath } from '#main/photo-edit/photo-edit-media.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateAppSettings()
migrateMediaTags()

const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const
/**
 * The mark is in the top left corner, and the area compared below starts at the centre, so nothing
 * of the edit may reach it.
 */
const corner = { x: 0, y: 0, w: 0.1, h: 0.1, instruction: 'Lighter', group: 0 }

// So rich in detail that a plain PNG of either is too large to be stored.
for (const { name, width, height, ext, most } of [
  { name: 'exactly, as a PNG', width: 4000, height: 3000, ext: 'png', most: 0 },
  { name: 'in all its colours, where only a JPEG fits', width: 4200, height: 3200, ext: 'jpg', most: 0.5 },
]) {
  test(`far from the marks an edited photo is as it was: ${name}`, async () => {
    const details = sharp({ create: { width, height, channels: 3, background: '#000', noise } }).blur(1)
    const photo = await details.png({ compressionLevel: 1 }).toBuffer()
    // The answer is much smaller than the photo, 600 x 450 for the first, and plain white. If it
    // were used outside the mark, the noise there would be gone.
    const drawn = await sharp({ create: { width: 600, height: 400, channels: 3, background: '#fff' } })
      .resize({ width: 600, height: Math.round((600 * height) / width), fit: 'fill' })
      .png()
      .toBuffer()
    const version = { id: `edit-${ext}`, regions: [corner], frame: null }
    const { fileName } = await persistPhotoEditResult(version, photo, drawn, 'png')
    assert.equal(fileName.split('.').at(-1), ext)

    const far = { left: width / 2, top: height / 2, width: width / 2, height: height / 2 }
    const [before, edited] = await Promise.all(
      [photo, await photoEditMediaPath(fileName)].map((image) => sharp(image).extract(far).raw().toBuffer()),
    )
    // A missing byte turns the sum into NaN, and NaN fails the comparison with `most`, so a
    // smaller result can't pass unnoticed.
    const difference = before?.reduce(
      (sum, value, index) => sum + Math.abs(value - (edited?.[index] ?? NaN)),
      0,
    )
    const mean = (difference ?? NaN) / (before?.length ?? NaN)
    assert.ok(mean <= most, `${mean}`)
  })
}
