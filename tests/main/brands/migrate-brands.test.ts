/*
 * Puts values of an older shape straight into the brand table, runs the migration over them and
 * reads the result through the store and the database. The first migration, at the top, has to
 * come before any brand is created, and later runs do the actual carrying forward. A further run
 * must leave the data as it is.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { createBrand, getBrand } from '#main/brands/brand-store.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateBrandStores, writeColumn } from '../../support/brands.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateBrandStores()

test('brands of earlier versions are carried forward once', () => {
  const { id } = createBrand({ name: 'Salt', companyDescription: 'We bake. We sell.' })
  const older = {
    typography_style: 'minimal',
    description: '  ',
    updated_at: 5000,
    build_state: JSON.stringify({
      selectedPaletteId: 'p2',
      paletteProposals: [{ id: 'p1' }, { id: 'p2', description: 'Warm light.\nOak.' }],
    }),
    social_templates: JSON.stringify([
      { id: 'starter-1', layers: [] },
      { id: 'first', layers: [] },
      { id: 'second', layers: [] },
    ]),
  }
  // Writes past the store, which leaves the row as the migration would find it.
  for (const [column, value] of Object.entries(older)) writeColumn(id, column, value)

  migrateBrandStores()
  const brand = getBrand(id)
  // The blank description is filled from `p2`, the selected palette, with its line break turned
  // into a space. The summary adds 'Warm light.' to the company's two sentences and leaves out
  // 'Oak.'.
  assert.deepEqual(
    [brand?.typographyStyle, brand?.description, brand?.brandSummary],
    ['modern', 'Warm light. Oak.', 'We bake. We sell. Warm light.'],
  )
  const posts = () =>
    getDatabase()
      .prepare(
        'SELECT id, brand_id, template, created_at FROM brand_social_templates ORDER BY created_at DESC',
      )
      .all()
  // `starter-1` is not carried over. The others count down from the brand's `updated_at`, 5000 and
  // then 4999, so sorting by newest keeps their old order.
  assert.deepEqual(
    posts().map((post) => [post['id'], post['created_at']]),
    [
      ['first', 5000],
      ['second', 4999],
    ],
  )
  assert.match(String(posts()[0]?.['template']), /"text":"Salt"/)

  const dump = () => JSON.stringify([getDatabase().prepare('SELECT * FROM brands').all(), posts()])
  // Compares all columns of both tables, so even a changed time stamp would show.
  const before = dump()
  migrateBrandStores()
  assert.equal(dump(), before)
})

test('only a finished brand lets go of a new build that found no palette', () => {
  const build = { stage: 'error', retryStage: 'identity_generating', paletteProposals: [] }
  // Both brands get the same failed build and differ only in status: the finished one loses it,
  // the other keeps it at `error`.
  const stages = (['done', 'error'] as const).map((status) => {
    const { id } = createBrand({ name: 'Rye' })
    writeColumn(id, 'build_state', JSON.stringify(build))
    writeColumn(id, 'status', status)
    migrateBrandStores()
    return getBrand(id)?.buildState?.stage
  })
  assert.deepEqual(stages, [undefined, 'error'])
})
