import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { before, beforeEach, mock, test } from 'node:test'
import sharp from 'sharp'
import { prependBrandMoodImages } from '#main/brands/brand-board.ts'
import { createBrand, deleteBrand, getBrand } from '#main/brands/brand-store.ts'
import { type Panel, runImagePanel } from '#main/brands/generation/image-panel.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import type { MoodImage } from '#shared/brands/brands.ts'
import type { Answer } from '#stand-ins/stand-in.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { moodImage } from '../../../support/brands.ts'
import { until } from '../../../support/until.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const { openRouter, userData } = await openBrandStudio()

/** Each reference is known by its colour, however it reaches the model. */
const COLORS = { logo: '#ff0000', product: '#00ff00', source: '#0000ff' }
// The file names match the names used as references below, so logo.png is plain red wherever it
// turns up.
before(async () => {
  for (const [name, background] of Object.entries(COLORS)) {
    const image = sharp({ create: { width: 40, height: 30, channels: 3, background } })
    await writeGeneratedMediaFile(`${name}.png`, await image.png().toBuffer())
  }
})
beforeEach(() => {
  getDatabase().exec('DELETE FROM generated_images')
  // Failures are provoked on purpose here, and their messages would clutter the test output.
  mock.method(console, 'error', () => {})
})

interface ImagesRequest {
  prompt: string
  aspect_ratio: string
  input_references?: { image_url: { url: string } }[]
}

const sent = () => openRouter.requestsTo(IMAGES_ROUTE).map(({ json }) => json as ImagesRequest)

/** What the model sees, in its order. */
function seenReferences({ input_references: references = [] }: ImagesRequest): Promise<string[]> {
  // Promise.all keeps the order of the request, on which the check of the reference numbers
  // depends.
  return Promise.all(
    references.map(async ({ image_url: { url } }) => {
      const { channels } = await sharp(Buffer.from(url.split(',')[1] ?? '', 'base64')).stats()
      // Each colour fills one channel, so a mean above 200 in channel 0 is the logo, in 1 the
      // product and in 2 the source. The threshold leaves room for re-encoding. If no channel
      // passes, findIndex gives -1 and the result is "?".
      return ['logo', 'product', 'source'][channels.findIndex(({ mean }) => mean > 200)] ?? '?'
    }),
  )
}

/**
 * Attempts that share a creation time are put in order by their number.
 */
const log = () =>
  getDatabase()
    .prepare('SELECT * FROM generated_images ORDER BY created_at, attempt')
    .all()
    .map(({ status, error, attempt, file_name: fileName }) => ({ status, error, attempt, fileName }))

/**
 * The return value of runImagePanel only tells whether a retry makes sense; everything else is
 * read from the brand. The image must therefore be on the board before the run. Changes are spread
 * last and can override any default, including the model.
 */
async function draw(changes: Partial<MoodImage> = {}, panel: Partial<Panel> = {}, illustrationLevel = 0) {
  const brand = createBrand({ name: 'Salt', illustrationLevel })
  const image = moodImage('one', {
    model: 'google/gemini-3.1-flash-image',
    status: 'processing',
    fileName: null,
    aspect: '3:2',
    ...changes,
  })
  prependBrandMoodImages(brand.id, [image])
  const { retryable } = await runImagePanel(
    { id: brand.id, name: 'Salt', styleLayer: 'BRAND STYLE LAYER' },
    { image, referenceFileNames: [], ...panel },
  )
  const [stored] = getBrand(brand.id)?.moodImages ?? []
  assert.ok(stored)
  return { stored, retryable }
}

test('a drawn picture stands in the library, on the board and in the log', async () => {
  const { stored } = await draw()
  const { status, error, referenceFileNames, telemetryFeatures, fileName } = stored
  assert.deepEqual([status, error, referenceFileNames, telemetryFeatures], ['completed', null, [], 'brand'])
  assert.match(fileName ?? '', /^brand-\w+\.\w+$/)
  // Opening the file proves that a readable picture stands behind the stored name.
  assert.equal((await sharp(join(getMediaDirectory(), fileName ?? '')).metadata()).width, 1024)
  assert.deepEqual(log(), [{ status: 'completed', error: null, attempt: 1, fileName }])
  const [request] = sent()
  // The picture's own prompt comes first, then a blank line and the style layer of the brand.
  assert.deepEqual([request?.prompt, request?.aspect_ratio], ['A quiet table\n\nBRAND STYLE LAYER', '3:2'])
})

test('every reference is told by the number under which the model sees it', async () => {
  const product = { productFileName: 'product.png' }
  // Each case holds the image settings, the files given, the files the model must see and the
  // roles the prompt must name. In the third case the logo file does not exist, so the product
  // moves up to number 1 and no logo is mentioned. In the last case the logo was not asked for and
  // counts as mere visual source.
  const cases: [Partial<MoodImage>, string[], string[], string[]][] = [
    [{ useLogo: true }, ['logo', 'source'], ['logo', 'source'], ['logo']],
    [
      { useLogo: true, ...product },
      ['logo', 'source', 'product'],
      ['logo', 'source', 'product'],
      ['logo', 'product'],
    ],
    [{ useLogo: true, ...product }, ['deleted-logo', 'product'], ['product'], ['product']],
    [{ useLogo: true, ...product }, ['product'], ['product'], ['product']],
    [{}, ['source', 'logo'], ['source', 'logo'], []],
  ]
  for (const [image, given, seen, told] of cases) {
    openRouter.requests.length = 0
    const { stored } = await draw(image, { referenceFileNames: given.map((name) => `${name}.png`) })
    assert.equal(stored.error, null)
    // The board records the references that were really sent, not those that were given.
    assert.deepEqual(
      stored.referenceFileNames,
      seen.map((name) => `${name}.png`),
    )
    const [request] = sent()
    assert.ok(request)
    const references = await seenReferences(request)
    assert.deepEqual(references, seen)
    const roles = [...request.prompt.matchAll(/^INPUT REFERENCE (\d) is .*?\b(logo|product)\b/gm)]
    assert.deepEqual(
      roles.map(([, , role]) => role),
      told,
    )
    // The prompt counts from 1 and the array from 0. With logo, source and product, the product is
    // told as number 3 and found at index 2.
    for (const [, number, role] of roles) assert.equal(references[Number(number) - 1], role)
    // The sentence about visual source appears only if some reference has no role, and says
    // "remaining" only if others have one. Two seen and one told gives both; two seen and none
    // told gives the sentence without that word.
    const rest = /^The (remaining )?input references are visual source/m.exec(request.prompt)
    assert.deepEqual(
      [rest !== null, Boolean(rest?.[1])],
      [seen.length > told.length, seen.length > told.length && told.length > 0],
    )
  }
})

test('a brand that draws has its products drawn, too', async () => {
  const product = { productFileName: 'product.png' }
  const decides = async (level: number, changes: Partial<MoodImage>) => {
    // Without this, sent()[0] would still be the request of the previous call.
    openRouter.requests.length = 0
    await draw(changes, { referenceFileNames: ['product.png'] }, level)
    return /\nThe medium of the brand decides how all of this is drawn/.test(sent()[0]?.prompt ?? '')
  }
  // It takes both a high illustration level and a product. Level 90 counts as drawn and 30 does
  // not; where between them the line runs is not fixed here.
  assert.deepEqual(
    [await decides(90, product), await decides(90, {}), await decides(30, product)],
    [true, false, false],
  )
})

test('a picture that fails says why, and whether another model may help', async () => {
  const withProduct = { productFileName: 'product.png' }
  // calls is the number of attempts expected in the log. It is 0 where the order is refused before
  // anything is sent. A product photo the model cannot take is retryable, as another model might
  // take it, while a deleted file is missing for every model.
  const cases: {
    answer?: Answer
    image?: Partial<MoodImage>
    reason: RegExp
    retryable: boolean
    calls?: number
  }[] = [
    { answer: { status: 500, body: { error: { message: 'On fire' } } }, reason: /On fire/, retryable: true },
    {
      answer: { status: 402, body: { error: { message: 'Insufficient credits' } } },
      reason: /credits/,
      retryable: false,
    },
    {
      answer: { body: { choices: [{ message: { refusal: 'Not this.' } }] } },
      reason: /^Not this\.$/,
      retryable: false,
    },
    { answer: { body: { id: 'gen-empty' } }, reason: /^No image returned\.$/, retryable: false },
    {
      image: { ...withProduct, model: 'krea/krea-2-large' },
      reason: /^This model cannot take the product photo as a reference\.$/,
      retryable: true,
      calls: 0,
    },
    {
      image: { productFileName: 'deleted.png' },
      reason: /no longer in the library/,
      retryable: false,
      calls: 0,
    },
  ]
  for (const { answer, image = {}, reason, retryable, calls = 1 } of cases) {
    // The hook clears the log only between tests, and this loop counts rows for each case.
    getDatabase().exec('DELETE FROM generated_images')
    if (answer) openRouter.answerOnce(IMAGES_ROUTE, answer)
    const drawn = await draw(image, { referenceFileNames: ['product.png', 'deleted.png'] })
    assert.deepEqual(
      [drawn.stored.status, drawn.stored.fileName, drawn.retryable],
      ['failed', null, retryable],
    )
    assert.match(drawn.stored.error ?? '', reason)
    // One call gives one failed row with the same reason as on the board; zero calls give an empty
    // log.
    assert.deepEqual(
      log().map(({ status, error }) => [status, error]),
      Array.from({ length: calls }, () => ['failed', drawn.stored.error]),
    )
  }
})

test('a picture that was paid for and finds no place in the library is kept, and the board says where', async () => {
  // The answer is a function so that the folder changes after the order went out and before the
  // picture can be saved.
  openRouter.answerOnce(IMAGES_ROUTE, async () => {
    const bytes = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#888' } })
      .png()
      .toBuffer()
    // The disk goes away while the picture is being painted.
    setSetting('media_directory', join(userData, 'vellumtide.db', 'media'))
    return { body: { id: 'gen-late', data: [{ b64_json: bytes.toString('base64') }], usage: { cost: 0.04 } } }
  })
  const { stored, retryable } = await draw()
  // Changed back before the assertions, so that a failing one does not leave the unusable folder
  // to later tests.
  setSetting('media_directory', '')
  // The path is taken from the message itself, which proves that the user is pointed to a file
  // that exists.
  const [, path = ''] = / so it was saved to (.+) instead\.$/.exec(stored.error ?? '') ?? []
  assert.ok(readFileSync(path).length > 0)
  // Not retryable, although it failed: another try would buy a second picture.
  assert.deepEqual([stored.status, retryable], ['failed', false])
  assert.deepEqual(
    log().map(({ status, error }) => [status, error]),
    [['failed', stored.error]],
  )
})

test('a picture that the provider had no room for is ordered again under the same order', async () => {
  openRouter.answerOnce(IMAGES_ROUTE, {
    status: 429,
    body: { error: { message: 'Too many in-flight requests' } },
  })
  // Only the first request meets the 429. The second gets the usual answer within the same call to
  // runImagePanel.
  assert.equal((await draw()).stored.status, 'completed')
  assert.deepEqual(
    log().map(({ status, attempt }) => [status, attempt]),
    [
      ['failed', 1],
      ['completed', 2],
    ],
  )
})

test('nothing is bought for a brand that was deleted while its pictures waited', async () => {
  const { id } = createBrand({ name: 'Salt' })
  const images = Array.from({ length: 6 }, (_, index) =>
    moodImage(String(index), { model: 'google/gemini-3.1-flash-image', status: 'processing' }),
  )
  prependBrandMoodImages(id, images)
  // Held requests stay open, which keeps their places occupied and the other panels waiting.
  const release = openRouter.hold(IMAGES_ROUTE)
  const panels = images.map((image) =>
    runImagePanel({ id, name: '', styleLayer: '' }, { image, referenceFileNames: [] }),
  )
  // Four of the six orders go out at once, so two are still waiting when the brand is deleted.
  await until(() => sent().length === 4)
  // The deletion has to come before the release, because finished pictures make room for the
  // waiting ones.
  deleteBrand(id)
  release()
  await Promise.all(panels)
  assert.equal(sent().length, 4)
  // The four that were already ordered still get a file, even though their brand is gone.
  assert.equal(log().filter(({ fileName }) => fileName).length, 4)
})
