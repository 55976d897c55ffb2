/*
 * Checks that a failure's sentence can be turned back into its key and values. Messages are made
 * with failure, then read by recogniseFailure.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { failure, failureCatalogue, isFailure, recogniseFailure, type FailureKey } from '#shared/failures.ts'

test('the window finds key and values of every sentence again', () => {
  for (const [key, wording] of Object.entries(failureCatalogue())) {
    const names = [...wording.matchAll(/\{(\w+)\}/g)].map(([, name = '']) => name)
    // The values count up from 2 and so differ within a sentence; two that were swapped would be
    // noticed.
    const values = Object.fromEntries(names.map((name, index) => [name, `${index + 2}`]))
    const { message } = (failure as (key: FailureKey, values: object) => Error)(key as FailureKey, values)
    assert.deepEqual(recogniseFailure(message), { key, values })
  }
})

test('a value may hold anything', () => {
  // The values hold a placeholder, the replacement pattern $&, a line break and signs of regular
  // expressions, which careless replacing or matching would interpret.
  for (const folder of ['', '/home/{folder}/$& could not be reached.', 'The folder a\nb (.*)+']) {
    const { message } = failure('errors.folderUnreachable', { folder })
    assert.deepEqual(recogniseFailure(message), { key: 'errors.folderUnreachable', values: { folder } })
  }
})

test('codes and sentences of old records are recognised, words of others are not', () => {
  assert.ok(isFailure('insufficient_key_limit', 'generation.guard.key_limit'))
  // "toString" exists on every ordinary object, so a plain lookup by key would find it.
  for (const words of ['', 'toString', 'The folder', 'fetch failed'])
    assert.equal(recogniseFailure(words), null)
})
