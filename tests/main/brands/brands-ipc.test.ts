import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { registerBrandsIpc } from '#main/brands/brands-ipc.ts'
import { migrateBrandStores, moodImage } from '../../support/brands.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateBrandStores()

const channels = new Map<string, (event: unknown, ...sent: unknown[]) => unknown>()
registerBrandsIpc((channel, listener) => channels.set(channel, listener))
const ask = async (channel: string, ...sent: unknown[]) => channels.get(channel)?.(null, ...sent)

test('requests without a brand are answered with the reason', async () => {
  const invalid = { ok: false, error: 'Invalid id.' }
  const missing = { ok: false, error: 'Brand not found.' }
  for (const channel of ['brands:get', 'brands:delete', 'brands:style-essence']) {
    assert.deepEqual([await ask(channel, 7), await ask(channel, 'nobody')], [invalid, missing], channel)
  }
  assert.deepEqual(
    [await ask('brands:update'), await ask('brands:update', { id: 'nobody' })],
    [invalid, missing],
  )
  assert.deepEqual(await ask('brands:create'), { ok: false, error: 'Brand name is required.' })
})

test('an older list of pictures from a screen does not undo a picture that finished meanwhile', async () => {
  const { id } = createBrand({ name: 'Salt' })
  updateBrand(id, { moodImages: [moodImage('a'), moodImage('b', { status: 'processing' })] })
  const seen = ['a', 'b'].map((name) =>
    moodImage(name, { status: 'processing', fileName: null, disliked: true }),
  )
  await ask('brands:update', { id, body: { moodImages: seen } })
  assert.deepEqual(
    getBrand(id)?.moodImages?.map(({ status, fileName, disliked }) => [status, fileName, disliked]),
    [
      ['completed', 'a.png', true],
      ['processing', null, true],
    ],
  )
})
