/*
 * Times the export of a richly filled brand to a design file against preparing and zipping its
 * pictures directly. Logo, photos and patterns are stored before the window opens. A first export,
 * whose time is dropped, writes the file from which the bare side takes the drawn pictures. After
 * that both sides run in turn, and the quickest run of each is compared.
 */
import assert from 'node:assert/strict'
import { randomBytes } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { unzipSync, zipSync } from 'fflate'
import sharp from 'sharp'
import { RECORDING } from '#desktop/testing.ts'
import { BOOK_SAMPLES } from '#interface/dev/sample-books.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { createBrandPattern, selectBrandPatterns } from '#main/brands/generation/pattern-versions.ts'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { moodImage } from '../support/brands.ts'
import { report, timed } from './limits.ts'

const ROUNDS = 6
const PHOTOS = 12
/** Twice as large as the sheet shows them. */
const PHOTO_EDGE = 828

const { dataFolder, open, close } = await prepareStudio()
const [{ brand, logoSvg }] = BOOK_SAMPLES
const logo = await saveBrandLogoUpload('logo.svg', Buffer.from(logoSvg ?? ''))
if (!logo.ok) assert.fail(logo.error)
const photos: Buffer[] = []
for (let index = 0; index < PHOTOS; index += 1) {
  photos.push(await generatedPhoto())
  await writeGeneratedMediaFile(`photo-${index}.jpg`, photos[index]!)
}
const { id } = createBrand(brand)
updateBrand(id, {
  colors: brand.colors,
  fonts: brand.fonts,
  brandSummary: brand.brandSummary,
  language: brand.language,
  logoFileName: logo.fileName,
  logoSvgFileName: logo.logoSvgFileName,
  moodImages: photos.map((_, index) => moodImage(`${index}`, { fileName: `photo-${index}.jpg` })),
})
selectBrandPatterns(
  id,
  brand.patterns.slice(0, 2).map(({ recipe, name }) => createBrandPattern(id, recipe, name).id),
)
setBrandStatus(id, 'done')

const studio = await open()
const { page } = studio
await page.getByRole('link', { name: 'Brands', exact: true }).waitFor()
await page.evaluate((brandId) => (location.hash = `#/brands/${brandId}`), id)
const path = join(dataFolder, 'brand.fig')

await exportDesignSystem()
/**
 * A PNG begins with the byte 0x89, a JPEG with 0xFF. Only the PNG pictures are kept, because the
 * bare side prepares the photos from their originals.
 */
const drawn = Object.entries(unzipSync(readFileSync(path)))
  .filter(([name]) => name.startsWith('images/'))
  .map(([, bytes]) => bytes)
  .filter(([first]) => first === 0x89)
const times: [exports: number[], pictures: number[]] = [[], []]
for (let round = 0; round < ROUNDS; round += 1) {
  times[0].push(await exportDesignSystem())
  times[1].push(await timed(preparePictures))
}
await close()
report(
  'the design system of a full brand, from the chosen name to the file, against preparing and zipping its pictures',
  Math.min(...times[0]) / Math.min(...times[1]),
  1.5,
)

/** Four megapixels with the grain of a real photo. */
function generatedPhoto(): Promise<Buffer> {
  // Enlarging 800 by 600 random pixels 2.88 times gives 2304 by 1728, or 3,981,312 pixels, with
  // grain that spans several pixels instead of changing at each one.
  const [width, height] = [800, 600]
  const grain = sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } })
  return grain.resize(2304, 1728, { kernel: 'cubic' }).jpeg({ quality: 90 }).toBuffer()
}

/** The milliseconds between the dialog's answer and the finished file. */
async function exportDesignSystem(): Promise<number> {
  // The answer has to be ready before the click, since the export asks for the path on its own.
  studio.answerDialogs(path)
  await page.getByRole('button', { name: 'More actions' }).click()
  await page.getByRole('menuitem', { name: 'Export design system (.fig)' }).click()
  const sheet = page.locator('[data-figma-root]')
  // Both waits are needed: before the sheet appears it is already detached, so the second wait
  // alone would end at once.
  await sheet.waitFor({ state: 'attached' })
  await sheet.waitFor({ state: 'detached' })
  // The dialog is recorded when it is answered, and the file gets its name last.
  const { mtimeMs: chosenAt } = statSync(join(dataFolder, 'recording', RECORDING.dialogs))
  // Renaming a file moves its change time but not its modification time, so `ctimeMs` marks the
  // moment when the file got its final name.
  return statSync(path).ctimeMs - chosenAt
}

/** One after the other, as somebody without a studio would. */
async function preparePictures(): Promise<void> {
  const files: Record<string, Uint8Array> = {}
  // The number of files so far is the next name, `0`, `1`, `2` and so on, so no picture replaces
  // another.
  const keep = (bytes: Uint8Array) => (files[`${Object.keys(files).length}`] = bytes)
  for (const photo of photos) {
    // A photo of 2304 by 1728 becomes 828 by 621: the longer side meets the edge and the
    // proportions stay.
    const image = sharp(photo).autoOrient().resize(PHOTO_EDGE, PHOTO_EDGE, { fit: 'inside' })
    keep(await image.jpeg({ quality: 90 }).toBuffer())
  }
  for (const picture of drawn) keep(await sharp(picture).png().toBuffer())
  // Level 0 stores without compressing, as JPEG and PNG data would hardly shrink further.
  zipSync(files, { level: 0 })
}
