/*
 * Checks that errors which stop the app from starting are told in Polish as well as English,
 * whether they carry a catalogue sentence or a system code.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { startFailureReason } from '#main/shell/start-failure-reason.ts'
import { failureCatalogue } from '#shared/failures.ts'

test('what keeps the studio from starting is told in Polish, too', () => {
  const sentences = Object.entries(failureCatalogue()).filter(([key]) => /^errors\.(disk|start)\./.test(key))
  for (const [key, sentence] of sentences) {
    const { en, pl } = startFailureReason(new Error(sentence))
    assert.ok(en && !pl.includes(sentence), key)
  }
  // This message isn't a sentence of the catalogue, so the code has to lead to the Polish text.
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
  assert.match(startFailureReason(full).pl, /^Na dysku nie ma już miejsca/)
})
