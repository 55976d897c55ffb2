import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import {
  downloadImage,
  extractOpenRouterFailureReason,
  extractOpenRouterImageUrl,
} from '#main/spending/openrouter/image-answers.ts'
import { nearestAspectRatio, ratioValue } from '#shared/generation/aspect-ratios.ts'
import { startStandIn } from '#stand-ins/stand-in.ts'

const service = await startStandIn()
after(() => service.close())

const PNG = Buffer.from([0x89, 0x50, 0x4e, 0x47, 1, 2]).toString('base64')
const SVG = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>').toString('base64')

test('an image is found in every form in which models answer', () => {
  const chat = (message: unknown) => ({ choices: [{ message }] })
  // A filled url wins over b64_json and is trimmed, while a blank one falls through to the bytes.
  // A stated image type is kept even where the bytes differ, as with image/webp here. The
  // octet-stream type names no image, so the SVG has to be recognized by its content.
  const cases: [body: unknown, url: string | null][] = [
    [{ data: [{ url: ' https://a/b.png ', b64_json: PNG }] }, 'https://a/b.png'],
    [{ data: [{ url: ' ', b64_json: PNG }] }, `data:image/png;base64,${PNG}`],
    [
      { data: [{ b64_json: SVG, media_type: 'application/octet-stream' }] },
      `data:image/svg+xml;base64,${SVG}`,
    ],
    [{ data: [{ b64_json: PNG, media_type: 'image/webp' }] }, `data:image/webp;base64,${PNG}`],
    [chat({ images: [{ imageUrl: { url: 'https://a/c.png' } }] }), 'https://a/c.png'],
    [chat({ images: [] }), null],
    [null, null],
  ]
  for (const [body, url] of cases) assert.equal(extractOpenRouterImageUrl(body), url)
})

test('an answer without an image says why', () => {
  // The empty error object says nothing, so these cases reach the reasons held in the choice
  // itself.
  const choice = (rest: object) => ({ error: {}, choices: [rest] })
  // Text parts are joined and trimmed and parts without text are skipped, which turns ' I', ' '
  // and 'cannot' into 'I cannot'. A finish_reason of 'stop' is an ordinary end and explains
  // nothing, hence null.
  const cases: [body: unknown, reason: string | null][] = [
    [{ error: ' Busy ' }, 'Busy'],
    [{ error: { message: 'Flagged', metadata: { provider_name: 'Acme' } } }, '[Acme] Flagged'],
    [choice({ message: { refusal: 'No faces' } }), 'No faces'],
    [
      choice({ message: { content: [{ text: ' I' }, { image: 1 }, { text: ' ' }, { text: 'cannot' }] } }),
      'I cannot',
    ],
    [choice({ finish_reason: 'length' }), 'finish_reason: length'],
    [choice({ finish_reason: 'stop' }), null],
    ['text', null],
  ]
  for (const [body, reason] of cases) assert.equal(extractOpenRouterFailureReason(body), reason)
})

test('a download is tried again where that can help', async () => {
  const url = `${service.origin}/a.jpg`
  const image = { headers: { 'content-type': 'image/jpeg; q=1' }, body: 'bytes' }
  // Two waits allow three tries, which is why the empty body has to be queued three times before
  // the download gives up.
  const backoffMs = [1, 1]
  const download = (...answers: Parameters<typeof service.answerOnce>[1][]) => {
    for (const answer of answers) service.answerOnce('GET /a.jpg', answer)
    return downloadImage(url, { backoffMs })
  }
  const { buffer, ext } = await download({ status: 503 }, { hangUp: true }, image)
  assert.deepEqual([buffer.toString(), ext], ['bytes', 'jpg'])
  await assert.rejects(download({ status: 404 }), /Failed to download image: Not Found/)
  await assert.rejects(
    download({ body: '' }, { body: '' }, { body: '' }),
    /Failed to download image: empty body/,
  )
  // The body is short, so the refusal rests on the announced length of one byte above 100 million.
  await assert.rejects(
    download({ headers: { 'content-length': '100000001' }, body: 'the start of it' }),
    /larger than 100 MB/,
  )
  // Three requests until the image came, one for the 404, three for the empty bodies and one for
  // the oversized file make 8: neither a 404 nor an excessive length is tried again.
  assert.equal(service.requests.length, 8)
  service.answerOnce('GET /a.jpg', { stall: true, body: 'half of it' })
  await assert.rejects(downloadImage(url, { backoffMs: [60], timeoutMs: 50 }), /timed out/)
})

test('an inline image is decoded, a broken one refused', async () => {
  assert.deepEqual(await downloadImage(`data:image/svg+xml;base64,${SVG}`), {
    buffer: Buffer.from(SVG, 'base64'),
    ext: 'svg',
  })
  // In turn: no base64 marker, no payload, and a line break inside the payload.
  for (const url of ['data:image/png,abc', 'data:image/png;base64,', 'data:image/png;base64,ab\ncd']) {
    await assert.rejects(downloadImage(url), /Invalid data URL returned from OpenRouter/)
  }
})

test('the nearest shape treats upright and lying alike', () => {
  // Distance is measured as a factor: 5:4 is 1.25 away from 1:1 but only about 1.07 from 4:3. 2:1
  // and 1:2 are equally far from a square, so the first one listed wins; a plain difference would
  // favour 1:2. 'auto' as the wish counts as square, and a list without a usable ratio gives null.
  const cases: [wanted: string, allowed: string[], nearest: string | null][] = [
    ['5:4', ['1:1', '4:3', '16:9'], '4:3'],
    ['auto', ['16:9', '1:1'], '1:1'],
    ['1:1', ['2:1', '1:2'], '2:1'],
    ['1:1', ['auto', '0:1'], null],
  ]
  for (const [wanted, allowed, nearest] of cases) assert.equal(nearestAspectRatio(wanted, allowed), nearest)
  for (const text of ['0:1', 'a:b', '1:2:3', 'auto', '']) assert.equal(ratioValue(text), null)
})
