// Generates images in the studio named in its argument until somebody kills it.
import { setAppEnvironment } from '#desktop/app.ts'
import { loadActiveOpenRouterKey } from '#main/core/account/openrouter-keys.ts'
import { startGenerationBatch } from '#main/generation/generation-batch.ts'
import { finishedRecords } from '../../support/generations.ts'

setAppEnvironment({ userData: process.argv[2]!, version: '1.0.0', packaged: true })
await loadActiveOpenRouterKey()
for (let order = 0; ; order += 1) {
  const request = { modelId: 'google/gemini-3.1-flash-image', aspectRatio: '1:1', count: 8 }
  // The process id and the running number keep the prompts of different batches, and of studios
  // started one after another, apart.
  const answer = startGenerationBatch({ ...request, prompt: `Cats ${process.pid} ${order}` })
  if (!answer.ok) throw new Error(answer.error)
  // Waits for two of the eight jobs only, so batches overlap and a kill can hit jobs that are
  // still under way.
  await finishedRecords(answer.jobIds.slice(0, 2))
  process.stdout.write('.')
}
