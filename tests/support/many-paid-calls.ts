// Runs as a process of its own that can be killed: DATA_FOLDER NUMBER_OF_CALLS
import { setAppEnvironment } from '#desktop/app.ts'
import { loadActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { runPaidCall, settlePaidCall } from '#main/spending/account/paid-call.ts'
import {
  openRouterApiUrl,
  openRouterHeaders,
  postToOpenRouter,
} from '#main/spending/openrouter/openrouter-requests.ts'

/**
 * A missing count becomes an empty string, which `Number` turns into 0, so no call is made.
 */
const [userData = '', count = ''] = process.argv.slice(2)
setAppEnvironment({ userData, version: '1.0.0', packaged: true })
await loadActiveOpenRouterKey()

const modelId = 'anthropic/claude-haiku-4.5'
/**
 * The callbacks start while the array is being filled, so the calls overlap instead of waiting for
 * each other.
 */
const calls = Array.from({ length: Number(count) }, async (_, index) => {
  const result = await runPaidCall(
    { kind: 'analysis', modelId, source: 'ui', prompt: String(index) },
    askFor(index),
  )
  // A failed call rejects `Promise.all` below, and the rejected top-level await ends the process
  // with an error.
  if (!result.ok) throw new Error(result.error)
  settlePaidCall(result.logRowId, { ok: true })
})
await Promise.all(calls)

/**
 * Hands back a function because the key comes from `runPaidCall`. The index is both the logged
 * prompt and the message sent, so a request can be matched to its call.
 */
function askFor(index: number) {
  return async (apiKey: string) => {
    const body = JSON.stringify({ model: modelId, messages: [{ role: 'user', content: String(index) }] })
    const headers = openRouterHeaders(apiKey)
    const answer = await postToOpenRouter(openRouterApiUrl('/chat/completions'), {
      headers,
      body,
      timeoutMs: 60_000,
    })
    return answer.body
  }
}
