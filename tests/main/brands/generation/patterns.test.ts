import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import sharp from 'sharp'
import { insertBrandPatterns, writeBrandPatternMark } from '#main/brands/brand-patterns.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { markKey } from '#main/brands/generation/pattern-mark.ts'
import { patternReferenceFile } from '#main/brands/generation/pattern-references.ts'
import { suggestBrandPatterns } from '#main/brands/generation/pattern-rounds.ts'
import {
  cloneBrandPattern,
  createBrandPattern,
  patternShotPlan,
  selectBrandPatterns,
} from '#main/brands/generation/pattern-versions.ts'
import { freshGuidedState } from '#main/brands/guided-build/build-state.ts'
import { runPatternStep } from '#main/brands/guided-build/pattern-step.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { patternObject } from '#shared/brands/patterns/pattern-objects.ts'
import type { PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { moodImage } from '../../../support/brands.ts'
import { whileDiskRefuses } from '../../../support/refusing-disk.ts'
import { until } from '../../../support/until.ts'

const { openRouter, userData, chats } = await openBrandStudio()

const current = ({ id }: Brand) => getBrand(id) ?? assert.fail('the brand is gone')
/**
 * Only part of a recipe, hence the cast. The functions that store a pattern accept it, and the
 * full recipe can be read from the pattern they return.
 */
const dots = {
  motif: 'dots',
  size: 40,
  gap: 1,
  background: '#ffffff',
  colors: ['#14532d'],
} as unknown as PatternRecipe

/**
 * Gives the brand a palette unless the changes bring another, because a round is refused for a
 * brand without colours.
 */
function addBrand(changes: Parameters<typeof updateBrand>[1] = {}): Brand {
  const { id } = createBrand({ name: 'Salt' })
  const colors = [{ hex: '#14532d', name: 'Fern', role: 'dominant' as const }]
  return updateBrand(id, { colors, ...changes }) ?? assert.fail('no brand')
}

/** As many patterns as earlier rounds would have left. */
function fillWithPatterns(brand: Brand, count: number): void {
  const { recipe } = createBrandPattern(brand.id, dots, 'First')
  insertBrandPatterns(
    Array.from({ length: count - 1 }, (_, index) => ({
      id: `${brand.id}-${index}`,
      brandId: brand.id,
      parentId: null,
      source: 'edit',
      name: `Pattern ${index}`,
      why: '',
      use: 'print',
      recipe,
      generatorVersion: 3,
    })),
  )
}

test('a round stores three patterns in the colours of the brand, and what the model thinks of them', async () => {
  const brand = addBrand({
    language: 'pl',
    moodImages: [
      moodImage('a', { prompt: 'Loaves\n on a  shelf' }),
      moodImage('b', { prompt: 'A disliked shelf', disliked: true }),
      moodImage('c', { prompt: 'A printed bag', purpose: 'pattern' }),
    ],
  })
  // Two rounds asked for at the same time become one: a single chat request goes out, and the
  // second caller gets the same three patterns although it asked for one.
  const [first, second] = await Promise.all([
    suggestBrandPatterns(brand.id),
    suggestBrandPatterns(brand.id, 1),
  ])
  assert.equal(chats().length, 1)
  assert.deepEqual(first, second)
  const { patterns, patternAssessment } = current(brand)
  assert.deepEqual(patterns, first)
  assert.deepEqual(
    patterns.map(({ name, source, recipe }) => [name, source, recipe.motif, recipe.background]),
    [
      ['Spokojna fala', 'ai', 'lines', '#0e381f'],
      ['Równe rzędy', 'ai', 'dashes', '#e8eeea'],
      ['Luźne okruchy', 'ai', 'terrazzo', '#e8eeea'],
    ],
  )
  assert.equal(patternAssessment?.verdict, 'yes')
  const { user } = chats()[0]!
  assert.match(user, /^Personality axes \(raw\): Traditional 0 \.\. Innovative 100: 50; Playful 0/m)
  assert.match(user, /^Language: pl$/m)
  assert.match(user, /^- Fern \(dominant\): 100 #e8eeea, .*, 900 #\w{6}$/m)
  // The pattern without the m flag ends at the end of the whole prompt, so this is the only
  // reference listed. The disliked image and the one made for a pattern are left out, and the line
  // break and double space in the prompt are reduced to single spaces.
  assert.match(user, /the user's own references\):\n- Loaves on a shelf$/)

  // The next round tells the model which patterns the brand has already.
  await suggestBrandPatterns(brand.id)
  assert.match(chats()[1]!.user, /^- Równe rzędy: dashes, brick, size 28, #e8eeea #\w{6}$/m)
})

test('a useless answer still gives patterns, and what cannot be stored is not paid for', async () => {
  const brand = addBrand()
  // An answer without JSON is replaced by a built-in idea, and the assessment falls back to
  // "maybe".
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('I would rather not.'))
  const [wave] = await suggestBrandPatterns(brand.id, 1)
  assert.equal(wave?.name, 'Tonal wave')
  assert.equal(current(brand).patternAssessment?.verdict, 'maybe')
  // The same answer again: the idea that the brand has already gives way to a new one.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer('{}'))
  assert.equal((await suggestBrandPatterns(brand.id, 1))[0]?.name, 'Terrazzo')

  const full = addBrand()
  // The limit is 60. With 59 stored, a round of three doesn't fit and is refused before the model
  // is asked, but a round of one still does and fills the last place.
  fillWithPatterns(full, 59)
  openRouter.requests.length = 0
  const tooMany = { message: 'This brand already has too many pattern versions.' }
  await assert.rejects(suggestBrandPatterns(full.id), tooMany)
  await assert.rejects(suggestBrandPatterns(createBrand({ name: 'New' }).id), {
    message: 'The brand has no palette yet.',
  })
  // A build doesn't end there.
  setBrandBuildState(full.id, freshGuidedState(false))
  // The guided build meets the same limit, yet it moves on to the review instead of failing, and
  // the chat log stays empty.
  await runPatternStep(full.id)
  assert.equal(current(full).buildState?.stage, 'patterns_review')
  assert.equal(chats().length, 0)
  await suggestBrandPatterns(full.id, 1)
  assert.equal(current(full).patterns.length, 60)
  assert.throws(() => createBrandPattern(full.id, dots, 'One more'), tooMany)
})

test('a round is stored also when the disk takes nothing for a while', async (t) => {
  t.mock.method(console, 'error', () => {})
  const brand = addBrand()
  const release = openRouter.hold(CHAT_ROUTE)
  // The round starts while the chat route is held. Only when its request is out is the answer
  // released, together with the refusing disk, so the result arrives when it can't be written at
  // once. It must be neither lost nor returned unsaved.
  const round = suggestBrandPatterns(brand.id)
  await until(() => chats().length === 1)
  await whileDiskRefuses(release)
  const saved = await round
  assert.equal(saved.length, 3)
  assert.deepEqual(current(brand).patterns, saved)
})

test('only a symbol out of the generated logo may be repeated', async () => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M0 0H9V9Z"/></svg>'
  const mark = { d: 'M0 0H9V9Z', fillRule: 'nonzero', box: { x: 0, y: 0, w: 9, h: 9 } }
  const media = join(userData, 'media')
  mkdirSync(media, { recursive: true })
  const recipe = { ...dots, motif: 'logo', size: 40 }
  const motifs = []
  // Both brands have the same drawing and the same stored mark, and the model proposes the same
  // logo recipe. Only the file name differs, so it alone decides: the uploaded logo is not
  // repeated, and the recipe falls back to lines without a logo.
  for (const logoSvgFileName of ['brand-logo-a.svg', 'brand-logo-upload-a.svg']) {
    writeFileSync(join(media, logoSvgFileName), svg)
    const brand = addBrand({ logoSvgFileName })
    // The key is computed from the text of the SVG, which ties the stored mark to exactly this
    // drawing.
    writeBrandPatternMark(brand.id, { key: markKey(svg), mark })
    openRouter.answerOnce(CHAT_ROUTE, chatAnswer(JSON.stringify({ proposals: [{ name: 'Mark', recipe }] })))
    const [pattern] = await suggestBrandPatterns(brand.id, 1)
    motifs.push([pattern?.recipe.motif, pattern?.recipe.logo])
  }
  assert.deepEqual(motifs, [
    ['logo', mark],
    ['lines', null],
  ])
})

test('an edit becomes a version of its own and may take the place of the one that was kept', () => {
  const brand = addBrand()
  const other = createBrandPattern(brand.id, dots, '')
  // An empty name becomes "Pattern", and one of about a hundred characters is cut to 60.
  const parent = createBrandPattern(brand.id, { ...dots, seed: 5 }, ` ${'Long '.repeat(20)}`)
  assert.deepEqual([other.name, parent.name.length, parent.recipe.seed], ['Pattern', 60, 5])
  selectBrandPatterns(brand.id, [other.id, parent.id])
  const edit = { ...dots, seed: undefined, colors: ['#ff0066'] }
  // What the edit leaves open comes from the parent: the undefined seed becomes 5, and the null
  // name becomes the parent's. The last argument lets the version take the parent's place in the
  // selection, so [other, parent] turns into [other, version]. The parent itself stays stored.
  const version = cloneBrandPattern(brand.id, parent.id, edit, null, true)
  assert.deepEqual(
    [version.parentId, version.name, version.recipe.seed, version.recipe.colors],
    [parent.id, parent.name, 5, ['#ff0066']],
  )
  const { patterns, patternSelection } = current(brand)
  assert.deepEqual(patterns, [other, parent, version])
  assert.deepEqual(patternSelection, [other.id, version.id])
  assert.throws(() => cloneBrandPattern(brand.id, 'nobody', dots, null), { message: 'Pattern not found.' })
  assert.throws(() => createBrandPattern(brand.id, { ...dots, colors: ['none'] }, ''), {
    message: 'The pattern needs a background and at least one colour.',
  })
})

test('at most two of the own patterns are kept, and the packshots show them', () => {
  const [brand, stranger] = [addBrand({ patternMode: null }), addBrand({ patternMode: null })]
  const foreign = createBrandPattern(stranger.id, dots, '')
  const [a, b, c] = ['a', 'b', 'c'].map((name) => createBrandPattern(brand.id, dots, name).id)
  // Duplicates are dropped before the limit of two applies, so [a, a, b, c] keeps a and b. Another
  // brand's pattern is ignored. The plan has two shots: a single kept pattern fills both, and an
  // empty selection gives none.
  const cases: [given: unknown, kept: unknown[], shown: unknown[]][] = [
    [
      [a, a, b, c],
      [a, b],
      [a, b],
    ],
    [[foreign.id, c], [c], [c, c]],
    [[], [], []],
  ]
  for (const [given, kept, shown] of cases) {
    assert.deepEqual(selectBrandPatterns(brand.id, given), kept)
    assert.deepEqual(
      patternShotPlan(current(brand)).map(({ id }) => id),
      shown,
    )
  }
  assert.throws(() => selectBrandPatterns(brand.id, 'a'), { message: 'Invalid pattern selection.' })
  selectBrandPatterns(stranger.id, [])
  // Both brands end with an empty selection. The one that had patterns selected before is in the
  // mode "suggest" and stays there, while for the one that never chose the empty selection means
  // "none".
  assert.deepEqual([current(brand).patternMode, current(stranger).patternMode], ['suggest', 'none'])
})

test('a packshot gets the pattern at the size that it has on the object', async () => {
  const brand = addBrand()
  // Squares of 10 mm.
  const checks = { ...dots, motif: 'checker', size: 20, gap: 0, organic: 0 }
  const pattern = createBrandPattern(brand.id, checks, 'Checks')
  const object = patternObject('business_cards') ?? assert.fail('no cards')
  const name = await patternReferenceFile(pattern, object)
  assert.equal(name, `brand-pattern-v3-${pattern.id.slice(0, 8)}-business_cards.png`)
  const { data, info } = await sharp(join(userData, 'media', name))
    .greyscale()
    .raw()
    .toBuffer({ resolveWithObject: true })
  // 1600 pixels stand for the 85 mm of the card, about 18.8 per millimetre. At the same scale 1035
  // pixels are 55 mm.
  assert.deepEqual([info.width, info.height], [1600, 1035])
  const row = [...data.subarray(0, info.width)]
  // Collects each x where the top row changes between dark and light. The comparisons with 128
  // bind tighter than !==, so two booleans are compared. A square of 10 mm is about 188.2 pixels
  // wide, which puts the edges near 188, 376, 565 and so on.
  const edges = row.flatMap((value, x) => (x > 1 && value > 128 !== (row[x - 1] ?? 0) > 128 ? [x] : []))
  // 85 mm hold eight and a half squares.
  assert.deepEqual(edges, [188, 377, 565, 753, 941, 1129, 1317, 1506])
  // Asking again for the same pattern and object gives the same file name.
  assert.equal(await patternReferenceFile(pattern, object), name)
})
