/*
 * Tests how letters become placed outlines: figmaDerivedText for a text measured on a page,
 * figmaSampleText for a sample without measurements. layOut makes up the measurements and collects
 * the blobs, and the typefaces come from a local font service whose next answer a test can
 * replace. Where the outlines can't be had, the result is null.
 */
import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { after, mock, test } from 'node:test'
import { figmaDerivedText, figmaSampleText } from '#main/figma/glyph-text.ts'
import { figmaFontStyle } from '#shared/figma/text-layout.ts'
import { startFontService } from '#stand-ins/fonts.ts'

const service = await startFontService()
Object.assign(process.env, service.environment)
after(() => service.close())

interface Wanted {
  family?: string
  weight?: number
  italic?: boolean
}

/** Each letter 20 pixels after the one before it, each line of the text on its own. */
async function layOut(text: string, { family = 'Inter', weight = 400, italic = false }: Wanted = {}) {
  const blobs: Uint8Array[] = []
  const units = text.split('')
  const line = units.map((_, at) => text.slice(0, at).split('\n').length - 1)
  const xs = units.map((unit, at) => (unit === '\n' ? null : 20 * (at - text.lastIndexOf('\n', at - 1) - 1)))
  const laidOut = await figmaDerivedText({
    text,
    face: { family, weight, italic, style: figmaFontStyle({ weight, italic }) },
    fontSize: 40,
    leading: 1.2,
    layout: { xs, line, w: 200, h: 48 * text.split('\n').length },
    // push returns the new length, so one less is the index of the blob just added.
    addBlob: (bytes) => blobs.push(bytes) - 1,
  })
  return { blobs, laidOut, derived: laidOut?.derived }
}

test('every letter stands where it was measured, on the baseline of its line', async () => {
  const { derived, blobs } = await layOut('Żółw\n\nw to')
  assert.deepEqual(
    derived?.glyphs.map(({ firstCharacter, position }) => [firstCharacter, position.x]),
    [0, 1, 2, 3, 6, 7, 8, 9].map((at) => [at, 20 * (at < 6 ? at : at - 6)]),
  )
  // The empty line between has no baseline, so the second entry belongs to the third line, two
  // lines of 48 (40 × 1.2) further down. Its endCharacter, 10, is one past the last letter.
  const [first, third] = derived.baselines
  assert.equal(derived.baselines.length, 2)
  assert.equal(Math.round((third?.position.y ?? 0) - (first?.position.y ?? 0)), 96)
  assert.deepEqual([third?.firstCharacter, third?.endCharacter], [6, 10])
  // "w" is drawn twice and carried once; a space has no outline.
  assert.equal(blobs.length, 7)
  assert.equal(derived.glyphs[3]?.commandsBlob, derived.glyphs[4]?.commandsBlob)
  // The space still takes a blob, a single zero byte, which makes seven with Ż, ó, ł, w, t and o.
  assert.deepEqual([...(blobs[derived.glyphs[5]?.commandsBlob ?? -1] ?? [])], [0])
})

test('a family without the weight serves with another one, and the layer says which', async () => {
  // The layer must name the face that was really used: 600 was asked for, 700 came. Another slant
  // is no substitute, and Bebas Neue without an italic gives null.
  const { laidOut, derived } = await layOut('Hi', { family: 'Lora', weight: 600, italic: true })
  assert.deepEqual([laidOut?.style, derived?.fontMetaData[0]?.fontWeight], ['Bold Italic', 700])
  assert.equal((await layOut('Hi', { family: 'Bebas Neue', italic: true })).laidOut, null)
})

test('a text with a letter that the face lacks is left to Figma', async () => {
  const { laidOut, blobs } = await layOut('Hi 🎉')
  assert.equal(laidOut, null)
  // "H" and "i" mustn't leave blobs behind when the text fails on its last letter.
  assert.equal(blobs.length, 0)
})

test('a text whose letters change beside each other is left to Figma, though the face has them', async () => {
  // A real Devanagari file makes sure that the letters are there, so that null can't come from a
  // missing one.
  const file = import.meta.resolve('@fontsource/poppins/files/poppins-devanagari-400-normal.woff2')
  service.answerOnce('GET /l/font', { body: readFileSync(new URL(file)) })
  assert.equal((await layOut('नमस्ते', { family: 'Poppins' })).laidOut, null)
})

test('a service that stalls costs the text its outlines, and is asked again next time', async () => {
  // The clock has to be replaced before the layout starts its timeout, and moved only once the
  // request has arrived. The request names the distinct letters in order, "aitw" for "wait".
  // setImmediate isn't replaced, so the loop can go on waiting.
  mock.timers.enable({ apis: ['setTimeout'] })
  service.answerOnce('GET /css2', { stall: true })
  const stalled = layOut('wait')
  while (service.requestsTo('GET /css2').at(-1)?.query.get('text') !== 'aitw') await new Promise(setImmediate)
  mock.timers.tick(10_000)
  assert.equal((await stalled).laidOut, null)
  mock.timers.reset()
  assert.ok((await layOut('wait')).laidOut)
})

test('a sample is as wide as its letters', async () => {
  const face = { family: 'Inter', weight: 400, italic: false, style: 'Regular' }
  const sample = (letterSpacing: number) =>
    figmaSampleText({ text: 'Ag', face, fontSize: 100, leading: 1, letterSpacing, addBlob: () => 0 })
  const [tight, wide] = [await sample(0), await sample(10)]
  assert.ok(tight && wide && tight.width > 100 && tight.width < 150)
  // Two letters have one gap, so a spacing of 10 adds 10 and not 20.
  assert.equal(Math.round(wide.width - tight.width), 10)
})
