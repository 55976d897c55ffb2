import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp, { type Sharp } from 'sharp'
import { brokenModel, mattingModel } from '#stand-ins/local-models.ts'
import { cutOut } from '#worker/cut-out.ts'

const folder = mkdtempSync(join(tmpdir(), 'lunet-cut-out-'))
after(() => rmSync(folder, { recursive: true, force: true }))

const modelPath = join(folder, 'matting.onnx')
writeFileSync(modelPath, mattingModel())

/**
 * Every call overwrites this one file, so calls must be awaited in turn. It has no extension,
 * which leaves the format to be told from the content.
 */
const sourcePath = join(folder, 'source')

/** A sky with a red box from 300,200 to 399,349. */
function boxInTheSky(): Sharp {
  const box = { create: { width: 100, height: 150, channels: 3, background: '#c03020' } } as const
  return sharp({ create: { width: 600, height: 450, channels: 3, background: '#90c0f0' } }).composite([
    { input: box, left: 300, top: 200 },
  ])
}

async function cutOutOf(image: Sharp | Buffer, { autoCrop = false, refine = false, model = modelPath } = {}) {
  // Buffers are written as they are, which lets a test choose the encoding or pass bytes that are
  // no image. Pipelines are stored as PNG.
  writeFileSync(sourcePath, Buffer.isBuffer(image) ? image : await image.png().toBuffer())
  const { png, width, height } = await cutOut(model, sourcePath, autoCrop, refine, null)
  const { data, info } = await sharp(png).raw().toBuffer({ resolveWithObject: true })
  // The reported size must be that of the PNG, and there must be four channels, as `pixel` counts
  // four bytes for each.
  assert.deepEqual([info.width, info.height, info.channels], [width, height, 4])
  return {
    width,
    height,
    // The first cut moves to the pixel's offset, the second takes its red, green, blue and alpha.
    pixel: (x: number, y: number) => [...data.subarray((y * width + x) * 4).subarray(0, 4)],
  }
}

test('the subject keeps its colours and its place, whatever way the image is stored', async () => {
  const upright = boxInTheSky()
  // The turned JPEG is stored as 450 by 600, and its orientation tag 6 asks for a quarter turn
  // clockwise. Only a reader that honours the tag gets back to 600 by 450 with the box in place.
  const stored: Record<string, Buffer> = {
    PNG: await upright.clone().png().toBuffer(),
    '16-bit PNG': await upright.clone().toColourspace('rgb16').png().toBuffer(),
    'CMYK JPEG': await upright.clone().toColourspace('cmyk').jpeg({ quality: 100 }).toBuffer(),
    'turned JPEG': await sharp(await upright.clone().png().toBuffer())
      .rotate(-90)
      .withMetadata({ orientation: 6 })
      .jpeg({ quality: 100 })
      .toBuffer(),
  }
  for (const [name, bytes] of Object.entries(stored)) {
    const { width, height, pixel } = await cutOutOf(bytes)
    assert.deepEqual([width, height], [600, 450], name)
    assert.equal(pixel(100, 100)[3], 0, name)
    // The middle of the box: 300 + 50 and 200 + 75.
    const [red, green, blue, alpha] = pixel(350, 275) as [number, number, number, number]
    assert.equal(alpha, 255, name)
    // The box is 192, 48, 32. JPEG and the way through CMYK shift colours a little, hence the
    // margin.
    assert.ok(
      Math.abs(red - 192) < 16 && Math.abs(green - 48) < 16 && Math.abs(blue - 32) < 16,
      `${name} ${red} ${green} ${blue}`,
    )
  }
  // Grey has lost the box's colour, so only the opacity is compared.
  const grey = await cutOutOf(await upright.clone().toColourspace('b-w').png().toBuffer())
  assert.equal(grey.pixel(100, 100)[3], 0)
  assert.equal(grey.pixel(350, 275)[3], 255)
})

test('a closer look keeps the subject in place and drops what lies outside it', async () => {
  const { pixel } = await cutOutOf(boxInTheSky(), { refine: true })
  assert.equal(pixel(100, 100)[3], 0)
  assert.deepEqual(pixel(350, 275), [192, 48, 32, 255])
  // Three pixels inside the box's top left corner, and in the next line six outside it. A mask put
  // back with an offset or at a wrong scale would fail one of them.
  assert.equal(pixel(303, 203)[3], 255)
  assert.equal(pixel(294, 194)[3], 0)
})

test('cropping leaves a little air around the subject; without one the whole frame stays', async () => {
  const cropped = await cutOutOf(boxInTheSky(), { autoCrop: true })
  // The box is 100 by 150, so about 8 pixels are expected on each side. The margin of 4 allows for
  // a mask edge that is not exact.
  assert.ok(Math.abs(cropped.width - 116) <= 4, String(cropped.width))
  assert.ok(Math.abs(cropped.height - 166) <= 4, String(cropped.height))
  // Plain sky holds no subject to crop to.
  const sky = sharp({ create: { width: 300, height: 200, channels: 3, background: '#90c0f0' } })
  const { width, height } = await cutOutOf(sky, { autoCrop: true })
  assert.deepEqual([width, height], [300, 200])
})

test('what was transparent stays so, and the network sees it on a backdrop that sets it off', async () => {
  // The `8` in `#fff8` is an alpha of 0x88, or 136, which the last assertion expects back
  // unchanged.
  const glass = { create: { width: 300, height: 200, channels: 4, background: '#fff8' } } as const
  const label = { create: { width: 100, height: 100, channels: 4, background: '#fff' } } as const
  const bottle = sharp({ create: { width: 600, height: 450, channels: 4, background: '#0000' } }).composite([
    { input: glass, left: 150, top: 100 },
    { input: label, left: 250, top: 150 },
  ])
  const { pixel } = await cutOutOf(bottle)
  assert.equal(pixel(20, 20)[3], 0)
  // This point lies in the opaque label, the one below in the glass alone: the label begins at
  // 250,150, the glass at 150,100.
  assert.deepEqual(pixel(300, 200), [255, 255, 255, 255])
  assert.equal(pixel(170, 120)[3], 136)
})

test('a wrong model file or source is a failure', async () => {
  const wrongPath = join(folder, 'wrong.onnx')
  writeFileSync(wrongPath, brokenModel())
  await assert.rejects(cutOutOf(boxInTheSky(), { model: wrongPath }), {
    message: 'Model returned no usable mask.',
  })
  // These bytes reach the worker untouched, so the failure comes from decoding the source and not
  // from the model, which is a working one here.
  await assert.rejects(cutOutOf(Buffer.from('no image')), /unsupported image format/)
})
