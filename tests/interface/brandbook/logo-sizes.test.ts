/*
 * Checks that brand names turn into plain lowercase handles, with ß as ss and Æ as ae, and 'brand'
 * where no letter is left.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { brandHandle } from '#interface/brandbook/logo-sizes.ts'

test("a brand's account name leaves none of its letters out", () => {
  const names = ['Żółty Młyn', 'Søstrene Æble', 'Weißer Öl-Laden', 'Işık 24', '…']
  assert.deepEqual(names.map(brandHandle), [
    'zoltymlyn',
    'sostreneaeble',
    'weisserolladen',
    'isik24',
    'brand',
  ])
})
