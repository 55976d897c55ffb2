/*
 * Checks reading a brand during navigation: readBrandAhead fetches it for a route and starts
 * loading its thumbnails, and takeBrandAhead hands it out a single time. The bridge and Image are
 * stubs that answer by id and record addresses.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { RouteLocationNormalized } from 'vue-router'

const answers: Record<string, () => Promise<unknown>> = {
  fern: async () => ({
    ok: true,
    brand: { id: 'fern', moodImages: [{ fileName: 'a.png' }, { fileName: null }] },
  }),
  gone: async () => ({ ok: false, error: 'This brand no longer exists.' }),
  broken: () => Promise.reject(new Error('No answer')),
  // This promise stays pending for good, so the test gets past its await only if readBrandAhead
  // stops waiting on its own.
  busy: () => new Promise(() => {}),
}
const appBridge = { getBrand: (id: string) => answers[id]?.() }
const fetched: string[] = []
class Image {
  set src(address: string) {
    fetched.push(address)
  }
}
// The stubs go in before the dynamic import, which a static import would overtake.
Object.defineProperty(globalThis, 'window', { value: { appBridge } })
Object.defineProperty(globalThis, 'Image', { value: Image })
const { readBrandAhead, takeBrandAhead } = await import('#interface/brand-studio/brand-ahead.ts')

async function openBrand(id: string) {
  const route = { params: { id }, meta: {} } as unknown as RouteLocationNormalized
  await readBrandAhead(route)
  return route
}

test('the page of a brand opens with it once, and its pictures are on their way', async () => {
  const route = await openBrand('fern')
  assert.deepEqual(fetched, ['/app-media/thumb/a.png'])
  assert.equal(takeBrandAhead(route)?.id, 'fern')
  assert.equal(takeBrandAhead(route), null)
})

test('nobody is held up on the way to a brand that does not come', async () => {
  for (const id of ['new', 'gone', 'broken', 'busy'])
    assert.equal(takeBrandAhead(await openBrand(id)), null, id)
})
