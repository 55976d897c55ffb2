import assert from 'node:assert/strict'
import { test } from 'node:test'
import { effectScope } from 'vue'
import type { PromptBarSettings } from '#interface/prompt/prompt-bar-settings.ts'
import type { Brand } from '#shared/brands/brands.ts'

const rye = { id: 'rye', name: 'Rye', status: 'done', colors: [{ hex: '#14532d' }], updatedAt: 1 } as Brand
let answer: object = { ok: false, error: 'database is locked' }
Object.defineProperty(globalThis, 'window', { value: { appBridge: { listBrands: async () => answer } } })
const { usePromptBrand } = await import('#interface/prompt/use-prompt-brand.ts')

/** What a prompt box that opens now makes of the remembered brand. */
async function openBox(): Promise<{ brandId: string | null; brand: string | undefined }> {
  const screen = effectScope()
  const remembered = { brandId: 'rye' } as PromptBarSettings
  const { brandId, brand } = screen.run(() => usePromptBrand(remembered, () => null))!
  await new Promise(setImmediate)
  screen.stop()
  return { brandId: brandId.value, brand: brand.value?.name }
}

test('only a list of brands that has arrived makes a prompt box forget its brand', async () => {
  assert.deepEqual(await openBox(), { brandId: 'rye', brand: undefined })
  answer = { ok: true, brands: [rye] }
  assert.deepEqual(await openBox(), { brandId: 'rye', brand: 'Rye' })
  answer = { ok: false, error: 'database is locked' }
  assert.deepEqual(await openBox(), { brandId: 'rye', brand: 'Rye' })
  answer = { ok: true, brands: [] }
  assert.deepEqual(await openBox(), { brandId: null, brand: undefined })
})
