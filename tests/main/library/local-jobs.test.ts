/*
 * Runs cut-out and upscale jobs on this computer, with model files fetched from a small hub
 * started for the tests. A job writes its record before the work begins and settles it as
 * completed or failed. The launch function gives the job id at once and a done promise for the
 * result, the start functions answer with ok or an error, and runCutoutJob waits for the finished
 * file. The setting LUNET_LOCAL_MODELS tells where the models come from, so it has to be in place
 * before a job starts. The jobs work on house.png, written once at the top.
 */
import assert from 'node:assert/strict'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { setGeneratedFileHook } from '#main/generation/generated-file-hook.ts'
import { getGeneratedImage, migrateGeneratedImages } from '#main/generation/generation-records.ts'
import {
  launchUpscaleJob,
  runCutoutJob,
  startCutoutJob,
  startUpscaleJob,
  validateLocalJobFields,
} from '#main/library/local-jobs.ts'
import { mediaFileExists, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { stopWorker } from '#main/media/worker-client.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { openTestStudio } from '../../support/studio.ts'
import { until } from '../../support/until.ts'

const studio = openTestStudio()
migrateAppSettings()
migrateGeneratedImages()
const hub = await startModelHub()
process.env['LUNET_LOCAL_MODELS'] = hub.setting
/**
 * The subject is a 60 by 60 square on a plain sky of 300 by 200. Placed at 150, 90 it reaches to
 * 210, 150 and touches no edge, so a crop to the subject must be clearly smaller than the picture.
 */
const house = { create: { width: 60, height: 60, channels: 3, background: '#a02010' } } as const
const photo = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#a0c8f0' } })
  .composite([{ input: house, left: 150, top: 90 }])
  .removeAlpha()
  .png()
  .toBuffer()
await writeGeneratedMediaFile('house.png', photo)
after(async () => {
  stopWorker()
  await hub.close()
  studio.close()
})

test('a job that waits for its network says how far the download has come', async () => {
  const slowHub = await startModelHub({ lite: new Uint8Array(1_000) })
  // The stalled answer stops halfway, at 500 of 1,000 bytes. The progress therefore stands still
  // and can be compared exactly.
  slowHub.answerOnce('GET /lite.onnx', { body: new Uint8Array(1_000), stall: true })
  process.env['LUNET_LOCAL_MODELS'] = slowHub.setting
  const started = await startCutoutJob({ fileName: 'house.png', recipeId: 'r' })
  assert.ok(started.ok)
  // Reads the record anew at each call, because the progress is written there while the job runs.
  const download = () => getGeneratedImage(started.jobId)?.modelDownload
  await until(() => download()?.receivedBytes === 500)
  assert.deepEqual(download(), { receivedBytes: 500, totalBytes: 1_000 })
  // Closing the hub breaks the stalled download, so the job fails, and a settled record no longer
  // shows any progress.
  await slowHub.close()
  await until(() => getGeneratedImage(started.jobId)?.status === 'failed')
  assert.equal(download(), undefined)
  // Later tests need the complete models again, and the setting holds for the whole process.
  process.env['LUNET_LOCAL_MODELS'] = hub.setting
})

test('a job has its record from the first moment and completes it with the new file', async () => {
  const announced: unknown[][] = []
  setGeneratedFileHook((...event) => announced.push(event))
  const { jobId, done } = await launchUpscaleJob({
    fileName: ' house.png ',
    recipeId: 'r',
    label: ' ',
    scale: 2,
  })
  // Read before done is awaited, which shows that the record exists while the job is running. The
  // blank label falls back to "Upscale ×2", and the file name is stored trimmed.
  const started = getGeneratedImage(jobId)
  assert.deepEqual([started?.status, started?.prompt], ['processing', 'Upscale ×2'])
  assert.deepEqual(started?.referenceFileNames, ['house.png'])
  const { fileName } = await done
  assert.match(fileName, /^upscale-\w+\.jpg$/)
  const { status, aspectRatio, outputFormat, fileName: recorded } = getGeneratedImage(jobId)!
  // Twice 300 by 200 is 600 by 400. The ratio is stored as these pixels and is not reduced to 3:2.
  assert.deepEqual([status, aspectRatio, outputFormat, recorded], ['completed', '600:400', 'jpg', fileName])
  assert.deepEqual(announced, [[jobId, fileName, true]])
  assert.ok(await mediaFileExists(fileName))
})

test('a cut-out is cropped to its subject when asked to', async () => {
  const result = await runCutoutJob({ fileName: 'house.png', recipeId: 'r', autoCrop: true })
  assert.match(result.fileName, /^cutout-\w+\.png$/)
  // The square measures 60 on a side, so below 90 leaves room for a soft edge or a margin, but not
  // for the uncropped 300 by 200.
  assert.ok(result.width < 90 && result.height < 90)
})

test('a source outside the library leaves no record, a missing one fails its record', async () => {
  for (const start of [
    startCutoutJob,
    (payload: object) => startUpscaleJob({ ...payload, scale: 2 } as never),
  ]) {
    const refused = await start({ fileName: '../house.png', recipeId: 'r' })
    assert.deepEqual(refused, { ok: false, error: 'Source image not found.' })
  }
  await assert.rejects(runCutoutJob({ fileName: ' ', recipeId: 'r' }), {
    message: 'Source image is required.',
  })
  // Here the name is acceptable but the file is absent. The launch itself succeeds and gives an
  // id; done rejects, and the reason ends up in the record.
  const { jobId, done } = await launchUpscaleJob({ fileName: 'gone.png', recipeId: 'r', scale: 4 })
  await assert.rejects(done)
  const record = getGeneratedImage(jobId)
  assert.equal(record?.status, 'failed')
  assert.equal(record?.error, 'Source image not found.')
})

test('a request from outside keeps what has the right type', () => {
  const fields = { fileName: 'a.png', recipeId: 'r' }
  // Optional fields of the wrong type do not refuse the request. The label 5 is dropped, and 1.5
  // becomes null because it is not a whole number.
  assert.deepEqual(validateLocalJobFields({ ...fields, label: 5, recipeTitle: 'T', orchestrationId: 1.5 }), {
    ok: true,
    ...fields,
    recipeTitle: 'T',
    orchestrationId: null,
  })
  // This payload lacks a recipe too, but the file name is checked first and names the error.
  assert.deepEqual(validateLocalJobFields({ fileName: ' ' }), { ok: false, error: 'Invalid file name.' })
  assert.deepEqual(validateLocalJobFields({ fileName: 'a.png' }), { ok: false, error: 'Invalid recipe.' })
})
