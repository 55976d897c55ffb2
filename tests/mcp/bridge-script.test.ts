/*
 * Runs the tools from the assistant's side, with a connected client and a control server that each
 * test opens and closes for itself. One assistant stays connected throughout, so its calls also
 * show what happens while no server is there. The tests cover the messages for a closed studio and
 * a changed token, the refusal of unknown fields, the time of last contact, and the size of
 * pictures.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { getControlServerStatus } from '#main/control/control-server.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { connectAssistant, openControlServer } from '../support/assistant.ts'
import { openSpendingStudio } from '../support/spending.ts'
import { until } from '../support/until.ts'

const studio = await openSpendingStudio()
const assistant = await connectAssistant()
after(async () => {
  await assistant.close()
  await studio.close()
})

/**
 * Noise keeps the JPEG large, so the photo cannot pass in its full size.
 */
const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
const photo = await sharp({
  create: { width: 3000, height: 2000, channels: 3, noise, background: '#000000' },
})
  .jpeg()
  .toBuffer()

test('an assistant may be there before the studio, and stay when it is closed', async () => {
  const closed = await assistant.call('list_models')
  assert.ok(closed.refused)
  assert.match(closed.text, /not running .* Ask the user to open it/)

  const server = await openControlServer()
  const open = await assistant.call('list_models')
  assert.ok(!open.refused)
  assert.match(open.text, /"aspectRatios":\["1:1"/)

  // Changes the token while the server is open, so that the two sides no longer agree. It is
  // removed again before the next calls, which would be refused otherwise.
  process.env['CORVANE_CONTROL_TOKEN'] = 'that of a later start'
  assert.match((await assistant.call('list_models')).text, /did not accept .* try again/)
  delete process.env['CORVANE_CONTROL_TOKEN']

  await server.close()
  // The same text as at the beginning: having been connected once changes nothing in the message.
  assert.equal((await assistant.call('list_models')).text, closed.text)
})

test('whatever is misspelled is refused by its name instead of half understood', async () => {
  const { tools } = await assistant.client.listTools()
  for (const { name, inputSchema } of tools) {
    // Its members depend on the layer: below.
    const { template: _template, ...properties } = inputSchema.properties ?? {}
    // An object schema that does not forbid additional properties would let a misspelled field
    // pass unnoticed. The comparison with an empty list prints the offending schemas together with
    // the tool's name.
    const open = objectSchemas({ ...inputSchema, properties }).filter(
      ({ additionalProperties }) => additionalProperties !== false,
    )
    assert.deepEqual(open, [], name)
  }
  // '#0a0' is a valid short form, so the refusal has to name 'forest' alone.
  const colors = ['#0a0', 'forest'].map((hex) => ({ hex, role: 'accent' }))
  const mistakes: [tool: string, input: object, named: RegExp][] = [
    [
      'add_brand_files',
      { kind: 'logo', files: [{ fileName: 'a.svg' }], logoVariant: 'negative' },
      /logoVariant/,
    ],
    ['save_brand_brief', { preferredColors: colors }, /"forest" is no colour/],
    [
      'write_post',
      { fileNames: [], template: { layers: [{ type: 'text', txet: 'Hi' }] } },
      /layers\.0\.txet/,
    ],
    ['grade_photo', { fileName: 'a.jpg', settings: { brightness: 20 } }, /brightness/],
  ]
  for (const [tool, input, named] of mistakes) {
    const { refused, text } = await assistant.call(tool, { brandId: 'any', ...input })
    assert.ok(refused)
    // Being refused is not enough, since another fault could cause that; the message must name the
    // misspelled field or value.
    assert.match(text, named)
  }
})

/**
 * Collects every object schema at any depth, the outer before the inner, and walks through arrays
 * as well. An object with one object among its properties gives two entries. A property that is
 * merely called type does no harm, because its value is a schema and not the word 'object'.
 */
function objectSchemas(schema: unknown): Record<string, unknown>[] {
  if (typeof schema !== 'object' || schema === null) return []
  const within = Object.values(schema).flatMap(objectSchemas)
  return 'type' in schema && schema.type === 'object' ? [{ ...schema }, ...within] : within
}

test('the settings show the assistant as connected before it does anything', async () => {
  const server = await openControlServer()
  // Taken before connecting, so that contact from the earlier tests does not count. No tool is
  // called in between: connecting alone has to move the time.
  const since = Date.now()
  const idle = await connectAssistant()
  await until(() => (getControlServerStatus().lastContactAt ?? 0) >= since)
  await idle.close()
  await server.close()
})

test('assistants of both kinds get a large photo in a size that they take', async () => {
  const server = await openControlServer()
  await writeGeneratedMediaFile('gen-photo.jpg', photo)
  // The two revisions of the protocol are checked with the same photo, and the era makes sure that
  // the client really settled on the intended one.
  for (const revision of ['newest', 'older'] as const) {
    const { client, call, close } = await connectAssistant({ revision })
    assert.equal(client.getProtocolEra(), revision === 'newest' ? 'modern' : 'legacy')
    const { pictures } = await call('view_images', { fileNames: ['gen-photo.jpg'] })
    const [picture] = pictures
    // Counts base64 characters, four for every three bytes, so the picture itself stays below
    // about 750 kB.
    assert.ok(picture && picture.data.length < 1_000_000)
    const { format, width } = await sharp(Buffer.from(picture.data, 'base64')).metadata()
    assert.equal(`image/${format}`, picture.mimeType)
    // Guards the other side: the picture may not be shrunk below 768 pixels in width just to fit.
    assert.ok(width >= 768)
    await close()
  }
  await server.close()
})
