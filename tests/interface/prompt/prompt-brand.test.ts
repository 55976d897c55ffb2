/*
 * Checks when a prompt box drops the brand it remembers and when it passes it on. A fake bridge
 * replies with whatever `answer` holds at the time, and openBox sets up a box, waits and reads the
 * result. The steps build on one another: a brand list that was read once outlives its box, which
 * is why a failed reading sends null at first but 'rye' after a good one.
 */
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
async function openBox() {
  const screen = effectScope()
  const remembered = { brandId: 'rye' } as PromptBarSettings
  const { brandId, chosenBrandId } = screen.run(() => usePromptBrand(remembered, () => null))!
  // The list arrives through promises, so the values are read one turn of the event loop later.
  await new Promise(setImmediate)
  screen.stop()
  return { remembered: brandId.value, sent: chosenBrandId.value }
}

test('only a list without the brand makes a prompt box forget it', async () => {
  assert.deepEqual(await openBox(), { remembered: 'rye', sent: null })
  answer = { ok: true, brands: [rye] }
  assert.deepEqual(await openBox(), { remembered: 'rye', sent: 'rye' })
  answer = { ok: false, error: 'database is locked' }
  assert.deepEqual(await openBox(), { remembered: 'rye', sent: 'rye' })
  answer = { ok: true, brands: [{ ...rye, status: 'draft', colors: null, updatedAt: 2 }] }
  assert.deepEqual(await openBox(), { remembered: 'rye', sent: 'rye' }, 'it is being built anew')
  answer = { ok: true, brands: [] }
  assert.deepEqual(await openBox(), { remembered: null, sent: null })
})
