/*
 * Measures three steps of photo editing on large noise pictures: opening a photo, blending a drawn
 * result into an expanded canvas, and storing the edit. Each is set against the bare sharp work on
 * the same pictures, so the ratio shows what the studio adds to decoding, resizing and encoding.
 * During the blending, `askMeanwhile` also keeps sending small requests, to see whether the main
 * thread stays free. The three run one after another, so that none slows down another.
 */
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { compositeInThread } from '#main/photo-edit/compositing/compositing.ts'
import { openEdit } from '#main/photo-edit/edit-requests.ts'
import { expandPhotoEditBase, persistPhotoEditResult } from '#main/photo-edit/photo-edit-media.ts'
import { getPhotoEditHistory, migratePhotoEdits } from '#main/photo-edit/photo-edit-store.ts'
import type { LassoPoint, PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'
import { openTestStudio } from '../support/studio.ts'
import { ratioOfTimes, report } from './limits.ts'

const studio = openTestStudio()
migrateAppSettings()
migrateMediaTags()
migratePhotoEdits()

const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const
/** About as detailed as what a camera takes, or more with less blur. */
function photograph(width: number, height: number, blur = 4) {
  return sharp({ create: { width, height, channels: 3, background: '#000', noise } }).blur(blur)
}

async function measureOpening(): Promise<void> {
  const photo = await photograph(6120, 4080).jpeg({ quality: 90 }).toBuffer()
  await writeGeneratedMediaFile('photo.jpg', photo)
  const open = () => openEdit('photo.jpg')
  const decode = () => sharp(photo).raw().toBuffer()
  // Opened once before the clock runs, so what only the first opening has to do isn't measured.
  await open()
  report('opening a large photo against its bare decoding', await ratioOfTimes(5, open, decode), 1.5)
}

function lasso(centre: LassoPoint, group: number): PhotoEditRegion {
  const points = Array.from({ length: 400 }, (_, index): LassoPoint => {
    // The radius swings between 0.18 and 0.22 for a wavy edge, and the box below reaches 0.22 to
    // each side, so it holds every point. Around 0.3 the box spans 0.08 to 0.52 and around 0.7 it
    // spans 0.48 to 0.92, so the two regions' boxes overlap a little.
    const [angle, radius] = [(index / 400) * 2 * Math.PI, 0.2 + 0.02 * Math.sin(index / 5)]
    return [centre[0] + radius * Math.cos(angle), centre[1] + radius * Math.sin(angle)]
  })
  return { x: centre[0] - 0.22, y: centre[1] - 0.22, w: 0.44, h: 0.44, points, instruction: 'More', group }
}

async function measureCompositing(): Promise<void> {
  const frame = { x: 0.2, y: 0.2, w: 0.6, h: 0.6, fill: true }
  const photo = { buffer: await photograph(3672, 2448).png().toBuffer(), width: 3672, height: 2448 }
  const canvas = await expandPhotoEditBase(photo, frame)
  const drawn = await photograph(1536, 1024).png().toBuffer()
  const size = { width: canvas.width, height: canvas.height, fit: 'fill' } as const
  const regions = [lasso([0.3, 0.5], 0), lasso([0.7, 0.5], 1)]
  const composite = () => compositeInThread(canvas.buffer, drawn, regions, frame)
  const bare = async () => {
    await sharp(canvas.buffer).raw().toBuffer()
    // Raw pixels carry no header, so the size and channels have to be handed on for the encoding
    // in the next step.
    const stretched = await sharp(drawn).resize(size).raw().toBuffer({ resolveWithObject: true })
    await sharp(stretched.data, { raw: stretched.info }).png().toBuffer()
  }
  const waits = { composite: [] as number[], bare: [] as number[] }
  // Both sides run under the same small requests, so these weigh equally on the ratio. The waits
  // of all three rounds gather in one list for each side.
  const ratio = await ratioOfTimes(
    3,
    () => askMeanwhile(composite, waits.composite),
    () => askMeanwhile(bare, waits.bare),
  )
  report('blending a large canvas against decoding, stretching and encoding it', ratio, 2.5)
  report('a small request meanwhile', mean(waits.composite) / mean(waits.bare), 2)
}

async function measureStoring(): Promise<void> {
  const photo = await photograph(6000, 4000, 2).png().toBuffer()
  const drawn = await photograph(2496, 1664).png().toBuffer()
  const regions = [lasso([0.3, 0.5], 0), lasso([0.7, 0.5], 1)]
  const store = () => persistPhotoEditResult({ id: 'edit', regions, frame: null }, photo, drawn, 'png')
  const bare = async () => {
    await sharp(drawn).raw().toBuffer()
    // Decoded once and packed twice below, as PNG and as JPEG.
    const { data, info } = await sharp(photo).raw().toBuffer({ resolveWithObject: true })
    await sharp(data, { raw: info }).png().toBuffer()
    await sharp(data, { raw: info }).jpeg().toBuffer()
  }
  const ratio = await ratioOfTimes(3, store, bare)
  report('storing the edit of a large photo against decoding and packing both', ratio, 1.9)
}

/** Notes how long small requests take while the work goes on. */
async function askMeanwhile(work: () => Promise<unknown>, waits: number[]): Promise<void> {
  const end = new AbortController()
  // The loop runs up to its first pause before the work starts, so there is at least one wait to
  // average, however quick the work is.
  const asking = (async () => {
    while (!end.signal.aborted) {
      const askedAt = performance.now()
      // An undisturbed wait is about 5 ms plus the lookup. If the work blocks the thread for 30
      // ms, the timer fires late and the wait shows it.
      await new Promise((resolve) => setTimeout(resolve, 5))
      getPhotoEditHistory('nobody')
      waits.push(performance.now() - askedAt)
    }
  })()
  await work()
  // The loop looks at the signal only between asks, so the last ask is awaited and still noted.
  end.abort()
  await asking
}

/**
 * An empty list would give NaN.
 */
function mean(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length
}

try {
  await measureOpening()
  await measureCompositing()
  await measureStoring()
} finally {
  studio.close()
}
