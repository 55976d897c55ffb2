/*
 * Downloads a model from a local hub and checks that ensureModel puts it under its final name only
 * when it is complete and has the right digest. Unfinished bytes go to a .part file beside it. The
 * hub counts requests and can be told to answer the next one differently, after which it serves
 * the model as usual. The tests share the hub, the environment variable and the target file, so
 * they must run in turn.
 */
import assert from 'node:assert/strict'
import fs, { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { after, afterEach, mock, test } from 'node:test'
import { setImmediate } from 'node:timers/promises'
import { DOWNLOAD_STALL_MS, ensureModel, modelPath } from '#main/media/model-files.ts'
import { classifyOpenRouterError } from '#shared/account/openrouter-errors.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
const model = new Uint8Array(300_000).fill(7)
const hub = await startModelHub({ lite: model, upscale: model })
process.env['LUNET_LOCAL_MODELS'] = hub.setting
const target = modelPath('lite')
const folder = dirname(target)
mkdirSync(folder, { recursive: true })
after(async () => {
  await hub.close()
  studio.close()
})
afterEach(() => {
  // An empty file doesn't count as a model, so the next test downloads again, and its requests are
  // counted from zero.
  writeFileSync(target, '')
  hub.requests.length = 0
})

test('a model is downloaded once, however many ask, and then kept', async () => {
  writeFileSync(target, '')
  writeFileSync(`${target}.part`, 'left over by a killed download')
  // The two calls at once share a download and the later one finds the file, which makes a single
  // request. The stale .part file must neither end up in the model nor stay.
  await Promise.all([ensureModel('lite'), ensureModel('lite')])
  await ensureModel('lite')
  assert.deepEqual(new Uint8Array(readFileSync(target)), model)
  assert.deepEqual(readdirSync(folder), ['birefnet-lite.onnx'])
  assert.equal(hub.requests.length, 1)
})

test('bytes with another digest are refused, and the next job tries again', async () => {
  // One byte is 8 instead of 7 and the length is unchanged, so a check of the size would not
  // notice.
  hub.answerOnce('GET /lite.onnx', { body: model.with(5, 8) })
  await assert.rejects(ensureModel('lite'), { message: 'Model download is corrupted. Try again.' })
  assert.ok(!existsSync(`${target}.part`))
  hub.answerOnce('GET /lite.onnx', { status: 404 })
  await assert.rejects(ensureModel('lite'), { message: 'Model download failed (HTTP 404).' })
  // Neither failure is remembered: the same call succeeds as soon as the hub answers normally.
  await ensureModel('lite')
  assert.equal(readFileSync(target).length, model.length)
})

test('without a connection, or when it breaks, nobody is told of a paid answer that was lost', async () => {
  for (const broken of [{ hangUp: true }, { body: model, cutOff: true }]) {
    hub.answerOnce('GET /lite.onnx', broken)
    await assert.rejects(ensureModel('lite'), ({ message }: Error) => {
      assert.match(message, /model .* couldn't be downloaded/)
      // The returned value decides whether the rejection is accepted. The wording must not be
      // classed as a timeout, although the connection did break.
      return classifyOpenRouterError({ message }) !== 'timeout'
    })
  }
  assert.ok(!existsSync(`${target}.part`))
})

test('a model is flushed to the disk, so that a power cut leaves no half one under its name', async () => {
  // Without a replacement function the mock still calls the real fsync and merely counts.
  const flush = mock.method(fs, 'fsync')
  await ensureModel('lite')
  flush.mock.restore()
  assert.equal(flush.mock.callCount(), 1)
})

test('a download that stalls is given up', async () => {
  hub.answerOnce('GET /lite.onnx', { body: model, stall: true })
  mock.timers.enable({ apis: ['setTimeout'] })
  try {
    const download = assert.rejects(ensureModel('lite'), { message: 'Model download stalled. Try again.' })
    // The clock may move only once half of the bytes are on disk, so that the stall falls in the
    // middle of the download. The loop waits with setImmediate, as setTimeout is mocked and would
    // not fire by itself.
    while (!existsSync(`${target}.part`) || readFileSync(`${target}.part`).length < model.length / 2) {
      await setImmediate()
    }
    mock.timers.tick(DOWNLOAD_STALL_MS)
    await download
  } finally {
    mock.timers.reset()
  }
  assert.ok(!existsSync(`${target}.part`))
})

test('a model without an address is said to be not configured', async () => {
  await assert.rejects(ensureModel('matting'), /fine background removal is not configured/)
  // An address alone is not enough for an entry to count as configured.
  process.env['LUNET_LOCAL_MODELS'] = '{"lite": {"url": "https://models.example/lite.onnx"}}'
  await assert.rejects(ensureModel('lite'), /not configured/)
})
