/*
 * Checks which text people get to read for a failure. The causes are errors, failed results and
 * bare words, from the studio itself as well as from providers, the network, the disk and the
 * image library. One function takes any cause, the other the words a record has kept, and both are
 * run over tables of cases.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { failureSentence } from '#shared/failures.ts'

// The module is imported dynamically below because a static import would be evaluated before this
// line has defined window.
Object.defineProperty(globalThis, 'window', { value: {} })
// Without a catalog every text is its key, which says best which one was chosen.
const { failureText, keptFailureText } = await import('#interface/base/failure-text.ts')

test('a failure is told in the words of the studio where it has some', () => {
  // The finished sentence contains the folder, and the text must still be found from it.
  const unreachable = failureSentence('errors.folderUnreachable', { folder: '/a' })
  // Parts joined by a semicolon are understood one by one: 'Own words' matches nothing and stays,
  // the part after it is replaced. Where both parts mean the same, as with the rate limit and the
  // provider's error, the text appears once. A studio sentence outweighs the category beside it.
  // Unknown words pass unchanged, and an empty text becomes the general error.
  const cases: [cause: unknown, text: string][] = [
    [new Error(unreachable), 'errors.folderUnreachable'],
    [
      { ok: false, error: failureSentence('errors.missing.brand'), errorCategory: 'no_key' },
      'errors.missing.brand',
    ],
    [`Own words; ${failureSentence('errors.post.layoutFailed')}`, 'Own words; errors.post.layoutFailed'],
    ['maker/model-1: OpenRouter request failed with status 502', 'errors.busy'],
    ['fetch failed (ECONNREFUSED)', 'errors.noConnection'],
    ['[Google] The model is overloaded. Please try again later.', 'errors.busy'],
    ['Upstream error from Google: Internal error encountered.', 'errors.busy'],
    ['There is no available model provider that meets your routing requirements', 'errors.busy'],
    ['Rate limit exceeded; Provider returned error', 'errors.busy'],
    [`Unexpected token 'I', "I looked" is not valid JSON`, 'errors.refine.unreadable'],
    ["Expected ',' or '}' in JSON at position 14 (line 1 column 15)", 'errors.refine.unreadable'],
    ["ENOTDIR: not a directory, scandir '/a'", 'errors.disk.failing'],
    ['VipsJpeg: premature end of JPEG image\nvips2png: unable to write to target', 'upload.unreadable'],
    ['Input Buffer is empty', 'upload.unreadable'],
    ['Input image exceeds pixel limit', 'errors.file.tooManyPixels'],
    ['Refused by the safety system', 'Refused by the safety system'],
    ['', 'common.error'],
  ]
  for (const [cause, text] of cases) assert.equal(failureText(cause), text)
})

test('a record that kept only words is understood by them', () => {
  // Similar words have to be told apart: a quota per minute passes and counts as busy, while the
  // total limit of a key gets a text of its own. Two different causes keep their order. The last
  // case contains 402, the HTTP status for a required payment, but it is a sentence of the studio
  // and must not be read as missing credits.
  const cases = [
    ['Insufficient credits', 'generation.failure.no_credits'],
    [
      'a/b: This request requires more credits, or fewer max_tokens. You requested up to 12000 tokens, but can only afford 7.',
      'generation.failure.no_credits',
    ],
    [failureSentence('errors.timeout', { seconds: 60 }), 'generation.failure.timeout'],
    ['terminated (UND_ERR_SOCKET other side closed)', 'generation.failure.timeout'],
    ['Overloaded; Insufficient credits', 'errors.busy; generation.failure.no_credits'],
    ["[Google] Quota exceeded for metric 'requests per minute'", 'errors.busy'],
    ['[OpenAI] Country, region, or territory not supported', 'errors.country'],
    ['This model is not available in your region.', 'errors.country'],
    ['Key limit exceeded (total limit)', 'generation.guard.key_limit'],
    [failureSentence('errors.localModel.failed', { status: 402 }), 'errors.localModel.failed'],
  ] as const
  for (const [words, text] of cases) assert.equal(keptFailureText(words), text)
})
