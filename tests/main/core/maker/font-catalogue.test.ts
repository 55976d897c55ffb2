import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { fetchCatalogue, listGoogleFonts, mapFont, parseWeights } from '#main/core/maker/font-catalogue.ts'
import { startFontService } from '#stand-ins/fonts.ts'

const service = await startFontService()
Object.assign(process.env, service.environment)
after(() => service.close())

test('a failed fetch leaves the next one free, and one success serves everybody', async () => {
  const failures: [answer: object, message: string][] = [
    [{ status: 403 }, 'Google Fonts API responded 403'],
    [{ body: { items: [] } }, 'Google Fonts API returned no families'],
  ]
  for (const [answer, message] of failures) {
    service.answerOnce('GET /webfonts/v1/webfonts', answer)
    await assert.rejects(listGoogleFonts(), { message })
  }
  // Both calls begin before an answer is there, and strict equality shows that they get the very
  // same array. Five calls in this test make three requests: two that fail and one that is shared.
  const [first, second] = await Promise.all([listGoogleFonts(), listGoogleFonts()])
  assert.equal(first[0]?.family, 'Inter')
  assert.equal(second, first)
  assert.equal(await listGoogleFonts(), first)
  assert.equal(service.requests.length, failures.length + 1)
})

test('families and weights are read from what the catalogue calls them', () => {
  // Of '900', '300', '300italic', '1100' and 'bold' two remain, in rising order. Without a list
  // the answer is 400.
  const weights: [variants: unknown, weights: number[]][] = [
    [['italic', 'regular'], [400]],
    [
      ['900', '300', '300italic', '1100', 'bold'],
      [300, 900],
    ],
    [undefined, [400]],
  ]
  for (const [variants, expected] of weights) assert.deepEqual(parseWeights(variants), expected)
  assert.equal(mapFont({ family: ' ' }), null)
  assert.equal(mapFont({ family: ' Lora ' })?.category, 'sans-serif')
})

test('without a key there are all families as well, the best known first', async () => {
  delete process.env['GOOGLE_FONTS_API_KEY']
  const families = await fetchCatalogue()
  assert.ok(families.length > 1_500)
  assert.equal(new Set(families.map(({ family }) => family)).size, families.length)
  assert.equal(families[0]?.family, 'Inter')
  const lora = families.find(({ family }) => family === 'Lora')
  assert.deepEqual([lora?.category, lora?.weights], ['serif', [400, 500, 600, 700]])
  assert.ok(lora?.subsets.includes('latin-ext'))
})
