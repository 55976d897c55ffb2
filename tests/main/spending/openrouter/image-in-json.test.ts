/*
 * Checks a JSON reader that returns a large base64 image as a Buffer and leaves the rest of the
 * answer as it was. Other JSON is parsed as usual, and what cannot be parsed gives null.
 */
import assert from 'node:assert/strict'
import { randomBytes } from 'node:crypto'
import { test } from 'node:test'
import { parseAnswerWithImage } from '#main/spending/openrouter/image-in-json.ts'

const image = randomBytes(200_000)
const base64 = image.toString('base64')

test('a large image comes out as bytes, everything around it as it was', () => {
  const answer = {
    id: 'gen-1',
    data: [{ b64_json: base64, media_type: 'image/png' }],
    note: 'Ünï "b64_json": ""',
  }
  for (const indent of [0, 2]) {
    assert.deepEqual(parseAnswerWithImage(Buffer.from(JSON.stringify(answer, null, indent))), {
      ...answer,
      data: [{ b64_json: image, media_type: 'image/png' }],
    })
  }
})

test('anything else is read as ordinary JSON', () => {
  const text = JSON.stringify({ data: [{ b64_json: base64 }] })
  // Short data, escaped slashes and an image quoted inside another string all stay strings. The
  // two cuts, one behind the image and one within it, must not yield half an answer.
  const cases: [string, unknown][] = [
    ['{"data":[{"b64_json":"abcd"}]}', { data: [{ b64_json: 'abcd' }] }],
    [text.replaceAll('/', String.raw`\/`), { data: [{ b64_json: base64 }] }],
    [JSON.stringify({ prompt: text }), { prompt: text }],
    [text.slice(0, -3), null],
    [text.slice(0, 150_000), null],
    ['Bad gateway', null],
  ]
  for (const [answer, expected] of cases)
    assert.deepEqual(parseAnswerWithImage(Buffer.from(answer)), expected)
})
