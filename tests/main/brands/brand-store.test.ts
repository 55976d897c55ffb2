/*
 * Checks the stored brand through its life: how it is created, changed, read and deleted, which
 * fields follow from others, and which writes are refused. All tests share one studio but make
 * their own brands and look them up by id, so leftovers do no harm. Where a test needs a value
 * that the store's functions would not write, writeColumn puts it straight into the table.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import {
  peekBrandProductShots,
  prependBrandMoodImages,
  takeBrandProductShots,
  updateBrandMoodImage,
} from '#main/brands/brand-board.ts'
import { readBrandbookPages, writeBrandbookPage } from '#main/brands/brand-caches.ts'
import { insertBrandPatterns } from '#main/brands/brand-patterns.ts'
import { createBrand, deleteBrand, getBrand, listBrands, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { getDatabase } from '#main/core/database/database.ts'
import type { BrandBuildState } from '#shared/brands/brands.ts'
import type { PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { migrateBrandStores, moodImage, writeColumn } from '../../support/brands.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateBrandStores()

/**
 * These values rank 'outlaw' first, which the tests below use to tell a derived archetype from a
 * chosen one.
 */
const BOLD = { calmBold: 100, traditionInnovation: 95 }

test('a new brand takes its archetype from the sliders and has decided against patterns', () => {
  const brand = createBrand({ name: '  Salt  ', sliders: BOLD, imageryStyle: 'mixed' })
  assert.deepEqual(
    [brand.name, brand.archetype, brand.archetypeScores?.[0]?.key, brand.patternMode, brand.status],
    ['Salt', 'outlaw', 'outlaw', 'none', 'draft'],
  )
  // The level of 30 comes from 'mixed', as no level was given.
  assert.deepEqual([brand.illustrationLevel, brand.imageryStyle, brand.ageRange], [30, 'mixed', [15, 50]])
  assert.throws(() => createBrand({ name: ' ' }), /^Error: Brand name is required\.$/)
})

test('a missing field keeps its value, null empties it, and a blank name changes nothing', () => {
  const { id } = createBrand({ name: 'Salt', industry: 'Bakery', targetAudience: 'Neighbours' })
  // A brand cannot be without a name, so null leaves 'Salt' in place while it empties the
  // industry.
  assert.equal(updateBrand(id, { name: null, industry: null })?.name, 'Salt')
  assert.deepEqual([getBrand(id)?.industry, getBrand(id)?.targetAudience], ['', 'Neighbours'])
  // The refused update also holds a valid audience. That it is not stored shows that the check
  // comes before any write.
  assert.throws(() => updateBrand(id, { name: '  ', targetAudience: 'Nobody' }), /name is required/)
  assert.equal(getBrand(id)?.targetAudience, 'Neighbours')
  // An unknown id gives null instead of an error.
  assert.equal(updateBrand('nobody', { name: 'x' }), null)
})

test('a new logo leaves nothing of the old one behind', () => {
  const { id } = createBrand({ name: 'Salt', logoFileName: 'a.png', logoSvgFileName: 'a.svg' })
  const old = { logoIdea: 'A grain', logoSummary: 'Calm', logoVariants: { mono: 'm.svg' } }
  updateBrand(id, old)
  // Trimmed, this is the stored file name, so the logo has not changed and all that belongs to it
  // stays.
  const same = updateBrand(id, { logoFileName: ' a.png ' })
  assert.deepEqual(
    [same?.logoSvgFileName, same?.logoIdea, same?.logoSummary, same?.logoVariants],
    ['a.svg', 'A grain', 'Calm', { mono: 'm.svg' }],
  )
  // The idea comes in the same call as the new file and survives; the SVG, the summary and the
  // variants were not given and are emptied.
  const changed = updateBrand(id, { logoFileName: 'b.png', logoIdea: 'A wave' })
  assert.deepEqual(
    [changed?.logoSvgFileName, changed?.logoIdea, changed?.logoSummary, changed?.logoVariants],
    [null, 'A wave', null, {}],
  )
})

test('what follows from a changed field is worked out again, and only that', () => {
  const { id } = createBrand({ name: 'Salt', industry: 'Bakery' })
  writeColumn(id, 'brand_context', 'We bake.')
  // The industry is the same once trimmed, and a new name does not make the context untrue.
  assert.equal(updateBrand(id, { industry: ' Bakery', name: 'Salt & Co' })?.brandContext, 'We bake.')
  // Null means that the context does not fit the present brief. The text itself is kept, so it
  // shows again once the industry is back at 'Bakery'.
  assert.equal(updateBrand(id, { industry: 'Brewery' })?.brandContext, null)
  assert.equal(updateBrand(id, { industry: 'Mill' })?.brandContext, null)
  assert.equal(
    updateBrand(id, { industry: 'Bakery' })?.brandContext,
    'We bake.',
    'a change of mind costs no text',
  )

  // An archetype sent along with the sliders wins, though the scores still rank by the sliders. It
  // outlasts an update without sliders, and gives way when sliders come alone, even with the same
  // values.
  const sage = updateBrand(id, { sliders: BOLD, archetype: 'sage' })
  assert.deepEqual([sage?.archetype, sage?.archetypeScores?.[0]?.key], ['sage', 'outlaw'])
  assert.equal(updateBrand(id, { avoidList: 'Beige' })?.archetype, 'sage')
  assert.equal(updateBrand(id, { sliders: BOLD })?.archetype, 'outlaw')

  // Level and style describe one choice, so setting either moves the other: 'illustrated' gives
  // 100, and 40 gives 'mixed'. A style that is not known ends at 30.
  const drawn = updateBrand(id, { imageryStyle: 'illustrated' })
  assert.deepEqual([drawn?.illustrationLevel, drawn?.imageryStyle], [100, 'illustrated'])
  const hybrid = updateBrand(id, { illustrationLevel: 40 })
  assert.deepEqual([hybrid?.illustrationLevel, hybrid?.imageryStyle], [40, 'mixed'])
  assert.equal(updateBrand(id, { imageryStyle: 'cubist' })?.illustrationLevel, 30)
})

test('newly chosen fonts become the user’s own pair only when there is one', () => {
  const { id } = createBrand({ name: 'Salt' })
  // Lora is second in the list but marked as selected, so it is the one taken over.
  const fonts = [{ family: 'Inter' }, { family: 'Lora', selected: true }]
  assert.equal(updateBrand(id, { fonts })?.preferredFonts, null)
  updateBrand(id, { preferredFonts: { family: 'Karla' } })
  const brand = updateBrand(id, { fonts })
  assert.deepEqual([brand?.preferredFonts?.family, brand?.preferredFonts?.edited], ['Lora', true])
})

test('colours changed while the palette is reviewed belong to the chosen proposal too', () => {
  const { id } = createBrand({ name: 'Salt' })
  const proposals = [
    { id: 'p1', colors: [] },
    { id: 'p2', colors: [] },
  ]
  // The cast lets the build hold no more than the stage, the choice and the proposals that this
  // test needs.
  setBrandBuildState(id, {
    mode: 'guided',
    stage: 'palette_review',
    selectedPaletteId: 'p2',
    paletteProposals: proposals,
  } as unknown as BrandBuildState)
  // The second entry has no usable hex. The brand's own colours keep it, but the proposal takes
  // only the first, hence the 1 for p2 below; p1 was not chosen and stays at 0.
  const colors = [{ hex: '#102040', name: 'Night', role: 'dominant' }, { hex: 'no colour' }]
  const brand = updateBrand(id, { colors })
  assert.deepEqual(brand?.colors, colors)
  assert.deepEqual(
    brand?.buildState?.paletteProposals.map((proposal) => proposal.colors.length),
    [0, 1],
  )
  // Equal times show that brand and build were changed as one.
  assert.equal(brand?.buildState?.updatedAt, brand?.updatedAt)
})

test('what is stored badly reads as nothing', () => {
  const { id } = createBrand({ name: 'Salt' })
  // Text that is no JSON reads as null, an object in place of a list as an empty list, and a mixed
  // list keeps its strings. The missing level is derived from the style, which gives 100.
  for (const [column, value] of Object.entries({
    mood_images: 'no JSON',
    fonts: '{}',
    illustration_level: null,
    imagery_style: 'illustrated',
    pattern_selection: '["a", 1]',
    build_state: '[]',
  })) {
    writeColumn(id, column, value)
  }
  const brand = getBrand(id)
  assert.deepEqual(
    [brand?.moodImages, brand?.fonts, brand?.illustrationLevel, brand?.patternSelection, brand?.buildState],
    [null, [], 100, ['a'], null],
  )
  // Here the list itself can be read, so the result is an empty list and not null as above.
  writeColumn(id, 'mood_images', '[null]')
  // An entry without a hex is dropped like the null, even though it is an object.
  writeColumn(id, 'colors', '[null, {"id": 5}, {"hex": "#102040"}]')
  writeColumn(id, 'build_state', '{"stage": "palette"}')
  const { moodImages, colors, buildState } = getBrand(id) ?? {}
  assert.deepEqual([moodImages, colors], [[], [{ hex: '#102040' }]])
  // The lists missing from the build are filled in as empty, so that callers can walk them without
  // a check.
  assert.deepEqual(buildState, { stage: 'palette', paletteProposals: [], logoCandidates: [] })
})

test('product photos take turns, and a look at them moves nothing', () => {
  const { id } = createBrand({ name: 'Salt', productFileNames: ['a.png', 'b.png', 'c.png'] })
  // Index 2 of three photos is c.png, so five shots wrap round to c, a, b, c, a. Taking them moves
  // the cursor to (2 + 5) % 3 = 1, which is why b.png comes next.
  writeColumn(id, 'product_cursor', 2)
  const names = ['c.png', 'a.png', 'b.png', 'c.png', 'a.png']
  assert.deepEqual(
    peekBrandProductShots(id, 5).map((shot) => shot.fileName),
    names,
  )
  assert.deepEqual(
    takeBrandProductShots(id, 5).map((shot) => shot.fileName),
    names,
  )
  assert.equal(takeBrandProductShots(id, 1)[0]?.fileName, 'b.png')
  assert.deepEqual(takeBrandProductShots(id, 0), [])
})

test('new pictures go to the head of the board, known ones keep their place, and no others come back', () => {
  const { id } = createBrand({ name: 'Salt' })
  updateBrand(id, { moodImages: [moodImage('a')] })
  prependBrandMoodImages(id, [moodImage('b', { status: 'processing' })])
  updateBrandMoodImage(id, moodImage('b', { title: 'Done' }))
  // Picture c is not on the board, so its update is ignored. Otherwise a picture that was removed
  // while being drawn would return when it is finished.
  updateBrandMoodImage(id, moodImage('c'))
  const brand = getBrand(id)
  assert.deepEqual(
    brand?.moodImages?.map(({ title }) => title),
    ['Done', 'Picture a'],
  )
  // The status came with the processing picture, and completing that picture does not settle it.
  assert.equal(brand?.status, 'images_pending')
})

test('a deleted brand takes everything of its own along', () => {
  const { id } = createBrand({ name: 'Salt' })
  const other = createBrand({ name: 'Pepper' })
  const recipe = { motif: 'dots' } as PatternRecipe
  const pattern = {
    parentId: null,
    source: 'ai',
    name: 'Dots',
    why: '',
    use: 'print',
    generatorVersion: 3,
  } as const
  insertBrandPatterns([
    { ...pattern, id: 'one', brandId: id, recipe },
    { ...pattern, id: 'two', brandId: id, recipe },
    { ...pattern, id: 'three', brandId: other.id, recipe },
  ])
  writeBrandbookPage(id, 'cover', '<p>1</p>')
  // Writing the same page again replaces it, so one row per brand and page remains.
  writeBrandbookPage(id, 'cover', '<p>2</p>')
  assert.deepEqual(readBrandbookPages(id), { cover: '<p>2</p>' })
  // Inserted with SQL, since the test needs no more than a row that refers to the brand.
  getDatabase().exec(
    `INSERT INTO social_creations (id, folder_id, brand_id, created_at, updated_at) VALUES ('post', '', '${id}', 1, 1)`,
  )
  assert.deepEqual(
    listBrands()
      .find((brand) => brand.id === id)
      ?.patterns.map((one) => one.id),
    ['one', 'two'],
  )

  // The second call finds nothing to delete and says so without an error.
  assert.deepEqual([deleteBrand(id), deleteBrand(id)], [true, false])
  assert.equal(getBrand(other.id)?.patterns.length, 1)
  // Rows are counted in the tables themselves, because reading the deleted brand would give
  // nothing even if rows had stayed behind.
  const left = ['brand_patterns', 'brand_brandbook_pages', 'social_creations'].map(
    (table) => getDatabase().prepare(`SELECT COUNT(*) AS n FROM ${table} WHERE brand_id = ?`).get(id)?.['n'],
  )
  assert.deepEqual(left, [0, 0, 0])
})
