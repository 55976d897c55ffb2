/*
 * Checks how palettes and style descriptions from outside are brought into bounds: similar colours
 * merge, shares are scaled to 100, and long texts and lists are cut. A description without a
 * readable colour gives null instead of a partly filled result.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { parseDna } from '#shared/styles/style-dna.ts'
import { hexToLab, normalizeStylePalette } from '#shared/styles/style-palette.ts'

const palette = (...colours: [hex: string, share: number][]) =>
  normalizeStylePalette(colours.map(([hex, share]) => ({ name: hex, hex, role: '', share })))
const sharesOf = (colours: ReturnType<typeof palette>) => colours.map(({ share }) => share)

test('colours that look alike become one, and the shares make 100', () => {
  // The short hex is dropped and the two creams add up to 40. Of the remaining 95, 40 makes 42%,
  // 40 makes 42% and 15 makes 16%.
  const merged = palette(['#1a1a1a', 40], ['F4EBDD', 30], ['#C8102E', 15], ['#F6EEDF', 10], ['#fff', 50])
  assert.deepEqual(
    merged.map(({ hex, share }) => [hex, share]),
    [
      ['#1A1A1A', 42],
      ['#F4EBDD', 42],
      ['#C8102E', 16],
    ],
  )
  // The eighth colour falls away, which leaves a sum of 160. Rounding gives 31, 19, 13, 13, 13, 6
  // and 6, one too many, and the first share gives it up.
  const many = ['#ff0000', '#00ff00', '#0000ff', '#ffff00', '#00ffff', '#ff00ff', '#ffffff', '#000000']
  const shares = [50, 30, 20, 20, 20, 10, 10, 5]
  assert.deepEqual(
    sharesOf(palette(...many.map((hex, index): [string, number] => [hex, shares[index] ?? 0]))),
    [30, 19, 13, 13, 13, 6, 6],
  )
  // Without any shares each colour still gets 1, and the first takes the rest.
  assert.deepEqual(sharesOf(palette(['#ff0000', 0], ['#00ff00', 0], ['#0000ff', 0])), [98, 1, 1])
})

test('a colour is read with or without its sign, a short one is none', () => {
  assert.ok(Math.abs((hexToLab(' ffffff ')?.[0] ?? 0) - 100) < 0.01)
  assert.deepEqual([hexToLab('#FFF'), hexToLab('#GGGGGG')], [null, null])
})

test('the look of a strange style is cut to size, or counts as none', () => {
  assert.equal(parseDna({ medium: 'ink', palette: [{ name: 'x', hex: 'red' }] }), null)
  const dna = parseDna({
    type: 'opera',
    medium: ` ink\n on   paper ${'x'.repeat(500)}`,
    palette: [{ name: 'Ink', hex: '#111111ff', share: '3', role: 'line' }],
    recurringMotifs: ['', 'a cat', 7, ...Array.from({ length: 20 }, String)],
  })
  assert.deepEqual(
    [dna?.type, dna?.medium.slice(0, 12), dna?.medium.length, dna?.camera, dna?.recurringMotifs.length],
    ['illustration', 'ink on paper', 400, null, 12],
  )
})
