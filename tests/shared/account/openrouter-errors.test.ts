/*
 * Turns failures of OpenRouter requests into something the program can act on: a category, a
 * sentence to show, and usage numbers. The category comes from the message together with an
 * optional status, the sentence from the body of the answer, with the status as a last resort. The
 * cases run as tables, so another wording of an error is one more row.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { formatOpenRouterErrorMessage } from '#main/spending/openrouter/openrouter-request-error.ts'
import { classifyOpenRouterError, parseOpenRouterUsage } from '#shared/account/openrouter-errors.ts'
import { failureSentence } from '#shared/failures.ts'

test('a failure gets the category that decides about a retry', () => {
  // The wording separates two network failures: a connection lost while reading or streaming is a
  // timeout, one that was never made (connect, ENETUNREACH, a bare ETIMEDOUT) is offline. Words
  // can win over a status, as 'blocked for safety' with 401 shows. Digits inside an id, such as
  // 8a4020, must not pass for 402, and a file or folder named offline must not make a failure
  // offline.
  const cases: [message: string, status: number | undefined, category: string][] = [
    ['Request timed out after 25s', undefined, 'timeout'],
    ['fetch failed', undefined, 'timeout'],
    ['terminated (ETIMEDOUT read ETIMEDOUT)', undefined, 'timeout'],
    ['fetch failed (EHOSTUNREACH read EHOSTUNREACH)', undefined, 'timeout'],
    ['fetch failed (UND_ERR_INFO HTTP/2: stream half-closed (remote))', undefined, 'timeout'],
    ['fetch failed (ERR_HTTP2_STREAM_ERROR Stream closed: NGHTTP2_INTERNAL_ERROR)', undefined, 'timeout'],
    ['fetch failed (ERR_HTTP2_STREAM_ERROR … NGHTTP2_REFUSED_STREAM)', undefined, 'provider_error'],
    ['fetch failed: bad certificate', undefined, 'provider_error'],
    ['getaddrinfo ENOTFOUND host', undefined, 'offline'],
    ['fetch failed (ENETUNREACH)', undefined, 'offline'],
    ['fetch failed (ETIMEDOUT)', undefined, 'offline'],
    ['fetch failed (UND_ERR_CONNECT_TIMEOUT Connect Timeout Error)', undefined, 'offline'],
    ['fetch failed (EHOSTUNREACH connect EHOSTUNREACH 1.2.3.4:443)', undefined, 'offline'],
    ['request 8a4020 failed', 500, 'provider_error'],
    ['ENOSPC: no space left on device', undefined, 'write_error'],
    ['No active OpenRouter API key.', undefined, 'no_key'],
    ['OpenRouter request failed with status 402', undefined, 'no_credits'],
    ['', 402, 'no_credits'],
    ['', 500, 'provider_error'],
    ['media folder unreachable (offline)', undefined, 'write_error'],
    ['blocked for safety', 401, 'content_rejected'],
    [failureSentence('errors.disk.failing'), undefined, 'write_error'],
    [failureSentence('errors.picture.none'), undefined, 'content_rejected'],
    [failureSentence('errors.referenceMissing', { name: 'offline.png' }), undefined, 'provider_error'],
    [failureSentence('errors.folderUnreachable', { folder: '/offline' }), undefined, 'write_error'],
    [
      failureSentence('errors.picture.kept', { reason: 'Busy', path: '/offline' }),
      undefined,
      'provider_error',
    ],
  ]
  for (const [message, status, category] of cases) {
    // A missing status is left out of the object instead of being passed as undefined.
    assert.equal(classifyOpenRouterError({ message, ...(status && { status }) }), category, message)
  }
})

test("an error answer becomes one sentence in the provider's words", () => {
  const wrapped = (raw: unknown, message = 'Provider returned error') => ({
    error: { message, metadata: { provider_name: 'Acme', raw } },
  })
  // The message inside raw wins over the outer one, and a repeated one is shown once. '42' parses
  // as JSON but holds no message, so the outer Summary is used.
  const cases: [body: unknown, status: number | undefined, text: string][] = [
    [wrapped('{"error":{"message":"Quota hit"}}'), 429, '[Acme] Quota hit'],
    [wrapped('Same', 'Same'), 429, '[Acme] Same'],
    [wrapped('42', 'Summary'), 429, '[Acme] Summary'],
    [{ error: ' Rate limited ' }, 429, 'Rate limited'],
    [null, 503, 'OpenRouter request failed with status 503'],
    ['text', undefined, 'OpenRouter request failed'],
  ]
  for (const [body, status, text] of cases) assert.equal(formatOpenRouterErrorMessage(body, status), text)
})

test('usage is read field by field', () => {
  const usage = { cost: '0.1', prompt_tokens: 12.6 }
  // A cost sent as text is not converted, 12.6 tokens round to 13, and absent numbers are null, so
  // unknown never looks like zero.
  assert.deepEqual(parseOpenRouterUsage({ id: 'gen-1', usage }), {
    generationId: 'gen-1',
    costUsd: null,
    promptTokens: 13,
    completionTokens: null,
  })
})
