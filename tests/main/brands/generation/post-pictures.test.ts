import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { createBrand } from '#main/brands/brand-store.ts'
import {
  renderBrandSocialImage,
  socialImageAspectsFor,
  socialImageReferenceCap,
} from '#main/brands/generation/post-pictures.ts'
import { listGeneratedImages } from '#main/generation/generation-board.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { stopWorker } from '#main/media/worker-client.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { DECISIONS_ROUTE, decisionAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'

const IMAGES = 'POST /api/v1/images'
const { openRouter } = await openBrandStudio()
const hub = await startModelHub()
process.env['LUNET_LOCAL_MODELS'] = hub.setting
after(() => {
  stopWorker()
  return hub.close()
})
const KEYED = 'google/gemini-3.1-flash-image'
const NATIVE = 'openai/gpt-image-2'

// The look in the second test names this file as a reference, so it must be in the media folder
// before any picture is ordered.
before(async () => {
  const face = sharp({ create: { width: 30, height: 30, channels: 3, background: '#7a3e48' } })
  await writeGeneratedMediaFile('face.png', await face.png().toBuffer())
})

const sent = () => openRouter.requestsTo(IMAGES).map(({ json }) => json as Record<string, string>)

test('a picture fills its format as nearly as its model can', () => {
  // The first entry is the closest match for the format, and the others are what to fall back on.
  // The second model has no 4:5 or 16:9, so its list starts with the square. Without a format the
  // first model gets 4:5, and without a model the short list applies.
  assert.deepEqual(socialImageAspectsFor(KEYED, 'widescreen'), ['16:9', '1:1', '3:2', '2:3'])
  assert.deepEqual(socialImageAspectsFor(KEYED), ['4:5', '1:1', '3:2', '2:3'])
  assert.deepEqual(socialImageAspectsFor(NATIVE, 'portrait'), ['1:1', '3:2', '2:3'])
  assert.deepEqual(socialImageAspectsFor(null, 'square'), ['1:1', '3:2', '2:3'])
  assert.equal(socialImageReferenceCap(KEYED), 14)
  assert.throws(() => socialImageAspectsFor('maker/unknown'), {
    message: 'That image model is not available.',
  })
})

test("a picture for a post is drawn in the brand's style and with the chosen look", async () => {
  const { id } = createBrand({ name: 'Salt' })
  const fileName = await renderBrandSocialImage({
    brandId: id,
    prompt: ' A loaf on a wall ',
    aspect: '4:5',
    modelId: KEYED,
    transparent: false,
    look: {
      layers: ['CHARACTER: Ida'],
      referenceFileNames: ['face.png'],
      colorHints: [],
      telemetryFeatures: ['character'],
    },
  })
  assert.match(fileName, /^post-\w+\.\w+$/)
  const [request] = sent()
  // The prompt is trimmed and comes first, the look's layer comes last, and at least one block for
  // the brand's style has to stand between them.
  assert.match(request?.['prompt'] ?? '', /^A loaf on a wall\n\n[^]+\n\nCHARACTER: Ida$/)
  assert.deepEqual([request?.['aspect_ratio'], request?.['input_references']?.length], ['4:5', 1])
  // The board shows the user's own words, not the long prompt that was sent to the model.
  const [shown] = listGeneratedImages().images
  assert.deepEqual(
    [shown?.fileName, shown?.prompt, shown?.recipeTitle],
    [fileName, 'A loaf on a wall', 'Brand: Salt'],
  )
})

test('a cut-out comes from the model itself or from a background that is removed', async () => {
  // The answer about the background colour waits on its route until it is asked for. The green in
  // the second prompt shows that the keyed model's picture used it.
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ key: { choice: 'green' } }))
  for (const modelId of [NATIVE, KEYED]) {
    const fileName = await renderBrandSocialImage({
      brandId: null,
      prompt: 'A pear',
      aspect: '1:1',
      modelId,
      transparent: true,
    })
    assert.match(fileName, /^cutout-post-\w+\.png$/)
    const { channels } = await sharp(`${getMediaDirectory()}/${fileName}`).stats()
    // The last channel is alpha. A minimum of 0 means that at least one pixel is fully
    // transparent, whichever way the cut-out was made.
    assert.equal(channels.at(-1)?.min, 0, modelId)
  }
  const [native, keyed] = sent()
  // Only the model with transparency of its own gets the background setting. The other one is told
  // about the green background in its prompt.
  assert.deepEqual([native?.['background'], keyed?.['background']], ['transparent', undefined])
  assert.match(keyed?.['prompt'] ?? '', /saturated green background/)
})

test('what is missing is said before anything is bought', async () => {
  // Each order below has a single thing missing, a brand or a reference file, and no request at
  // all may have gone out by then.
  const order = { brandId: null, prompt: 'A pear', aspect: '1:1', transparent: true }
  await assert.rejects(renderBrandSocialImage({ ...order, brandId: 'gone' }), { message: 'Brand not found.' })
  const look = { layers: [], referenceFileNames: ['gone.png'], colorHints: [], telemetryFeatures: [] }
  await assert.rejects(renderBrandSocialImage({ ...order, look }), {
    message: 'Reference image unavailable: gone.png',
  })
  assert.equal(openRouter.requests.length, 0)
})
