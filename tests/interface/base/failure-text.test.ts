import assert from 'node:assert/strict'
import { test } from 'node:test'
import { failureSentence } from '#shared/failures.ts'

Object.defineProperty(globalThis, 'window', { value: {} })
// Without a catalog every text is its key, which says best which one was chosen.
const { failureText, keptFailureText } = await import('#interface/base/failure-text.ts')

test('a failure is told in the words of the studio where it has some', () => {
  const unreachable = failureSentence('errors.folderUnreachable', { folder: '/a' })
  const cases: [cause: unknown, text: string][] = [
    [new Error(unreachable), 'errors.folderUnreachable'],
    [
      { ok: false, error: failureSentence('errors.missing.brand'), errorCategory: 'no_key' },
      'errors.missing.brand',
    ],
    [`Own words; ${failureSentence('errors.post.layoutFailed')}`, 'Own words; errors.post.layoutFailed'],
    ['maker/model-1: OpenRouter request failed with status 502', 'errors.busy'],
    ['fetch failed (ECONNREFUSED)', 'errors.noConnection'],
    ["ENOTDIR: not a directory, scandir '/a'", 'errors.disk.failing'],
    ['Refused by the safety system', 'Refused by the safety system'],
    ['', 'common.error'],
  ]
  for (const [cause, text] of cases) assert.equal(failureText(cause), text)
})

test('a record that kept only words is understood by them', () => {
  const cases = [
    ['Insufficient credits', 'generation.guard.insufficient_balance'],
    ['Key limit exceeded (total limit)', 'generation.guard.key_limit'],
    [failureSentence('errors.localModel.failed', { status: 402 }), 'errors.localModel.failed'],
  ] as const
  for (const [words, text] of cases) assert.equal(keptFailureText(words), text)
})
