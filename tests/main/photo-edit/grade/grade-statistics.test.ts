/*
 * Checks the measurements of a photo that are sent along with a wish: its lightness, its colours
 * by band and its clipped pixels. Files of several kinds go through `measureLibraryImage`, while
 * the report is made from raw RGBA bytes, so its numbers can be worked out by hand.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import {
  bandWeights,
  describeGradeStats,
  measureGrade,
  measureLibraryImage,
} from '#main/photo-edit/grade/grade-statistics.ts'
import { openTestStudio } from '../../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateAppSettings()
mkdirSync(getMediaDirectory(), { recursive: true })

/**
 * Two decimals hide what JPEG compression and the conversion of colours change.
 */
const rounded = (values: readonly number[]) => values.map((value) => Math.round(value * 100) / 100)

test('a grey photo is measured the same from any kind of file', async () => {
  // Stored with three channels, with one and with 16 bits, the same grey must give the same
  // lightness of 0.6.
  const grey = { create: { width: 90, height: 300, channels: 3, background: '#808080' } } as const
  const files = {
    'colour.jpg': sharp(grey).jpeg(),
    'grey.jpg': sharp(grey).greyscale().jpeg(),
    'deep.png': sharp(grey).toColourspace('rgb16').png(),
  }
  for (const [name, image] of Object.entries(files)) {
    await image.toFile(join(getMediaDirectory(), name))
    const stats = await measureLibraryImage(name)
    assert.deepEqual(rounded(stats.tone), [0.6, 0.6, 0.6], name)
    assert.deepEqual([stats.colorful, stats.clipped], [0, [0, 0]], name)
  }
  await assert.rejects(measureLibraryImage('../secret.jpg'), {
    message: 'Pick a photo from the library first.',
  })
})

test('every hue belongs wholly to the bands around it', () => {
  for (let hue = 0; hue < 360; hue += 1) {
    const weights = bandWeights(hue)
    assert.ok(Math.abs(weights.reduce((sum, weight) => sum + weight, 0) - 1) < 1e-9, String(hue))
  }
  // Hue 0 lies between the last band and the first, so the weights have to wrap around. Hue 142 is
  // the centre of the fourth band, which gets all of it.
  assert.deepEqual(rounded(bandWeights(0)), [0.51, 0, 0, 0, 0, 0, 0, 0.49])
  assert.deepEqual(bandWeights(142), [0, 0, 0, 1, 0, 0, 0, 0])
})

test('the report tells what is there and leaves out what hardly is', () => {
  const pixel = (count: number, ...color: number[]) => Array.from({ length: count }, () => color).flat()
  // Alpha 128 counts and 127 doesn't, which leaves 200 pixels. Half are coloured and half are
  // white. The green one is the 100th from the dark end, after 29 blue and 70 red, and so gives
  // the median of 0.87. The 29 blue ones are shared between blue (22%) and purple (7%), and green
  // with its 1% isn't listed.
  const photo = new Uint8Array([
    ...pixel(70, 255, 0, 0, 255),
    ...pixel(29, 0, 0, 255, 128),
    ...pixel(1, 0, 255, 0, 255),
    ...pixel(100, 255, 255, 255, 255),
    // Nobody sees it.
    ...pixel(500, 0, 0, 0, 127),
  ])
  assert.equal(
    describeGradeStats(measureGrade(photo)),
    `Lightness (0 black, 1 white): darkest 2% at 0.45, median 0.87, brightest 2% at 1.00.
Mean colourfulness (OKLab chroma): 0.137; 50% of the pixels have a clear colour.
Those colourful pixels by colour, with each colour's mean chroma: red 69% (chroma 0.258), blue 22% (chroma 0.313), purple 7% (chroma 0.313).
Likely skin (a rough lightness and hue range that also catches wood or sand): about 0% of the picture.
Already clipped: 0% pure black, 50% pure white.`,
  )
  // The only pixel is fully transparent, so nothing is counted. The report must still hold numbers
  // and not NaN.
  assert.match(
    describeGradeStats(measureGrade(new Uint8Array(4))),
    /0\.00, median 0\.50.*\n.*\nThe photo is nearly colourless\./,
  )
})
