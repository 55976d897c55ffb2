/*
 * Sends brand requests through the bridge and checks both the answers and what is stored
 * afterwards. Failures come back as objects with a reason, not as rejected promises.
 */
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
  // An empty id is refused as invalid, while a usable but unknown one is looked up and not found.
  for (const ask of [bridge.getBrand, bridge.deleteBrand, bridge.brandStyleEssence]) {
    assert.deepEqual([await ask(''), await ask('nobody')], [invalid, missing])
  }
  assert.deepEqual(
    [await bridge.updateBrand('', {}), await bridge.updateBrand('nobody', {})],
    [invalid, missing],
  )
  assert.deepEqual(await bridge.createBrand({}), { ok: false, error: 'Brand name is required.' })
})

test('a thumbs-down marks pictures, and takes none off the board that was ordered or drawn meanwhile', async () => {
  const { id } = createBrand({ name: 'Salt' })
  const redone = moodImage('a', { fileName: 'redone.png' })
  const ordered = moodImage('new', { status: 'processing', fileName: null })
  updateBrand(id, { moodImages: [ordered, moodImage('more'), redone, moodImage('b', { disliked: true })] })
  // The request knows just a and b, in an older state. Only the mark is taken from it: a gains it
  // but keeps redone.png, b loses it, and the two pictures it does not mention stay.
  await bridge.updateBrand(id, { moodImages: [moodImage('a', { disliked: true }), moodImage('b')] })
  assert.deepEqual(getBrand(id)?.moodImages, [
    ordered,
    moodImage('more'),
    { ...redone, disliked: true },
    moodImage('b'),
  ])
})
