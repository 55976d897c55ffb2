import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp, { type Color, type Sharp } from 'sharp'
import { encodeReference, referencePartsForOpenRouter } from '#main/media/model-references.ts'
import { extractOpenRouterImageUrl } from '#main/spending/openrouter/image-answers.ts'
import {
  buildImagesRequestBody,
  callOpenRouterImageGeneration,
  type ImageGenerationOptions,
} from '#main/spending/openrouter/openrouter-images.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../../../support/spending.ts'

const { openRouter, userData, close } = await openSpendingStudio()
after(close)

const OPTIONS: ImageGenerationOptions = {
  apiKey: STAND_IN_KEY,
  model: 'a/b',
  prompt: 'A cat',
  aspectRatio: '3:2',
  outputFormat: 'jpg',
  supportedParameters: null,
}

test('a model is sent only what it lists', () => {
  // Each case is laid over OPTIONS, whose null list means that no optional parameter is sent. The
  // wanted 3:2 is 1.5, a factor of 1.125 from 4:3 and about 1.19 from 16:9, so 4:3 is chosen. The
  // quality 'max' is dropped because only 'high' is listed, whereas a transparent background is
  // sent although the list does not mention it. The option 'jpg' goes out as 'jpeg'.
  const cases: [options: Partial<ImageGenerationOptions>, sent: Record<string, unknown>][] = [
    [{ resolution: '2K', quality: 'high' }, {}],
    [{ supportedParameters: { aspect_ratio: { values: ['1:1', '16:9', '4:3'] } } }, { aspect_ratio: '4:3' }],
    [
      { aspectRatio: 'auto', supportedParameters: { aspect_ratio: { values: ['16:9', '4:5'] } } },
      { aspect_ratio: '4:5' },
    ],
    [{ supportedParameters: { aspect_ratio: { values: ['auto'] } } }, { aspect_ratio: 'auto' }],
    [
      {
        resolution: '2K',
        quality: 'max',
        transparentBackground: true,
        supportedParameters: {
          resolution: { values: ['2K'] },
          quality: { values: ['high'] },
          output_format: { values: ['jpeg'] },
        },
      },
      { resolution: '2K', output_format: 'jpeg', background: 'transparent' },
    ],
    [{ supportedParameters: { output_format: { values: ['webp'] } } }, {}],
  ]
  for (const [options, sent] of cases) {
    assert.deepEqual(buildImagesRequestBody({ ...OPTIONS, ...options }), {
      model: 'a/b',
      prompt: 'A cat',
      ...sent,
    })
  }
  // A list with only webp left the format out, but one with only png is refused before any
  // request, and the message names the formats that are supported.
  assert.throws(
    () => buildImagesRequestBody({ ...OPTIONS, supportedParameters: { output_format: { values: ['png'] } } }),
    /a\/b does not support jpeg output\. Supported formats: png\./,
  )
})

test('a shape that is too small is asked for once more in the next resolution', async () => {
  const tooSmall = { status: 400, body: { error: { message: 'Use a larger resolution' } } }
  // The values are what the model lists, and the next resolution is taken from them: from 1K the
  // repeat goes straight to 4K.
  const ask = (resolution: string, values: string[]) =>
    callOpenRouterImageGeneration({ ...OPTIONS, resolution, supportedParameters: { resolution: { values } } })
  const sent = () =>
    openRouter
      .requestsTo('POST /api/v1/images')
      .map(({ json }) => (json as { resolution?: string }).resolution)

  openRouter.answerOnce('POST /api/v1/images', tooSmall)
  const { data } = await ask('1K', ['1K', '4K'])
  assert.match(extractOpenRouterImageUrl(data) ?? '', /^data:image\/png;base64,/)
  openRouter.answerOnce('POST /api/v1/images', tooSmall)
  openRouter.answerOnce('POST /api/v1/images', tooSmall)
  await assert.rejects(ask('4K', ['1K', '4K']), /^OpenRouterRequestError: a\/b: Use a larger resolution$/)
  // The first call sent 1K and then 4K. The second began at the highest listed value, so its
  // repeat left the resolution out, and after that no third request followed.
  assert.deepEqual(sent(), ['1K', '4K', '4K', undefined])
})

test('a failure tells the model and what the service said', async () => {
  // The body is plain text here, not JSON. It is trimmed and put behind the model's id, and the
  // status is kept on the error; an empty body gets a placeholder, so that the message never ends
  // in nothing.
  openRouter.answerOnce('POST /api/v1/images', { status: 502, body: ' Bad gateway ' })
  await assert.rejects(callOpenRouterImageGeneration(OPTIONS), { message: 'a/b: Bad gateway', status: 502 })
  openRouter.answerOnce('POST /api/v1/images', { status: 502, body: '' })
  await assert.rejects(callOpenRouterImageGeneration(OPTIONS), { message: 'a/b: (empty body)' })
})

test('a reference is called what it is, whatever its file is named', async () => {
  const picture = sharp({ create: { width: 30, height: 20, channels: 3, background: 'teal' } })
  const types = []
  for (const format of ['jpeg', 'png', 'webp', 'gif'] as const) {
    // Every extension is wrong on purpose: the PNG is called .jpg and the others .png. The type in
    // the data URL can therefore only come from the content.
    const path = join(userData, `from-the-web-${format}.${format === 'png' ? 'jpg' : 'png'}`)
    writeFileSync(path, await picture.toFormat(format).toBuffer())
    const [part] = await referencePartsForOpenRouter([path])
    types.push(part?.image_url.url.split(';')[0])
  }
  assert.deepEqual(types, ['data:image/jpeg', 'data:image/png', 'data:image/webp', 'data:image/gif'])
})

test('references reach the model upright, opaque and not too large', async () => {
  const file = async (name: string, image: Sharp | string) => {
    const path = join(userData, name)
    writeFileSync(path, typeof image === 'string' ? image : await image.toBuffer())
    return path
  }
  const blank = (width: number, height: number, background: Color) =>
    sharp({ create: { width, height, channels: 4, background } })
  // The circle fills the left half and leaves the corner transparent, so the corner pixel shows
  // which background was put behind it.
  const mark = (color: string) =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><circle cx="10" cy="10" r="8" fill="${color}"/></svg>`
  // Encodes a file as a reference and decodes the result again. The first raw byte is the first
  // channel of the top left pixel, and above 128 it counts as light.
  const corner = async (path: string) => {
    const { data, mimeType } = await encodeReference(path)
    const { data: pixels, info } = await sharp(data).raw().toBuffer({ resolveWithObject: true })
    return { mimeType, width: info.width, height: info.height, light: (pixels[0] ?? 0) > 128 }
  }

  // This PNG has an alpha channel but is fully opaque, so it stays a PNG in its own size.
  const opaque = await file('opaque.png', blank(30, 20, '#ff0000').png())
  assert.deepEqual(await corner(opaque), { mimeType: 'image/png', width: 30, height: 20, light: true })
  // Orientation 6 means a quarter turn, so 30 by 20 must arrive as 20 by 30, with the turn applied
  // to the pixels.
  const turned = sharp(await blank(30, 20, '#ff0000').jpeg().toBuffer()).withMetadata({ orientation: 6 })
  assert.deepEqual(await corner(await file('portrait.jpg', turned)), {
    mimeType: 'image/jpeg',
    width: 20,
    height: 30,
    light: true,
  })
  const jpeg = { mimeType: 'image/jpeg', width: 1536, height: 768 }
  // A dark mark gets a light background and a white mark a dark one; otherwise the drawing would
  // vanish once the transparency is gone.
  assert.deepEqual(await corner(await file('black.svg', mark('#000'))), { ...jpeg, light: true })
  assert.deepEqual(await corner(await file('white.svg', mark('#fff'))), { ...jpeg, light: false })
  // The viewBox keeps the drawing the same while the stated size grows. The result is again 1536
  // by 768, so vector files are drawn to a fixed long side, whether they state 40 or 9000.
  const huge = mark('#000').replace(
    'width="40" height="20"',
    'width="9000" height="4500" viewBox="0 0 40 20"',
  )
  assert.deepEqual(await corner(await file('huge.svg', huge)), { ...jpeg, light: true })

  // An alpha of 249 out of 255 is hardly visible but still counts as transparent, so the file is
  // flattened to JPEG.
  const faint = await file('faint.png', blank(30, 20, { r: 0, g: 0, b: 0, alpha: 249 / 255 }).png())
  assert.equal((await corner(faint)).mimeType, 'image/jpeg')
  // Noise compresses badly, which makes the file large. Turned upright it is 1500 by 3000, and it
  // is scaled to a long side of 2048, which gives 1024 by 2048. The brightness of the corner is
  // random and is left out of the comparison.
  const noise = sharp({
    create: {
      width: 3000,
      height: 1500,
      channels: 3,
      noise: { type: 'gaussian', mean: 128, sigma: 60 },
      background: '#fff',
    },
  })
  const photo = await file('photo.jpg', noise.withMetadata({ orientation: 6 }).jpeg({ quality: 98 }))
  const { light: _noise, ...sent } = await corner(photo)
  assert.deepEqual(sent, { mimeType: 'image/jpeg', width: 1024, height: 2048 })
})
