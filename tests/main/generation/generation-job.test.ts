import assert from 'node:assert/strict'
import { globSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, beforeEach, mock, test } from 'node:test'
import { setImmediate as nextTurn } from 'node:timers/promises'
import sharp from 'sharp'
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { setGeneratedFileHook } from '#main/generation/generated-file-hook.ts'
import { startGenerationBatch } from '#main/generation/generation-batch.ts'
import { markGenerationClientTimeout } from '#main/generation/generation-board.ts'
import { finishPicture } from '#main/generation/paid-pictures/finish-picture.ts'
import type { PictureNote } from '#main/generation/paid-pictures/first-copies.ts'
import { prepareGenerationRequest } from '#main/generation/generation-request.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { stopWorker } from '#main/media/worker-client.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { OPENROUTER_IMAGE_GENERATION_TIMEOUT_MS } from '#shared/generation/generation-rules.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { DECISIONS_ROUTE, decisionAnswer, STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import type { Answer } from '#stand-ins/stand-in.ts'
import { finishedRecords } from '../../support/generations.ts'
import { openSpendingStudio } from '../../support/spending.ts'
import { until } from '../../support/until.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const { openRouter, events, userData, close } = await openSpendingStudio()
const hub = await startModelHub()
migrateMediaTags()
const announcedFiles: unknown[][] = []
// Keeps the full argument list of each call, so the assertions also notice an argument added
// later.
setGeneratedFileHook((...file) => announcedFiles.push(file))
before(() => addOpenRouterKey(STAND_IN_KEY))
after(async () => {
  stopWorker()
  await Promise.all([close(), hub.close()])
})
beforeEach(() => {
  process.env['LUNET_LOCAL_MODELS'] = hub.setting
  for (const list of [events, announcedFiles, openRouter.requests]) list.length = 0
})

const REQUEST = { prompt: 'A vase', modelId: 'google/gemini-3.1-flash-image', aspectRatio: '3:2' }
let orders = 0

/** Each order differs, or it would be taken for a double click. */
async function generate(request: Partial<GenerationBatchRequest> = {}) {
  orders += 1
  const prompt = `A vase, number ${orders}`
  // The numbered prompt comes before the caller's fields in the spread, so a test can still set
  // its own prompt.
  const answer = startGenerationBatch(await prepareGenerationRequest({ ...REQUEST, prompt, ...request }))
  assert.ok(answer.ok, answer.ok ? '' : answer.error)
  return finishedRecords(answer.jobIds)
}

async function generateOne(request: Partial<GenerationBatchRequest> = {}) {
  const [record] = await generate(request)
  assert.ok(record)
  return record
}

/**
 * The JSON bodies of the image calls in order of arrival. Decision calls use another route and are
 * not among them.
 */
const sentRequests = () =>
  openRouter.requestsTo(IMAGES_ROUTE).map(({ json }) => json as Record<string, unknown>)
const settled = () =>
  events.filter(({ channel }) => channel === 'generation:settled').map(({ payload }) => payload)

/** What the service says when it hosts the image itself. */
function hostedImage(bytes: Buffer, contentType: string): Answer {
  // Every call sets the same route to new bytes, so it has to run just before the generation that
  // will fetch them. What it returns is the answer to the paid call, which only points to that
  // address.
  openRouter.answer('GET /hosted', { body: bytes, headers: { 'content-type': contentType } })
  return { body: { id: 'gen-hosted', data: [{ url: `${openRouter.origin}/hosted` }], usage: { cost: 0.04 } } }
}

const pngOf = (background: string) =>
  sharp({ create: { width: 40, height: 30, channels: 3, background } })
    .png()
    .toBuffer()

test('a request for two images ends as two files with records, events and thumbnails', async () => {
  const records = await generate({ count: 2 })
  // The recorded format stays jpg, while the file name below ends in png because that is what the
  // bytes are.
  for (const { status, outputFormat, aspectRatio, costSource } of records) {
    assert.deepEqual([status, outputFormat, aspectRatio, costSource], ['completed', 'jpg', '3:2', 'reported'])
  }
  const files = records.map(({ fileName }) => fileName ?? '')
  for (const file of files) {
    assert.match(file, /^gen-\w+\.png$/)
    assert.equal((await sharp(join(getMediaDirectory(), file)).metadata()).width, 1024)
  }
  // The two jobs may finish in either order, so both sides are turned into text and sorted before
  // they are compared.
  const byId = (list: unknown[]) => list.map((entry) => JSON.stringify(entry)).toSorted()
  assert.deepEqual(byId(settled()), byId(records.map(({ id }) => ({ id, status: 'completed' }))))
  assert.deepEqual(byId(announcedFiles), byId(records.map(({ id, fileName }) => [id, fileName, false])))
  // Thumbnails are made after the record is finished, so the test polls for them instead of
  // looking once.
  await until(() => globSync('image-cache/thumbs/*.webp', { cwd: userData }).length === 2)
})

test('a transparent background comes from the model where it can, else from a key colour', async () => {
  const native = await generateOne({ modelId: 'openai/gpt-image-2', transparentBgColor: 'auto' })
  // Only the second model needs a key colour, so exactly one decision is scripted, and it has to
  // be queued before that generation starts.
  openRouter.answerOnce(DECISIONS_ROUTE, decisionAnswer({ key: { choice: 'green' } }))
  const keyed = await generateOne({ transparentBgColor: 'auto' })
  const [nativeRequest, keyedRequest] = sentRequests()
  assert.equal(nativeRequest?.['background'], 'transparent')
  // The model without native transparency must not be sent the background field. It is asked for a
  // plain green ground in the prompt instead.
  assert.equal(keyedRequest?.['background'], undefined)
  assert.match(String(keyedRequest?.['prompt']), /A vase[^]*uniform, fully saturated green background/)
  assert.match(keyed.keyColorDecision ?? '', /"used": "green"/)
  for (const record of [native, keyed]) {
    assert.equal(record.outputFormat, 'png')
    const { data, info } = await sharp(join(getMediaDirectory(), record.fileName ?? ''))
      .raw()
      .toBuffer({ resolveWithObject: true })
    // Cropping changes the shape, so the record holds the real pixel size, such as 700:650 for a
    // file of that size, and not the 3:2 that was asked for.
    assert.equal(record.aspectRatio, `${info.width}:${info.height}`)
    assert.ok(info.width < 1000, 'cropped to the subject')
    // The fourth byte is the alpha of the top left pixel, and zero means that the corner is fully
    // transparent.
    assert.deepEqual([info.channels, data[3]], [4, 0])
  }
})

test('a vector drawing loses its background where drawings from outside are drawn: one could take minutes', async (t) => {
  // The drawing is 400 wide and its circle only 180, so a result under 300 shows that the empty
  // border was cut off.
  const drawing = (ground: string, layers = '<circle cx="200" cy="200" r="90" fill="#a02010"/>') =>
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="400" height="400">
      <filter id="blur"><feGaussianBlur stdDeviation="40"/></filter>${ground}${layers}</svg>`)
  const wishes = { modelId: 'recraft/recraft-v4.1-vector', transparentBgColor: 'auto' }
  // The first drawing has no ground at all and the second a white one that fills the canvas. Both
  // must end with a transparent corner.
  for (const ground of ['', '<rect width="400" height="400" fill="#ffffff"/>']) {
    openRouter.answerOnce(IMAGES_ROUTE, hostedImage(drawing(ground), 'image/svg+xml'))
    const { fileName } = await generateOne(wishes)
    const { data, info } = await sharp(join(getMediaDirectory(), fileName ?? ''))
      .raw()
      .toBuffer({ resolveWithObject: true })
    assert.ok(info.width < 300, 'cropped to the subject')
    assert.equal(data[3], 0)
  }
  // Nine thousand blurred rectangles make the drawing slow enough that the time limit is reached
  // before it is done.
  const endless = drawing('', '<rect width="9" height="9" filter="url(#blur)"/>'.repeat(9_000))
  // Replaced only now, since the two generations above need real timers. Only setTimeout is
  // replaced, so the setImmediate behind nextTurn keeps working.
  t.mock.timers.enable({ apis: ['setTimeout'] })
  const finished = finishPicture({ data: endless, ext: 'svg' }, '', {
    transparentNative: true,
  } as PictureNote)
  // Gives finishPicture a turn to set its time limit. A clock moved forward before that would not
  // trigger it.
  await nextTurn()
  t.mock.timers.tick(30_000)
  await assert.rejects(finished, { message: 'This drawing takes too long to draw.' })
})

test('references reach the model in their order, also under names with blanks and accents', async () => {
  const names = ['Zwei Häuser.png', 'b.png']
  await writeGeneratedMediaFile('b.png', await pngOf('#00f'))
  // Written straight to the folder, as a user would drop it there, so the blank and the accent
  // stay in the name.
  writeFileSync(join(getMediaDirectory(), 'Zwei Häuser.png'), await pngOf('#f00'))
  const { referenceFileNames, status } = await generateOne({ referenceFileNames: names })
  assert.deepEqual([referenceFileNames, status], [names, 'completed'])
  const [request] = sentRequests()
  const references = request?.['input_references'] as { image_url: { url: string } }[]
  // Each reference arrives as a data URL, and the image is the base64 text after the comma.
  const colors = references.map(async ({ image_url: { url } }) => {
    const { dominant } = await sharp(Buffer.from(url.split(',')[1] ?? '', 'base64')).stats()
    // Comparing the red and blue channels is enough to tell the two apart and does not depend on
    // exact colour values.
    return dominant.r > dominant.b ? 'red' : 'blue'
  })
  assert.deepEqual(await Promise.all(colors), ['red', 'blue'])
})

test('an answer that fails or holds no image fails its record with the reason', async () => {
  // Three ways to get no image: an HTTP error, a refusal in words, and a success that was charged
  // but is empty. In the first two the service's own words have to reach the record.
  const answers: [Answer, RegExp][] = [
    [{ status: 500, body: { error: { message: 'Upstream is on fire' } } }, /Upstream is on fire/],
    [{ body: { choices: [{ message: { refusal: 'I will not draw that.' } }] } }, /^I will not draw that\.$/],
    [{ body: { id: 'gen-empty', usage: { cost: 0.04 } } }, /^OpenRouter returned no image data\.$/],
  ]
  for (const [answer, reason] of answers) {
    openRouter.answerOnce(IMAGES_ROUTE, answer)
    const record = await generateOne()
    assert.equal(record.status, 'failed')
    assert.match(record.error ?? '', reason)
    // Events pile up over the loop, so only the last one belongs to the current record.
    assert.deepEqual(settled().at(-1), { id: record.id, status: 'failed' })
  }
  assert.deepEqual(announcedFiles, [])
})

test('a call that stalls stays open until its cost is known', async () => {
  openRouter.answerOnce(IMAGES_ROUTE, { stall: true, body: { long: 'answer' } })
  // The timers must be replaced before the batch starts, or the job would set its time limit on
  // the real clock.
  mock.timers.enable({ apis: ['setTimeout'] })
  try {
    const answer = startGenerationBatch({
      ...REQUEST,
      prompt: 'A vase that takes for ever',
      resolution: '4K',
    })
    assert.ok(answer.ok)
    // The clock may move only once the request has arrived, so that the limit strikes a call that
    // is really under way.
    await until(() => openRouter.requestsTo(IMAGES_ROUTE).length === 1)
    mock.timers.tick(OPENROUTER_IMAGE_GENERATION_TIMEOUT_MS)
    const [record] = await finishedRecords(answer.jobIds)
    assert.equal(record?.errorCategory, 'timeout')
    await until(() => settled().length === 1)
    // Read a second time, because the cost is filled in only when the call is settled, which is
    // later than the timeout seen in the first read.
    const [closed] = await finishedRecords(answer.jobIds)
    assert.deepEqual(
      [closed?.costSource, closed?.costUsd],
      ['estimated', 0.1575],
      'the price of its resolution',
    )
  } finally {
    // Runs on failure too, otherwise the following tests would wait on timers that never fire.
    mock.timers.reset()
  }
})

test('a result that comes after the interface gave up still completes its record', async () => {
  const answer = startGenerationBatch({ ...REQUEST, prompt: 'A late vase' })
  assert.ok(answer.ok)
  const [id = ''] = answer.jobIds
  // Called right after the start, with no await in between, so the record fails before the result
  // can arrive.
  assert.equal(markGenerationClientTimeout(id)?.error, 'Timed out while waiting for result')
  // One event comes from giving up and one from the late result. Waiting for both makes sure the
  // final state is read, in which the error has been cleared.
  await until(() => settled().length === 2)
  const [record] = await finishedRecords([id])
  assert.deepEqual([record?.status, record?.error], ['completed', null])
})

test('the file is named by what the image is, whatever its host says', async () => {
  const webp = await sharp(await pngOf('#0a0'))
    .webp()
    .toBuffer()
  const avif = await sharp(await pngOf('#0a0'))
    .avif()
    .toBuffer()
  const svg = Buffer.from(
    '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><circle r="4"/></svg>',
  )
  // The declared type is wrong, hostile to paths or too general in three of the cases, and the
  // ending still follows the bytes. AVIF is the exception, as it ends up as a jpg.
  const cases: [Buffer, string, RegExp][] = [
    [webp, 'image/png', /^gen-\w+\.webp$/],
    [webp, 'image/../../../../evil', /^gen-\w+\.webp$/],
    [avif, 'image/avif', /^gen-\w+\.jpg$/],
    [svg, 'application/octet-stream', /^gen-\w+\.svg$/],
  ]
  for (const [bytes, type, name] of cases) {
    openRouter.answerOnce(IMAGES_ROUTE, hostedImage(bytes, type))
    assert.match((await generateOne()).fileName ?? '', name)
  }
})

test('a transparent background that this computer cannot make is refused before anything is paid', async () => {
  process.env['LUNET_LOCAL_MODELS'] = '{}'
  // Models fetched by earlier tests would still be found on disk and would hide the missing
  // configuration.
  rmSync(join(userData, 'models'), { recursive: true, force: true })
  await assert.rejects(generate({ transparentBgColor: 'auto' }), /not configured in this build/)
  const unreachable = { url: 'http://127.0.0.1:1/lite.onnx', sha256: '0'.repeat(64) }
  process.env['LUNET_LOCAL_MODELS'] = JSON.stringify({ lite: unreachable })
  await assert.rejects(generate({ transparentBgColor: 'auto' }), /127\.0\.0\.1:1 cannot be reached/)
  // Both refusals come before any request goes out, so not even the colour decision is asked for.
  assert.equal(openRouter.requests.length, 0)
})

test('a paid image that cannot be finished or stored is kept, and the error says where', async () => {
  const image = await pngOf('#0a0')
  // With no model on disk and a failing download, the background cannot be removed although the
  // image has already been delivered.
  rmSync(join(userData, 'models'), { recursive: true, force: true })
  hub.answerOnce('GET /lite.onnx', { status: 503 })
  // The answers are functions because each one sets the shared hosted route, or the media folder,
  // when its call arrives. In the second case the folder lies beneath the database file, which is
  // no directory, hence ENOTDIR.
  const failures: [Partial<GenerationBatchRequest>, () => Answer, RegExp][] = [
    [{ transparentBgColor: 'green' }, () => hostedImage(image, 'image/jpeg'), /Model download failed/],
    [
      {},
      () => {
        // The disk goes away while the image is being painted.
        setSetting('media_directory', join(userData, 'vellumtide.db', 'media'))
        return hostedImage(image, 'image/png')
      },
      /ENOTDIR/,
    ],
    [
      {},
      () => hostedImage(image.subarray(0, image.length / 2), 'image/png'),
      /^The image arrived incomplete/,
    ],
    [{}, () => hostedImage(Buffer.from('<html>'), 'image/../../x'), /unsupported image format/],
  ]
  for (const [request, answer, reason] of failures) {
    openRouter.answerOnce(IMAGES_ROUTE, answer)
    const { status, error } = await generateOne(request)
    // The media folder is reset before the assertions, so the next case can store files again even
    // though this one broke the setting.
    setSetting('media_directory', '')
    assert.equal(status, 'failed')
    assert.match(error ?? '', reason)
    // The path is cut out of the error text itself, which proves that the user is told the place
    // where the file really lies.
    const [, path = ''] =
      / The image was paid for, so it was saved to (.+) instead\.$/.exec(error ?? '') ?? []
    assert.equal(join(path, '..'), join(userData, 'unsaved-images'))
    assert.ok(readFileSync(path).length > 0)
  }
})
