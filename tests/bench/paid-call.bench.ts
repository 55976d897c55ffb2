/*
 * Times a paid image call from start to settlement against a bare fetch and parse of an answer
 * from the same local server. The difference is what the studio adds around the request: the
 * bookkeeping of `runPaidCall`, reading the image out of the answer, and settling the logged call.
 */
import assert from 'node:assert/strict'
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { runPaidCall, settlePaidCall } from '#main/spending/account/paid-call.ts'
import { extractOpenRouterImage } from '#main/spending/openrouter/image-answers.ts'
import { callOpenRouterImageGeneration } from '#main/spending/openrouter/openrouter-images.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../support/spending.ts'
import { ratioOfTimes, report } from './limits.ts'

const studio = await openSpendingStudio()
await addOpenRouterKey(STAND_IN_KEY)
const server = fork('tests/support/image-server.ts')
const [origin] = await once(server, 'message')
process.env['LUNET_OPENROUTER_ORIGIN'] = String(origin)

const model = 'google/gemini-3.1-flash-image'

async function buyImage(): Promise<void> {
  const call = await runPaidCall(
    { kind: 'image', modelId: model, source: 'ui', prompt: 'A cat' },
    async (apiKey) => {
      const { data } = await callOpenRouterImageGeneration({
        apiKey,
        model,
        prompt: 'A cat',
        aspectRatio: '1:1',
        outputFormat: 'jpg',
        supportedParameters: null,
      })
      return data
    },
  )
  assert.ok(call.ok && extractOpenRouterImage(call.data))
  // Settling needs the row that `runPaidCall` logged, and it belongs to the time measured.
  settlePaidCall(call.logRowId, { ok: true })
}

async function fetchAndParse(): Promise<void> {
  const response = await fetch(`${origin}/api/v1/images`, { method: 'POST', body: '{}' })
  assert.ok(JSON.parse(await response.text()).data[0].b64_json)
}

// A warm-up whose ratio is dropped, so that first-run costs such as compiling code stay out of the
// 200 rounds that count.
await ratioOfTimes(5, buyImage, fetchAndParse)
const ratio = await ratioOfTimes(200, buyImage, fetchAndParse)
report('paid image call of 2 MB against a bare fetch and parse', ratio, 1.5)

server.kill()
await studio.close()
