import assert from 'node:assert/strict'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import type { UpscaleScale } from '#shared/media/upscale-recipe.ts'
import { brokenModel, upscalingModel } from '#stand-ins/local-models.ts'
import { getSession, runOnImage } from '#worker/sessions.ts'
import { keptSpan, tileStarts, upscale } from '#worker/upscale.ts'

const folder = mkdtempSync(join(tmpdir(), 'lunet-upscale-'))
after(() => rmSync(folder, { recursive: true, force: true }))

const modelPath = join(folder, 'upscale.onnx')
writeFileSync(modelPath, upscalingModel())

/**
 * Every call overwrites the same source file, so calls must be awaited one after another. The size
 * is read from the decoded bytes and compared with the reported one, so a wrong report fails in
 * whichever test made the call.
 */
async function upscaled(image: Buffer, scale: UpscaleScale, model = modelPath) {
  const sourcePath = join(folder, 'source')
  writeFileSync(sourcePath, image)
  const answer = await upscale(sourcePath, scale, () => getSession(model))
  const { data, info } = await sharp(answer.png).raw().toBuffer({ resolveWithObject: true })
  assert.deepEqual([info.width, info.height], [answer.width, answer.height])
  return { ...answer, pixels: data, channels: info.channels }
}

/** Colours and shapes that differ everywhere, so that a tile in the wrong place is seen. */
async function picture(width: number, height: number): Promise<Buffer> {
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
  return sharp({ create: { width, height, channels: 3, background: '#000', noise } })
    .blur(3)
    .png()
    .toBuffer()
}

test('tiles join without a seam: the result is that of the whole image at once', async () => {
  const source = await picture(300, 200)
  const rgb = await sharp(source).raw().toBuffer()
  // With an alpha channel the result is a PNG, which changes nothing.
  const { pixels, width } = await upscaled(await sharp(source).ensureAlpha().png().toBuffer(), 4)
  const planes = new Float32Array(rgb.length)
  const count = 300 * 200
  // Interleaved bytes become one plane per channel, scaled to 0..1. Byte 4 is the green of pixel
  // 1, so it lands at 1 * 60000 + 1 = 60001.
  rgb.forEach((value, at) => (planes[(at % 3) * count + Math.floor(at / 3)] = value / 255))
  const whole = await runOnImage(await getSession(modelPath), planes, 300, 200)
  let worst = 0
  for (let y = 0; y < 200 * 4; y += 1) {
    for (let x = 0; x < width; x += 1) {
      for (let channel = 0; channel < 3; channel += 1) {
        // The layouts differ: the reference holds planes of count * 16 samples, 4 times as many
        // each way, while the decoded result has four interleaved bytes per pixel, of which alpha
        // is skipped.
        const expected = whole![channel * count * 16 + y * width + x]! * 255
        worst = Math.max(worst, Math.abs(pixels[(y * width + x) * 4 + channel]! - expected))
      }
    }
  }
  assert.ok(worst <= 1, String(worst))
})

test('neighbouring tiles meet in the middle of their overlap', () => {
  assert.deepEqual(tileStarts(100, 192), [0])
  assert.deepEqual(keptSpan([0], 0, 100), { from: 0, to: 100 })
  const starts = tileStarts(500, 192)
  // The last start is 500 - 192 = 308, so the final tile ends exactly at the edge and overlaps
  // more than the others. Tiles 160 and 308 share 308 to 352, whose middle 330 is 170 in one and
  // 22 in the other.
  assert.deepEqual(starts, [0, 160, 308])
  assert.deepEqual(
    starts.map((_, index) => keptSpan(starts, index, 192)),
    [
      { from: 0, to: 176 },
      { from: 16, to: 170 },
      { from: 22, to: 192 },
    ],
  )
})

test('sizes, formats and orientation of the result', async () => {
  const small = await picture(100, 80)
  const double = await upscaled(small, 2)
  assert.deepEqual([double.width, double.height, double.format], [200, 160, 'jpeg'])
  // Orientation 6 means a quarter turn, so the stored 100 by 80 is shown as 80 by 100 and gives
  // 320 by 400.
  const lying = await sharp(small).withMetadata({ orientation: 6 }).jpeg().toBuffer()
  const upright = await upscaled(lying, 4)
  assert.deepEqual([upright.width, upright.height], [320, 400])
  const grey = await upscaled(await sharp(small).toColourspace('b-w').png().toBuffer(), 4)
  assert.deepEqual([grey.width, grey.height], [400, 320])
})

test('transparency is enlarged beside the colours', async () => {
  const dot = { create: { width: 60, height: 40, channels: 4, background: '#20a0e0' } } as const
  const sticker = await sharp({ create: { width: 250, height: 200, channels: 4, background: '#0000' } })
    .composite([{ input: dot, left: 150, top: 20 }])
    .png()
    .toBuffer()
  for (const scale of [2, 4] as const) {
    const { pixels, width, channels, format } = await upscaled(sticker, scale)
    // Takes source coordinates, so the same points serve both scales: (180, 40) lies inside the
    // dot, (20, 40) outside it. The stride of 4 relies on the channel check that runs before the
    // first call.
    const pixel = (x: number, y: number) => [
      ...pixels.subarray((y * scale * width + x * scale) * 4).subarray(0, 4),
    ]
    assert.deepEqual([channels, format], [4, 'png'])
    assert.deepEqual(pixel(180, 40), [32, 160, 224, 255])
    assert.equal(pixel(20, 40)[3], 0)
  }
})

test('what cannot be enlarged says why', async () => {
  const wrongPath = join(folder, 'wrong.onnx')
  writeFileSync(wrongPath, brokenModel())
  await assert.rejects(upscaled(await picture(40, 40), 4, wrongPath), {
    message: 'Model returned no usable image.',
  })
  // One pixel past the limit at ×4, since 2048 * 4 is exactly 8192; at ×2 the same image gives
  // 4098 and passes.
  const long = await sharp({ create: { width: 30, height: 2049, channels: 3, background: '#fff' } })
    .png()
    .toBuffer()
  await assert.rejects(upscaled(long, 4), {
    message: 'The result would be 8196 px wide, over the 8192 px limit. Pick ×2 or a smaller image.',
  })
  assert.equal((await upscaled(long, 2)).height, 4098)
})
