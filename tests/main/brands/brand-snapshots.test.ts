/*
 * Checks that a brand taken out with getBrandSnapshot can be put back with insertBrandFromSnapshot
 * as a separate brand, and that malformed input is repaired, dropped or refused. One studio is
 * opened for all tests, so brands of earlier tests still hold their names when later ones run. The
 * first test makes the round trip through JSON, while the later ones write their input by hand to
 * reach damaged, long and large values.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { writeBrandEssenceCache } from '#main/brands/brand-caches.ts'
import { insertBrandPatterns, setBrandPatternSelection } from '#main/brands/brand-patterns.ts'
import { getBrandSnapshot, insertBrandFromSnapshot } from '#main/brands/brand-snapshots.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { type PatternRecipe, sanitizeEditedRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { migrateBrandStores, moodImage } from '../../support/brands.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateBrandStores()

const recipe = sanitizeEditedRecipe({ background: '#ffffff', colors: ['#102040'] }, [], 7) as PatternRecipe

test('a brand survives the way to another installation, with new ids for itself and its patterns', () => {
  const { id } = createBrand({
    name: 'Salt',
    industry: 'Bakery',
    sliders: { calmBold: 90 },
    productFileNames: ['bread.png'],
    logoFileName: 'logo.png',
    preferredFonts: { family: 'Lora' },
  })
  const pattern = {
    brandId: id,
    name: 'Dots',
    why: 'Quiet',
    use: 'print',
    generatorVersion: 3,
    recipe,
  } as const
  // The second pattern descends from the first, so parentId has to be translated together with the
  // ids.
  insertBrandPatterns([
    { ...pattern, id: 'first', parentId: null, source: 'ai' },
    { ...pattern, id: 'second', parentId: 'first', source: 'edit' },
  ])
  // The second picture names a pattern, which is one more place where an old pattern id has to be
  // replaced.
  updateBrand(id, {
    colors: [{ hex: '#102040', name: 'Night', role: 'dominant' }],
    moodImages: [
      moodImage('a', { hero: true, department: 'A', slot: 1 }),
      moodImage('b', { purpose: 'pattern', patternId: 'second', objectId: 'can' }),
    ],
    imagePrompts: [{ title: 'Table', prompt: 'A quiet table' }],
    logoIdea: 'A grain',
    fonts: [{ family: 'Inter' }],
    description: 'Morning light',
  })
  setBrandPatternSelection(id, ['second'])
  writeBrandEssenceCache(id, 'Low sun.', 'hash')

  // Going through JSON text drops undefined fields and the types, as happens to data that leaves
  // the program.
  const snapshot: unknown = JSON.parse(JSON.stringify(getBrandSnapshot(id)))
  const copy = insertBrandFromSnapshot(snapshot, { nameSuffix: '(imported)' })
  const [first, second] = copy.patterns
  // The selection held 'second' and must now hold the new id of that same pattern. The copies are
  // told apart by their order.
  assert.deepEqual(
    [copy.name, second?.parentId, copy.patternSelection],
    ['Salt (imported)', first?.id, [second?.id]],
  )
  assert.equal(copy.moodImages?.[1]?.patternId, second?.id)
  // The suffixed name is taken by the first copy, so the second one gets a number after the
  // suffix.
  assert.equal(insertBrandFromSnapshot(snapshot, { nameSuffix: '(imported)' }).name, 'Salt (imported) 2')

  // These fields differ between the two brands by design or carry pattern ids, so they are blanked
  // on both sides. All that is left has to be equal.
  const changes = { name: '', updatedAt: 0, patterns: [], patternSelection: [] }
  const comparable = (brandId: string) => {
    const taken = getBrandSnapshot(brandId)
    const moodImages = taken?.moodImages?.map((image) => ({ ...image, patternId: undefined }))
    return { ...taken, ...changes, moodImages }
  }
  assert.deepEqual(comparable(copy.id), comparable(id))
  assert.equal(getBrand(id)?.name, 'Salt')
})

test('a large board arrives with all its pictures', () => {
  const moodImages = Array.from({ length: 70 }, (_, index) => moodImage(`picture-${index}`))
  const { moodImages: arrived } = insertBrandFromSnapshot({ name: 'Thyme', moodImages })
  assert.deepEqual(
    arrived?.map(({ id }) => id),
    moodImages.map(({ id }) => id),
  )
})

test('whatever a pack holds is repaired or dropped', () => {
  // The parent is not among the patterns handed in, so the link has to become null.
  const pattern = { id: 'one', recipe, parentId: 'gone' }
  const brand = insertBrandFromSnapshot({
    name: ' Pepper ',
    status: 'generating',
    imageryStyle: 'mixed',
    createdAt: 'yesterday',
    discoveryState: { brief: 'true' },
    colors: [{ hex: '#102040' }, { hex: '#102040' }],
    patterns: [pattern, pattern, { id: 'two', recipe: 'dots' }, 7],
    moodImages: [
      { id: 'a', status: 'processing', fileName: 'a.png', purpose: 'pattern', patternId: 'two', slot: 0 },
      { id: 'b', department: 'Z' },
      { id: 'b', fileName: 'late.png' },
    ],
  })
  // Of four pattern entries one survives: the repeated id, the recipe that is text and the bare
  // number go. Two equal colours become one, and 'mixed' without a level gives 30.
  assert.deepEqual(
    [brand.status, brand.illustrationLevel, brand.patternMode, brand.colors?.length, brand.patterns.length],
    ['done', 30, null, 1, 1],
  )
  assert.equal(brand.patterns[0]?.parentId, null)
  assert.equal(brand.createdAt, brand.updatedAt)
  assert.equal(getBrandSnapshot(brand.id)?.discoveryState.brief, false)
  const blank = { model: '', modelLabel: '', title: '', prompt: '' }
  // Picture a was processing but has a file, so it counts as completed; it loses the link to the
  // dropped pattern 'two' and its slot 0. Picture b has no file and fails, and the later b is
  // dropped although it has one.
  assert.deepEqual(brand.moodImages, [
    { id: 'a', ...blank, status: 'completed', fileName: 'a.png', error: null, purpose: 'pattern' },
    { id: 'b', ...blank, status: 'failed', fileName: null, error: 'Image missing from the imported pack.' },
  ])
  // Both values are finite but far above the largest integer that a JavaScript number holds
  // exactly. The date falls back to the time of the insert, and the pattern stays.
  const beyondNumbers = { createdAt: 1e18, patterns: [{ ...pattern, generatorVersion: 1e18 }] }
  const salvaged = insertBrandFromSnapshot({ name: 'Chili', archetypeScores: [null], ...beyondNumbers })
  assert.deepEqual(
    [salvaged.createdAt, salvaged.patterns.length, salvaged.archetypeScores?.length],
    [salvaged.updatedAt, 1, 12],
  )
  assert.throws(() => insertBrandFromSnapshot({ name: ' ' }), /^Error: Brand pack has no brand name\.$/)
})

test('long lists made to keep the studio busy for hours are read in a moment', () => {
  const hexes = Array.from({ length: 200_000 }, (_, index) => `#${index.toString(16).padStart(6, '0')}`)
  // CPU time of this process is measured instead of the clock, so that waiting for other programs
  // does not count.
  const before = process.cpuUsage()
  const brand = insertBrandFromSnapshot({
    name: 'Saffron',
    colors: hexes.slice(0, 60_000).map((hex) => ({ hex })),
    patterns: [{ id: 'one', recipe: { background: '#ffffff', colors: hexes.toReversed() } }],
  })
  const seconds = process.cpuUsage(before).user / 1e6
  // All 60,000 colours differ and stay, while the recipe keeps 4 of its 200,000.
  assert.deepEqual([brand.colors?.length, brand.patterns[0]?.recipe.colors.length], [60_000, 4])
  assert.ok(seconds < 6, `${seconds} s`)
})

test('a long brief arrives whole', () => {
  // 43 characters times 300, less the trimmed space, make 12,899, which is under the limit that
  // the next test looks for.
  const companyDescription = 'We bake bread with salt from our own mine. '.repeat(300).trim()
  assert.equal(
    insertBrandFromSnapshot({ name: 'Sól', companyDescription }).companyDescription,
    companyDescription,
  )
})

test('names and texts from another computer are no longer than those of this one', () => {
  const endless = 'Salt and bread. '.repeat(200_000)
  const brand = insertBrandFromSnapshot({
    name: endless,
    companyDescription: endless,
    logoIdea: endless,
    colors: [{ hex: '#102040', name: endless, role: 'dominant' }],
    archetypeScores: [{ key: 'sage', name: endless }],
    moodImages: [{ ...moodImage('a'), title: endless, prompt: endless }],
  })
  assert.ok(brand.name.length <= 80, brand.name)
  // The lower bound matters too: a limit that cut the text much shorter would lose real briefs.
  assert.ok(brand.companyDescription.length > 15_000 && brand.companyDescription.length <= 20_000)
  // One uncut text alone has 3.2 million characters, so this catches any field that the lines
  // above do not look at.
  assert.ok(JSON.stringify(brand).length < 100_000)
})
