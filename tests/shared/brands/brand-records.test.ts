/*
 * Pins the cleaning of brand data from people, imports and models, and the text that describes a
 * brand to models. Fields and pattern recipes pass through functions that repair what they can and
 * refuse what leaves nothing usable; a round of patterns is then filled up to three with built-in
 * ones. The description is put together from labelled lines, and empty fields give no line.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { NEUTRAL_SLIDERS } from '#shared/brands/brand-archetypes.ts'
import {
  normalizeAgeRange,
  normalizeFontsForImport,
  readTypeface,
  sanitizeBrandLogoVariants,
} from '#shared/brands/brand-fields.ts'
import { buildBrandFacts, buildBrandStyleLayer, sliderAdjectives } from '#shared/brands/brand-prompts.ts'
import { openingSentences } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { fallbackProposals, sanitizePatternRound } from '#shared/brands/patterns/pattern-proposals.ts'
import {
  patternPaletteScale,
  sanitizeEditedRecipe,
  sanitizePatternLogo,
  sanitizePatternRecipe,
} from '#shared/brands/patterns/pattern-recipes.ts'
import { visibleDifference } from '#shared/colors.ts'

test('logo variants keep drawable files once, with short labels', () => {
  const variants = sanitizeBrandLogoVariants({
    negative: ' white.svg ',
    mono: 'mono.png',
    colored: ['a.SVG', 'a.SVG ', 'b.png', '../c.svg', 'd.svg'],
    names: { 'a.SVG': ` Deep\n sea ${'x'.repeat(50)}`, 'b.png': 'gone' },
  })
  // Spaces are trimmed before duplicates are dropped, so a.SVG comes once. PNG files and the path
  // with ../ fall out, and the name of b.png goes with its file. The label is cut at 40
  // characters: 'Deep sea ' has 9, plus 31 x.
  assert.deepEqual(variants, {
    negative: 'white.svg',
    colored: ['a.SVG', 'd.svg'],
    names: { 'a.SVG': `Deep sea ${'x'.repeat(31)}` },
  })
})

test('a text that is too long for its place ends with a whole sentence, or shows that it goes on', () => {
  // The text has 67 characters, its first two sentences 58. So 60 holds two sentences and 50 only
  // the first. 30 holds no whole sentence of the shortened text, which is cut before its comma and
  // marked with an ellipsis.
  const text = 'We bake. Each loaf rests for a day, and nobody hurries it. Come by!'
  assert.equal(openingSentences(text, 200), text)
  assert.equal(openingSentences(text, 60), 'We bake. Each loaf rests for a day, and nobody hurries it.')
  assert.equal(openingSentences(text, 50), 'We bake.')
  assert.equal(openingSentences(text.slice(9), 30), 'Each loaf rests for a day…')
})

test('ages are put in order, and families that could break a style sheet are refused', () => {
  // Text becomes a number, 80 is held to 65, and the pair is sorted. Half a range counts as none
  // and gives 15 to 50.
  assert.deepEqual(normalizeAgeRange(['80', 10]), [10, 65])
  assert.deepEqual(normalizeAgeRange([30]), [15, 50])
  for (const family of ['a;b', 'x'.repeat(81), 'a"', 'a\u0001b']) assert.equal(readTypeface({ family }), null)
  const sets = normalizeFontsForImport(
    Array.from({ length: 13 }, (_, n) => ({ family: `F${n}`, body: { family: `F${n}` } })),
  )
  // The thirteenth set is over the limit, and a body with the same family as its heading is left
  // out.
  assert.equal(sets.length, 12)
  assert.equal(sets[0]?.body, undefined)
})

const palette = [
  { hex: '#102040', name: 'Night', role: 'dominant' as const },
  { hex: '#f0e0d0', name: 'Sand', role: 'secondary' as const },
]

test("a model's pattern is pulled onto the brand's colours, a person's keeps its own", () => {
  const raw = {
    background: '#112244',
    colors: ['#112244', '#ffeecc'],
    sides: 2.5,
    gap: 1.5,
    seed: -5,
    random: 'true',
  }
  const recipe = sanitizePatternRecipe(raw, ['#102040', '#f0e0d0'], false, 1)
  // Both colours snap to the palette, and the ink that is then equal to the background is dropped.
  // sides comes out whole, the negative seed becomes 0, and the text 'true' is not taken for true.
  assert.deepEqual(
    [recipe?.background, recipe?.colors, recipe?.sides, recipe?.seed, recipe?.random],
    ['#102040', ['#f0e0d0'], 3, 0, false],
  )
  assert.deepEqual(sanitizeEditedRecipe(raw, ['#102040'], 1)?.colors, ['#ffeecc'])
  // With false as the third argument a logo motif is refused. The recipe after it has no ink left
  // once its background colour is taken out.
  assert.equal(sanitizePatternRecipe({ ...raw, motif: 'logo' }, [], false, 1), null)
  assert.equal(sanitizePatternRecipe({ background: '#fff000', colors: ['#fff000'] }, [], false, 1), null)
})

test('path data with anything but drawing commands is refused', () => {
  const box = { x: 0, y: 0, w: 1, h: 1 }
  assert.ok(sanitizePatternLogo({ d: ' M0 0L1 1Z ', box }))
  assert.equal(sanitizePatternLogo({ d: 'M0 0"/><script>', box }), null)
  assert.equal(sanitizePatternLogo({ d: 'M0 0', box: { ...box, w: 0 } }), null)
})

test('a round of patterns ends with three, whatever the model answered', () => {
  // An answer that cannot be read gives the verdict maybe and three built-in patterns, named in
  // the language passed in.
  const nothing = sanitizePatternRound('?', palette, false, 7, 'pl')
  assert.deepEqual(
    [nothing.verdict, nothing.proposals.map(({ name }) => name)],
    ['maybe', ['Fala ton w ton', 'Lastriko', 'Delikatne kropki']],
  )
  const logo = { recipe: { motif: 'logo', background: '#102040', colors: ['#f0e0d0'] } }
  // The second logo pattern differs only in size and is not kept, so two built-in ones follow the
  // first.
  const round = sanitizePatternRound(
    { proposals: [logo, { recipe: { ...logo.recipe, size: 50 } }] },
    palette,
    true,
    7,
    'en',
  )
  assert.deepEqual(
    round.proposals.map(({ recipe }) => recipe.motif),
    ['logo', 'lines', 'terrazzo'],
  )
})

test('the built-in patterns show on a black and white brand too', () => {
  const blackAndWhite = [
    { hex: '#000000', name: 'Black', role: 'dominant' as const },
    { hex: '#ffffff', name: 'White', role: 'secondary' as const },
  ]
  // Each row is a background followed by its inks. Black and white have no hue, so lightness alone
  // has to separate them; the second group is for a brand with white only.
  assert.deepEqual(
    [blackAndWhite, blackAndWhite.slice(1)].map((colors) =>
      fallbackProposals(colors, 'en', 7).map(({ recipe }) => [recipe.background, ...recipe.colors]),
    ),
    [
      [
        ['#000000', '#4d4d4d'],
        ['#e6e6e6', '#8c8c8c', '#ffffff'],
        ['#ffffff', '#d9d9d9'],
      ],
      [
        ['#d9d9d9', '#adadad'],
        ['#ffffff', '#d9d9d9', '#d9d9d9'],
        ['#ffffff', '#d9d9d9'],
      ],
    ],
  )
})

test('an ink that nobody could tell from its ground moves on to the next tone that shows', () => {
  const colors = [
    { hex: '#f3ebdd', name: 'Linen', role: 'dominant' as const },
    { hex: '#000000', name: 'Black', role: 'secondary' as const },
    { hex: '#33475b', name: 'Slate', role: 'accent' as const },
  ]
  // The scales come in the order of the colours, and each becomes a lookup from step to hex.
  const [linen, black, slate] = patternPaletteScale(colors).map(({ stops }) =>
    Object.fromEntries(stops.map(({ step, hex }) => [step, hex])),
  )
  // Linen 200 on linen 100 is too close and moves to 500, while a slate ink beside it stays. Slate
  // 600 on slate 700 is also one step away but can be seen, so it stays: the visible difference
  // decides, not the number of steps.
  const cases: [
    background: string | undefined,
    inks: (string | undefined)[],
    seen: (string | undefined)[],
  ][] = [
    [linen?.[100], [linen?.[200]], [linen?.[500]]],
    [linen?.[100], [linen?.[200], slate?.[500]], [linen?.[500], slate?.[500]]],
    [black?.[700], [linen?.[100]], [linen?.[100]]],
    [slate?.[700], [slate?.[600]], [slate?.[600]]],
  ]
  for (const [background, inks, seen] of cases) {
    // The name is 59 digits and an emoji of two code units, 61 in all; a cut at 60 would leave
    // half an emoji.
    const answer = {
      proposals: [{ name: '123456789'.repeat(7).slice(0, 59) + '🍞', recipe: { background, colors: inks } }],
    }
    const [proposal] = sanitizePatternRound(answer, colors, false, 7, 'en').proposals
    assert.deepEqual(proposal?.recipe.colors, seen)
    assert.equal(proposal?.name.length, 59, 'no half emoji')
  }
  const pale = fallbackProposals(colors.slice(0, 1), 'en', 7)
  for (const { recipe } of pale) {
    for (const ink of recipe.colors) assert.ok(visibleDifference(ink, recipe.background) > 0.03)
  }
})

/**
 * The sliders sit at the edges: 65 is bold, 35 is grounded, and 64.9 still says nothing. The cast
 * is needed because only some fields of a brand are filled in.
 */
const brand = {
  name: 'Salt',
  industry: 'Bakery',
  companyDescription: 'We bake.',
  targetAudience: 'Neighbours',
  ageRange: [18, 65],
  sliders: { ...NEUTRAL_SLIDERS, calmBold: 65, groundedVisionary: 35, playfulSerious: 64.9 },
  archetype: 'sage',
  colors: null,
  preferredColors: [{ hex: '#102040', role: 'base' }],
  fonts: null,
  typographyStyle: 'classic',
  imageryStyle: 'mixed',
  illustrationLevel: 30,
  imageryNote: '',
  illustrationSystem: null,
  brandContext: null,
  creativePlatform: null,
  description: 'Morning light',
  logoSummary: null,
  avoidList: '',
} as unknown as Brand

test('a brand describes itself to models in labelled lines', () => {
  assert.deepEqual(sliderAdjectives(brand.sliders), ['bold', 'grounded'])
  // colors is null, so preferredColors supply the palette. fonts, logoSummary and the empty
  // avoidList give no line, and the upper age of 65 is written as 65+.
  assert.equal(
    buildBrandFacts(brand),
    [
      'Brand: Salt · Bakery.',
      'Current brief (authoritative): We bake.',
      'Audience: Neighbours; age 18–65+.',
      'Personality: Sage archetype — Wise, truthful, analytical. Traits: wise, knowledgeable, analytical, truthful, considered, expert.',
      'Overall feel: bold, grounded.',
      'Color palette (exact hex): #102040 (base).',
      'Typography feel: classic (elegant serif, timeless authority).',
      'Imagery medium: photo-led hybrid (30/100) — realistic photography and illustration integrate inside the same frame.',
      'Mood: Morning light.',
    ].join('\n'),
  )
})

test('a text that ends its own sentence gets no second full stop', () => {
  const facts = buildBrandFacts({
    ...brand,
    targetAudience: 'Neighbours.',
    description: 'Morning light.',
    logoSummary: 'Who is there?',
    avoidList: 'wheat ears',
  })
  assert.match(facts, /^Audience: Neighbours; age/m)
  // A question mark counts as an ending too, so only the wheat ears get a full stop.
  assert.match(facts, /\nMood: Morning light\.\nLogo concept: Who is there\?\nAvoid: wheat ears\.$/)
})

test('the style essence replaces the stored direction and leaves room for what is there', () => {
  // The avoid list has 6000 characters and the essence 8100, so the text has to be shortened to
  // stay under 7000, without losing the essence.
  const layer = buildBrandStyleLayer({ ...brand, avoidList: 'x '.repeat(3000) }, 'Essence. '.repeat(900))
  const direction = layer.split('\n').find((line) => line.startsWith('DIRECTION'))
  assert.ok(direction?.includes('Essence.') && !layer.includes('Morning light'))
  assert.ok(layer.length < 7000)
})
