import assert from 'node:assert/strict'
import { before, beforeEach, mock, test } from 'node:test'
import sharp from 'sharp'
import { setAdminModelEnabled } from '#main/core/maker/admin-models.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { listGeneratedImages } from '#main/generation/generation-board.ts'
import { mediaFileExists, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import {
  drawStyleSheet,
  referenceCap,
  type StyleSheetOrder,
  styleSheetModel,
} from '#main/styles/style-sheet-image.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'

const IMAGES = 'POST /api/v1/images'
const { openRouter } = await openBrandStudio()
/**
 * Twelve is more than the ten references that a request may carry, so the limit shows in the first
 * test.
 */
const SOURCES = Array.from({ length: 12 }, (_, index) => `source-${index}.png`)

before(async () => {
  const image = await sharp({ create: { width: 30, height: 30, channels: 3, background: '#7a3e48' } })
    .png()
    .toBuffer()
  for (const name of SOURCES) await writeGeneratedMediaFile(name, image)
})
beforeEach(() => {
  mock.method(console, 'error', () => {})
})

/**
 * Builds a valid order, in which a test replaces only what it is about.
 */
const order = (changes: Partial<StyleSheetOrder> = {}): StyleSheetOrder => ({
  prompt: 'A sheet',
  sourceFileNames: SOURCES,
  title: 'Style: Dusk',
  taskKey: 'style',
  namePrefix: 'style',
  telemetry: { source: 'style_sheet', features: 'refs,style' },
  ...changes,
})

test('a sheet is one square picture, drawn from as many sources as the model takes', async () => {
  const { fileName, modelId } = await drawStyleSheet(order())
  assert.match(fileName, /^style-\w+\.jpg$/)
  assert.ok(await mediaFileExists(fileName))
  const [request] = openRouter
    .requestsTo(IMAGES)
    .map(({ json }) => json as Record<string, string | unknown[]>)
  assert.deepEqual(
    [request?.['model'], request?.['aspect_ratio'], request?.['output_format']],
    [modelId, '1:1', 'jpeg'],
  )
  assert.equal(request?.['input_references']?.length, 10)
  // The newest image comes first. It is listed with the title as its prompt, so the long
  // instruction 'A sheet' does not appear there.
  const [shown] = listGeneratedImages().images
  assert.deepEqual(
    [shown?.fileName, shown?.recipeTitle, shown?.prompt],
    [fileName, 'Style: Dusk', 'Style: Dusk'],
  )
})

test('a model takes at least one source, and never more than a generation', () => {
  const cap = (references: unknown) => referenceCap({ supportedParameters: { input_references: references } })
  // The limit is held between 1 and 10 and rounded down: 0 becomes 1, 25 becomes 10 and 3.7
  // becomes 3. Without a stated maximum the full 10 apply.
  assert.deepEqual([{ max: 4 }, { max: 0 }, { max: 25 }, {}, { max: 3.7 }].map(cap), [4, 1, 10, 10, 3])
})

test('nothing is bought when a source is no picture of the library or no model can draw from it', async () => {
  await assert.rejects(drawStyleSheet(order({ sourceFileNames: ['../secret.png'] })), {
    message: 'Invalid reference file: ../secret.png',
  })
  // An answer can cost something and still hold no image, which has to end as an error and not as
  // an empty sheet.
  openRouter.answerOnce(IMAGES, { body: { data: [], usage: { cost: 0.01 } } })
  await assert.rejects(drawStyleSheet(order()), { message: 'No image returned.' })

  assert.equal(styleSheetModel()?.id, 'openai/gpt-image-2')
  setAdminModelEnabled('openai/gpt-image-2', false)
  // First in the catalogue, second in the tier.
  assert.equal(styleSheetModel()?.id, 'google/gemini-3.1-flash-image')
  // Empty parameters list no input_references, so no enabled model qualifies any longer.
  getDatabase().exec("UPDATE admin_models SET supported_parameters = '{}'")
  await assert.rejects(drawStyleSheet(order()), {
    message: 'No image model that accepts reference images is enabled.',
  })
  // The single request is the one that brought no image. The bad file name and the lack of a model
  // were both noticed before anything was sent.
  assert.equal(openRouter.requestsTo(IMAGES).length, 1)
})
