import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { migrateBrandStores, moodImage } from '../../support/brands.ts'
import { openBridge } from '../../support/bridge.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateBrandStores()

const { bridge } = openBridge()

test('requests without a brand are answered with the reason', async () => {
  const invalid = { ok: false, error: 'Invalid id.' }
  const missing = { ok: false, error: 'Brand not found.' }
  for (const ask of [bridge.getBrand, bridge.deleteBrand, bridge.brandStyleEssence]) {
    assert.deepEqual([await ask(''), await ask('nobody')], [invalid, missing])
  }
  assert.deepEqual(
    [await bridge.updateBrand('', {}), await bridge.updateBrand('nobody', {})],
    [invalid, missing],
  )
  assert.deepEqual(await bridge.createBrand({}), { ok: false, error: 'Brand name is required.' })
})

test('an older list of pictures from a screen undoes none that was ordered or finished meanwhile', async () => {
  const { id } = createBrand({ name: 'Salt' })
  const drawing = ['new', 'b'].map((name) => moodImage(name, { status: 'processing', fileName: null }))
  updateBrand(id, { moodImages: [...drawing, moodImage('a')] })
  const seen = ['a', 'b'].map((name) =>
    moodImage(name, { status: 'processing', fileName: null, disliked: true }),
  )
  await bridge.updateBrand(id, { moodImages: seen })
  assert.deepEqual(
    getBrand(id)?.moodImages?.map(({ status, fileName, disliked }) => [status, fileName, disliked]),
    [
      ['processing', null, undefined],
      ['completed', 'a.png', true],
      ['processing', null, true],
    ],
  )
})
