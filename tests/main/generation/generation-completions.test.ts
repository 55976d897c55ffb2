/*
 * Checks what happens when a feature other than the generation screen attaches its finished image
 * to an existing call record. A helper creates and settles such a record, and
 * completeGeneratedImageRow then adds the file. The file hook and the broadcast target write into
 * one list, so the tests can assert the order between them as well as the calls themselves.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { setTelemetryConsent, startTelemetry, stopTelemetry } from '#main/core/telemetry/telemetry.ts'
import { setGeneratedFileHook } from '#main/generation/generated-file-hook.ts'
import { completeGeneratedImageRow } from '#main/generation/generation-completions.ts'
import { getGeneratedImage, migrateGeneratedImages } from '#main/generation/generation-records.ts'
import { finalizeOpenRouterLogRow, insertOpenRouterLogRow } from '#main/spending/account/cost-log.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
// Without somebody to send them to, nothing is counted.
process.env['VELLUMTIDE_ADMIN_API_ORIGIN'] = 'http://127.0.0.1:1'
after(() => studio.close())
migrateAppSettings()
migrateGeneratedImages()

const heard: unknown[] = []
// Only the channel that makes an outside image appear is noted. Other broadcasts are dropped, so
// they cannot disturb the expected sequence.
setBroadcastTarget((channel) => {
  if (channel === 'generation:external-started') heard.push(channel)
  return []
})
setGeneratedFileHook((_id, fileName, local) => heard.push([fileName, local]))

/**
 * Gives the id of a call that has succeeded but has no file yet, the state in which a feature
 * hands over its image.
 */
function settledCall(): string {
  const id = insertOpenRouterLogRow({ kind: 'image', modelId: 'a/b', prompt: 'A logo', recipeTitle: 'Logo' })
  finalizeOpenRouterLogRow(id, { ok: true })
  return id
}

test("a feature's image is shown, followed up and counted once", () => {
  setTelemetryConsent('granted')
  startTelemetry()
  const id = settledCall()
  // The same record is completed twice, with different files and only the second time with
  // telemetry details. Both rounds are announced, but the pending table must hold a single count.
  completeGeneratedImageRow(id, { fileName: 'brand-1.jpg', aspectRatio: '3:2' })
  const telemetry = { source: 'brand_logo', features: 'brand' }
  completeGeneratedImageRow(id, {
    fileName: 'brand-2.png',
    aspectRatio: '3:2',
    outputFormat: 'png',
    telemetry,
  })
  stopTelemetry()

  const record = getGeneratedImage(id)
  // The second file and format replace the first, while the recipe title from the original log row
  // is kept.
  assert.deepEqual(
    [record?.fileName, record?.outputFormat, record?.recipeTitle, record?.status],
    ['brand-2.png', 'png', 'Logo', 'completed'],
  )
  // For each completion the file hook comes first and the event second.
  assert.deepEqual(heard, [
    ['brand-1.jpg', false],
    'generation:external-started',
    ['brand-2.png', false],
    'generation:external-started',
  ])
  const counted = getDatabase().prepare("SELECT source, n FROM telemetry_pending WHERE event = 'gen'").all()
  // Each row is copied into a plain object because the strict comparison also looks at prototypes,
  // which database rows need not share with literals.
  assert.deepEqual(
    counted.map((row) => ({ ...row })),
    [{ source: 'other', n: 1 }],
  )
})

test('working material of a feature stays out of sight', () => {
  // The list still holds the entries of the previous test, and nothing else empties it.
  heard.length = 0
  completeGeneratedImageRow(settledCall(), {
    fileName: 'character-face-1.jpg',
    aspectRatio: '1:1',
    internal: true,
  })
  assert.deepEqual(heard, [])
  // Without a record there is nothing to show, so no event is sent, yet the hook still hears of
  // the file.
  completeGeneratedImageRow('no such record', { fileName: 'post-1.jpg', aspectRatio: '1:1' })
  assert.deepEqual(heard, [['post-1.jpg', false]])
})
