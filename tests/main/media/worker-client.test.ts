import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setImmediate } from 'node:timers/promises'
import sharp, { type Sharp } from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { finishNativeTransparent, removeGeneratedBackground } from '#main/media/generated-transparency.ts'
import { resolveMediaFilePath, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { enqueue, removeBackground, stopWorker, upscaleImage } from '#main/media/worker-client.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { openTestStudio } from '../../support/studio.ts'
import { until } from '../../support/until.ts'

const studio = openTestStudio()
migrateAppSettings()
const hub = await startModelHub()
// The address of the hub must be in the environment before the first job asks for a model.
process.env['LUNET_LOCAL_MODELS'] = hub.setting
after(async () => {
  // The worker stops before the hub closes, so no job is left waiting for a download from a server
  // that has gone.
  stopWorker()
  await hub.close()
  studio.close()
})

/**
 * The subject covers x 200 to 299 and y 100 to 199 of the 400 by 300 picture; the pixels that the
 * tests probe follow from that.
 */
function scene(background: string, subject?: string): Sharp {
  const image = sharp({ create: { width: 400, height: 300, channels: 4, background } })
  if (!subject) return image
  const box = { create: { width: 100, height: 100, channels: 4, background: subject } } as const
  return image.composite([{ input: box, left: 200, top: 100 }])
}

/** Answers its path. */
async function stored(image: Sharp | Buffer): Promise<string> {
  // Each call overwrites the same file, so a picture must be dealt with before the next one is
  // stored.
  const path = join(studio.userData, 'generated')
  writeFileSync(path, Buffer.isBuffer(image) ? image : await image.toBuffer())
  return path
}

async function alphaAt(image: Buffer, x: number, y: number): Promise<number | undefined> {
  const { data, info } = await sharp(image).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  // Raw RGBA takes four bytes a pixel, row by row, with alpha as the last of them. An `x` beyond
  // the width would read from the next row instead of failing.
  return data[(y * info.width + x) * 4 + 3]
}

test('a library image is cut out and enlarged, its models downloaded on the way', async () => {
  await writeGeneratedMediaFile('house.jpg', await scene('#a0c8f0', '#a02010').jpeg().toBuffer())
  const cutout = await removeBackground('house.jpg', false, 'fine')
  assert.ok(cutout.ok && cutout.elapsedMs > 0)
  assert.equal(await alphaAt(cutout.data, 250, 150), 255)
  assert.equal(await alphaAt(cutout.data, 50, 50), 0)
  const source = await resolveMediaFilePath('house.jpg')
  const large = await upscaleImage(source.ok ? source.fullPath : '', 4)
  assert.deepEqual([large.width, large.height, large.format], [1600, 1200, 'jpeg'])
  assert.deepEqual(await removeBackground('../house.jpg', false, 'fine'), {
    ok: false,
    error: 'Invalid file name.',
  })
})

test('a job that fails does not hold up the next', async () => {
  const order: string[] = []
  const failing = enqueue(async () => {
    order.push('first')
    throw new Error('broken')
  })
  // This job is queued before the first has failed, so it shows that the queue goes on after a
  // rejection.
  const next = enqueue(async () => order.push('second'))
  await assert.rejects(failing, /broken/)
  await next
  assert.deepEqual(order, ['first', 'second'])
})

test('a cut-out comes before what is asked for after it', async () => {
  const order: string[] = []
  const cutout = removeBackground('house.jpg', false, 'fast').then(() => order.push('cut-out'))
  const next = enqueue(async () => {
    // The callback that notes the cut-out may need a few promise turns after its job has ended.
    // Waiting for `setImmediate` lets those run first, so the order shows the queue and not
    // chance.
    await setImmediate()
    order.push('next')
  })
  await Promise.all([cutout, next])
  assert.deepEqual(order, ['cut-out', 'next'])
})

test('a generated image loses its key colour', async () => {
  // The ground is slightly off pure green and goes through JPEG, so an exact comparison of colours
  // would not be enough to remove it.
  const image = await scene('#05fa08', '#a02010').jpeg().toBuffer()
  const cutout = await removeGeneratedBackground(await stored(image), 'green')
  const { width, height } = await sharp(cutout).metadata()
  assert.ok(width < 130 && height < 130, `${width}x${height}`)
  assert.equal(await alphaAt(cutout, 0, 0), 0)
  assert.equal(await alphaAt(cutout, 50, 50), 255)
  await assert.rejects(removeGeneratedBackground(await stored(Buffer.from('no image')), 'green'))
})

test('an image that should be transparent already is cropped, cut out after all, or refused', async () => {
  const sticker = await finishNativeTransparent(await stored(scene('#0000', '#a0201080').png()))
  const { width, height } = await sharp(sticker).metadata()
  // The subject is 100 pixels wide and high; cropping leaves 16 more in each direction. Its alpha
  // of hexadecimal 80 must survive as 128.
  assert.deepEqual([width, height], [116, 116])
  assert.equal(await alphaAt(sticker, 50, 50), 128)
  // With `false` the picture keeps its full width of 400, so nothing is cropped.
  const whole = await finishNativeTransparent(await stored(scene('#0000', '#a02010').png()), false)
  assert.equal((await sharp(whole).metadata()).width, 400)
  const painted = await finishNativeTransparent(await stored(scene('#ffffff', '#a02010').png()), false)
  assert.equal(await alphaAt(painted, 10, 10), 0)
  const refused: [Sharp, string][] = [
    [scene('#0000'), 'The model returned an empty transparent image.'],
    [scene('#ffffff'), 'The cut-out found no subject in the image.'],
  ]
  for (const [image, message] of refused) {
    await assert.rejects(finishNativeTransparent(await stored(image.png())), { message })
  }
})

test('the end of the application ends a job that waits for its model, and those behind it', async () => {
  hub.hold('GET /matting.onnx')
  const cutouts = [1, 2].map(() => removeBackground('house.jpg', false, 'hair'))
  // Stopping only once the request has reached the hub makes sure that the first job is waiting
  // for its model and the second is queued behind it.
  await until(() => hub.requestsTo('GET /matting.onnx').length > 0)
  stopWorker()
  const stopped = { ok: false, error: 'Background removal worker stopped.' }
  assert.deepEqual(await Promise.all(cutouts), [stopped, stopped])
})
