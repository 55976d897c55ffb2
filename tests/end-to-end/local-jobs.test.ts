/*
 * Runs the bundled cutout and upscale recipes in the installed studio on a drawn picture, and has
 * a vector logo turned into pixels. The picture is a plain house on a plain sky, so its size and
 * one pixel of each colour tell whether a result is right. Jobs are started through the bridge,
 * followed by their records until they are done, and their files are then read from the media
 * folder.
 */
import assert from 'node:assert/strict'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { until } from '../support/until.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { dataFolder, open, close } = await prepareStudio()
after(close)
const media = join(dataFolder, 'media')
mkdirSync(media)
const house = { create: { width: 100, height: 100, channels: 3, background: '#a02010' } } as const
// The house covers 200 to 299 across and 100 to 199 down, so its centre lies near 250, 150.
await sharp({ create: { width: 400, height: 300, channels: 3, background: '#a0c8f0' } })
  .composite([{ input: house, left: 200, top: 100 }])
  .toFile(join(media, 'house.png'))
const { page } = await open()

test('the installed studio cuts out and enlarges an image on this computer', async () => {
  const jobs = await page.evaluate(async () => {
    const { startCutout, startUpscale } = window.appBridge
    const source = { fileName: 'house.png', recipeId: 'bundled-upscale' }
    return [
      await startCutout({ ...source, recipeId: 'bundled-cutout-board' }),
      await startUpscale({ ...source, scale: 2 }),
      await startUpscale({ ...source, scale: 4 }),
    ]
  })
  const looks = []
  // A refused job passes its error on in place of an id, so that the failed lookup names it in its
  // message.
  for (const job of jobs) looks.push(await lookAt(await finishedFile(job.ok ? job.jobId : job.error)))
  // The cutout keeps the size and the colour of the sky but makes it fully transparent, as the
  // last two digits show. Enlarging leaves both opaque.
  assert.deepEqual(looks, [
    { size: '400x300', house: '#a02010ff', sky: '#a0c8f000' },
    { size: '800x600', house: '#a02010ff', sky: '#a0c8f0ff' },
    { size: '1600x1200', house: '#a02010ff', sky: '#a0c8f0ff' },
  ])
  await page.getByRole('img', { name: 'Generated image' }).waitFor()
})

test('the installed studio draws a logo for the models', async () => {
  const logo = await page.evaluate(async () => {
    const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 1"><path d="M0 0h1v1h-1z"/></svg>'
    return window.appBridge.saveLogoFile('logo.svg', new TextEncoder().encode(svg))
  })
  const { width, height } = await sharp(join(media, logo.ok ? logo.fileName : logo.error)).metadata()
  // The view box is twice as wide as high, and the drawn logo keeps that ratio.
  assert.deepEqual([width, height], [1536, 768])
})

async function finishedFile(jobId: string): Promise<string> {
  const readRecord = async () => {
    const found = await page.evaluate((id) => window.appBridge.getGeneration(id), jobId)
    return found.ok ? found.image : assert.fail(`${jobId}: ${found.error}`)
  }
  await until(async () => (await readRecord()).status !== 'processing')
  const { fileName, error } = await readRecord()
  // A job can end without a file, and the test then fails with the error from its record.
  return fileName ?? assert.fail(`${error}`)
}

async function lookAt(fileName: string): Promise<{ size: string; house: string; sky: string }> {
  const { data, info } = await sharp(join(media, fileName))
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  // Places are given as fractions, so they hit the same spot at any size. At 400 by 300, the house
  // at 0.625, 0.5 is column 250 of row 150, and its bytes start at (150 * 400 + 250) * 4 = 241000.
  const colorAt = (x: number, y: number) => {
    const start = (Math.round(y * info.height) * info.width + Math.round(x * info.width)) * 4
    return `#${data.subarray(start, start + 4).toString('hex')}`
  }
  return { size: `${info.width}x${info.height}`, house: colorAt(0.625, 0.5), sky: colorAt(0.1, 0.1) }
}
