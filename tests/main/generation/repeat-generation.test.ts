/*
 * Checks that a failed picture can be ordered again from its record, and that a refused repeat
 * leaves that record untouched. failedPicture makes the starting point: it lets the images route
 * fail, starts a batch and waits until the record says "failed". repeatGeneration then reads that
 * record and places a new order, which replaces the old one on the board. The tests compare the
 * requests sent, the events sent to the windows and the stored status.
 */
import assert from 'node:assert/strict'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { type PreparedBatchRequest, startGenerationBatch } from '#main/generation/generation-batch.ts'
import { listGeneratedImages } from '#main/generation/generation-board.ts'
import { getGeneratedImage, insertGeneratedImageRow } from '#main/generation/generation-records.ts'
import { repeatGeneration } from '#main/generation/repeat-generation.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { failureSentence } from '#shared/failures.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { finishedRecords } from '../../support/generations.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const IMAGES = 'POST /api/v1/images'
const { openRouter, events, close } = await openSpendingStudio()
// The reference has to exist as a real file, because a repeat looks for it on disk before it
// orders anything.
before(async () => {
  await addOpenRouterKey(STAND_IN_KEY)
  const picture = sharp({ create: { width: 9, height: 9, channels: 3, background: 'red' } })
  await writeGeneratedMediaFile('ref-1.png', await picture.png().toBuffer())
})
after(close)

/**
 * Returns the id of a record that has failed. The route is set to fail before the batch starts and
 * is restored only after the record has settled, so the later repeat can succeed. Fields in
 * request are spread last and override the defaults.
 */
async function failedPicture(request: Partial<PreparedBatchRequest> = {}): Promise<string> {
  openRouter.setBadDay('down', IMAGES)
  const answer = startGenerationBatch({
    prompt: 'A cat',
    fullPrompt: 'A cat in oil',
    sceneNotes: '- Scene: dusk',
    modelId: 'google/gemini-3.1-flash-image',
    aspectRatio: '3:2',
    resolution: '2K',
    referenceFileNames: ['ref-1.png'],
    promptBar: { referenceFileNames: ['ref-1.png'], brandId: null, attachBrandLogo: false, styleId: null },
    ...request,
  })
  assert.ok(answer.ok, answer.ok ? '' : answer.error)
  const [record] = await finishedRecords(answer.jobIds)
  assert.equal(record?.status, 'failed')
  openRouter.setBadDay(null, IMAGES)
  return record.id
}

test('a failed picture is ordered again exactly as it was, once however often somebody clicks', async () => {
  const failedId = await failedPicture()
  // Counted after the failure, so the last request so far is the failed one. Slicing from asked -
  // 1 below therefore yields that request and the new one: with asked at 1, slice(0) holds both.
  const asked = openRouter.requestsTo(IMAGES).length
  events.length = 0
  // Of two clicks one is fulfilled and the other rejects. allSettled keeps both outcomes, where
  // Promise.all would throw at the rejection.
  const answers = await Promise.allSettled([repeatGeneration(failedId), repeatGeneration(failedId)])
  // Both look at the disk first, and either can be the earlier one after that.
  const [order, ...others] = answers.filter(({ status }) => status === 'fulfilled')
  assert.equal(others.length, 0)
  assert.ok(order?.status === 'fulfilled' && order.value.ok)
  const [id = ''] = order.value.jobIds
  // The order matters: the old record is settled before the new one is announced, and the new id
  // is announced once although two calls were made.
  assert.deepEqual(
    events
      .filter(({ channel }) => channel.startsWith('generation:'))
      .map(({ channel, payload }) => [channel, (payload as { id: string }).id]),
    [
      ['generation:settled', failedId],
      ['generation:external-started', id],
    ],
  )
  const [record] = await finishedRecords([id])
  assert.equal(record?.status, 'completed')
  const requests = openRouter.requestsTo(IMAGES).slice(asked - 1)
  assert.equal(requests.length, 2)
  // Equal bodies prove that prompt, scene notes, resolution and reference are taken from the
  // record and not worked out anew.
  assert.deepEqual(requests[1]?.json, requests[0]?.json)
  assert.deepEqual(
    listGeneratedImages().images.map((image) => image.id),
    [id],
  )
})

test('what cannot be ordered again stays as it is and says why', async () => {
  const waiting = await failedPicture()
  // With the reference gone the repeat answers ok: false and names the file. It does not reject,
  // and the failed record stays available for another try.
  rmSync(join(getMediaDirectory(), 'ref-1.png'))
  assert.deepEqual(await repeatGeneration(waiting), {
    ok: false,
    error: 'Reference file not found: ref-1.png',
  })
  assert.equal(getGeneratedImage(waiting)?.status, 'failed')

  // The canvas runs its own again; and what was paid for and kept has its place told by its record alone.
  const elsewhere = await failedPicture({ referenceFileNames: [], promptBar: undefined })
  // This row does have a prompt_bar, so the missing one cannot explain its refusal. What sets it
  // apart is the error sentence, which says that the picture was kept at a path.
  insertGeneratedImageRow({
    id: 'kept',
    status: 'failed',
    prompt: 'A cat',
    model_id: 'google/gemini-3.1-flash-image',
    aspect_ratio: '1:1',
    output_format: 'jpg',
    created_at: 1,
    updated_at: 1,
    prompt_bar: '{}',
    error: failureSentence('errors.picture.kept', { reason: 'The disk is full.', path: '/there/gen-1.jpg' }),
  })
  for (const id of [elsewhere, 'kept']) {
    // These two reject, unlike the missing reference above, which is answered with ok: false.
    await assert.rejects(repeatGeneration(id))
    assert.equal(getGeneratedImage(id)?.status, 'failed')
  }
})
