/*
 * Checks isBegun through the life of the form for a new brand: an empty object left in storage
 * does not count, a filled field does, and drop clears it.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'

/** As earlier versions left it when a brand was stored. */
const localStorage = { 'vellumtide.newBrand.v1': '{}', getItem: () => '{}', removeItem: () => {} }
const appBridge = {
  listUnsent: async () => ({ ok: true, rows: [] }),
  keepUnsent: async () => ({ ok: true }),
}
Object.defineProperties(globalThis, {
  window: { value: { appBridge, addEventListener: () => {} } },
  localStorage: { value: localStorage },
})
const { readUnsent } = await import('#interface/base/unsent.ts')
// The read is awaited before the form's module loads, so that the form cannot get ahead of it.
await readUnsent()
const { newBrandForm } = await import('#interface/brand-studio/brief/new-brand-form.ts')

test('a new brand counts as begun only when something was told of it', () => {
  assert.equal(newBrandForm.isBegun(), false)
  newBrandForm.open().industry = 'pottery'
  assert.equal(newBrandForm.isBegun(), true)
  newBrandForm.drop()
  assert.equal(newBrandForm.isBegun(), false)
})
