/*
 * Checks the shared brand helpers on small literal inputs: scoring of archetypes, cleaning of
 * colours and fonts, ink and paper, and the cutting of texts. Each test hands its data straight to
 * the helpers and compares what comes back, so the tests share no state and can run in any order.
 * Much of the input is damaged or lies at a limit, because the fallbacks are what is pinned here.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { scoreArchetypes } from '#shared/brands/brand-archetypes.ts'
import {
  brandInk,
  brandPaper,
  colorScale,
  normalizePreferredColors,
  sanitizeBrandColors,
} from '#shared/brands/brand-colors.ts'
import { normalizeFontSets } from '#shared/brands/brand-fonts.ts'
import { briefBlockers, clipText, legacyBrandSummary } from '#shared/brands/brand-text.ts'
import { contrastRatio } from '#shared/colors.ts'

test('sliders are scored against every archetype, what is no number counts as neutral', () => {
  // The text '90' is not read as 90: it counts as neutral like null and like the sliders that are
  // absent.
  const neutral = scoreArchetypes({ calmBold: '90', playfulSerious: null })
  assert.deepEqual(
    neutral.top3.map(({ key, fit, percent }) => [key, fit, percent]),
    [
      ['creator', 0.805, 22],
      ['sage', 0.8, 19],
      ['lover', 0.789, 14],
    ],
  )
  // Gives four sliders one value; the callers add the other two. With -20 and 130 the four lie
  // beyond the 0 and 100 of those two, so values off the scale are covered as well.
  const all = (value: number) =>
    Object.fromEntries(
      ['traditionInnovation', 'playfulSerious', 'approachableExclusive', 'calmBold'].map((key) => [
        key,
        value,
      ]),
    )
  const everyman = scoreArchetypes({ ...all(-20), communityIndividual: 0, groundedVisionary: 0 }).top3[0]
  const magician = scoreArchetypes({ ...all(130), communityIndividual: 100, groundedVisionary: 100 }).top3[0]
  assert.deepEqual([everyman?.key, everyman?.percent], ['everyman', 82])
  assert.deepEqual([magician?.key, magician?.percent], ['magician', 33])
})

test('a palette keeps each core role once, and a repeated colour takes none', () => {
  // Black without its # is the same colour again, so it is dropped and does not use up "dominant".
  // White can take that role, and red, which asks for it next, becomes "additional". A missing
  // name falls back to the hex value.
  const palette = sanitizeBrandColors([
    { hex: '#000000', role: 'secondary', name: ' Night ' },
    { hex: '000000', role: 'dominant' },
    { hex: '#FFFFFF', role: 'dominant' },
    { hex: '#ff0000', role: 'dominant' },
    { hex: '#abc', role: 'accent' },
    'text',
  ])
  assert.deepEqual(palette, [
    { hex: '#000000', name: 'Night', role: 'secondary' },
    { hex: '#ffffff', name: '#ffffff', role: 'dominant' },
    { hex: '#ff0000', name: '#ff0000', role: 'additional' },
  ])
})

test('wishes for colours take short labels only under the role "other"', () => {
  // A bare string gets the role "primary". The emoji takes two code units, so a cut after 40 would
  // leave half of it; the label ends at 39 instead.
  const wishes = [
    ' AbCdEf ',
    { hex: '#111111', role: 'accent', label: 'x' },
    { hex: '#222222', role: 'other', label: `${'y'.repeat(39)}🥐 and more` },
  ]
  assert.deepEqual(normalizePreferredColors(wishes), [
    { hex: '#abcdef', role: 'primary' },
    { hex: '#111111', role: 'accent' },
    { hex: '#222222', role: 'other', label: 'y'.repeat(39) },
  ])
})

test('ink is dark, paper is light, and black on white has the full contrast', () => {
  // Neither pastel is dark enough for ink, hence the fixed #111111 until a dark colour joins them.
  const pastels = [{ hex: '#ffd6e0' }, { hex: '#d6f5ff' }]
  assert.equal(brandInk('dark', pastels), '#111111')
  assert.equal(brandInk('dark', [{ hex: '#102040' }, ...pastels]), '#102040')
  assert.equal(brandPaper([{ hex: '#102040' }]), '#ffffff')
  // White has luminance 1 and black 0: (1 + 0.05) / (0 + 0.05) = 21.
  assert.equal(contrastRatio('#000000', '#ffffff'), 21)
  // Black cannot get darker, so two neighbouring steps are equal. The step before them is 4d, 77
  // of 255, about 30 percent of the way to white.
  assert.deepEqual(
    colorScale('#000000')
      .map(({ hex }) => hex)
      .slice(3, 6),
    ['#4d4d4d', '#000000', '#000000'],
  )
})

test('font sets with roles become one chosen set with a body face', () => {
  // The locked Lora becomes the chosen set and takes Inter, which has the role "body", as its body
  // face. Inter names no source and gets "google".
  const sets = normalizeFontSets([
    { family: 'Inter', category: 'sans-serif', roles: ['body'] },
    { family: 'Lora', category: 'serif', locked: true, source: 'local' },
  ])
  assert.deepEqual(sets[1], {
    family: 'Lora',
    category: 'serif',
    source: 'local',
    reason: '',
    body: { family: 'Inter', category: 'sans-serif', source: 'google' },
    selected: true,
  })
  assert.equal(sets[0]?.selected, undefined)
})

test('texts are cut at sentences or words and never inside a quotation', () => {
  // "Eleven on." fills 10 of 16 characters and is a good enough end; "Short one." fills 10 of 20
  // and is not, so the cut moves on to a word. Quotation marks pair differently by language: «
  // closes in »Korn« but opens in « Le Pain ».
  const cases: [text: string, max: number, cut: string][] = [
    ['Eleven on. And more words here', 16, 'Eleven on.'],
    ['Short one. And more words here', 20, 'Short one. And more'],
    ['A word with an extraordinarily long end', 20, 'A word with an extra'],
    ['He said "stop." Then he walked on', 20, 'He said "stop."'],
    ['A long name called "The Very Long One"', 30, 'A long name called'],
    ['Das „Roggen“ und das »Korn« am alten Hafen', 35, 'Das „Roggen“ und das »Korn« am'],
    ['Piekarnia „Żyto" przy starym porcie', 30, 'Piekarnia „Żyto" przy starym'],
    ['« Le Pain » et « Le Grand Four du port »', 30, '« Le Pain » et'],
    ['  whole  ', 5, 'whole'],
    ['Fresh🥐🥐', 6, 'Fresh'],
  ]
  for (const [text, max, cut] of cases) assert.equal(clipText(text, max), cut)
})

test('a brief says what it still lacks, an old brand gets its summary', () => {
  assert.deepEqual(briefBlockers({ name: ' Untitled BRAND ', companyDescription: 'x'.repeat(499) }), [
    'name',
    'description',
  ])
  assert.equal(legacyBrandSummary('One sentence only.', 'Look.'), null)
  // Two sentences of the first text are kept, then the second text follows with an ellipsis.
  assert.equal(
    legacyBrandSummary('We bake. We sell. We rest.', 'Warm light'),
    'We bake. We sell. Warm light…',
  )
})
