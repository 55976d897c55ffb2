/*
 * Checks which resolution an edit orders and what it costs, given the photo's size and the model's
 * catalogue entry. The photo's pixels suggest a resolution, the offered list caps it and the
 * catalogue's resolution is the lower bound. The price follows the same steps of 1.5 from 8 cents.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { photoEditOrder } from '#shared/photo-edit/photo-edit-order.ts'

const all = ['1K', '2K', '4K']

// 2200 × 2200 is about 4.8 megapixels and orders 2K for 8 × 1.5 = 12; 4000 × 3000 is 12 megapixels
// and orders 4K for 18. The 24 megapixels of 6000 × 4000 would go as high, but a list ending at 2K
// stops them there.
for (const { name, resolution = '1K', offered = all, size, ordered } of [
  { name: 'a small photo costs what stands in the catalogue', size: [1264, 848], ordered: ['1K', 8] },
  { name: 'a photo gets a picture about as sharp', size: [2200, 2200], ordered: ['2K', 12] },
  { name: 'two steps cost half as much again, twice', size: [4000, 3000], ordered: ['4K', 18] },
  {
    name: 'a huge one gets the most there is',
    offered: ['1K', '2K'],
    size: [6000, 4000],
    ordered: ['2K', 12],
  },
  { name: 'never less than the catalogue says', resolution: '2K', size: [640, 480], ordered: ['2K', 8] },
  {
    name: 'nothing is sent where the catalogue names none',
    resolution: '0',
    size: [6000, 4000],
    ordered: [null, 8],
  },
  {
    name: 'a model without a list gets what the catalogue says',
    offered: [],
    size: [6000, 4000],
    ordered: ['1K', 8],
  },
]) {
  // Each row registers a test of its own, so one failing row doesn't hide the others.
  test(`the resolution of an edit: ${name}`, () => {
    const model = {
      resolution,
      estimatedPriceCents: 8,
      supportedParameters: { resolution: { values: offered } },
    }
    const [width = 0, height = 0] = size
    const order = photoEditOrder(model, { width, height })
    assert.deepEqual([order.resolution, order.priceCents], ordered)
  })
}
