import assert from 'node:assert/strict'
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { after, test } from 'node:test'
import sharp from 'sharp'
import {
  createWorkerProcess,
  startWorkerProgram,
  WORKER_LIMITS,
  type WorkerJob,
} from '#main/media/worker-process.ts'
import { mattingModel, upscalingModel } from '#stand-ins/local-models.ts'

const folder = mkdtempSync(join(tmpdir(), 'lunet-worker-'))
const sourcePath = join(folder, 'source.png')
await sharp({ create: { width: 300, height: 200, channels: 3, background: '#804020' } }).toFile(sourcePath)

function modelFile(name: string, model: Uint8Array): string {
  const path = join(folder, name)
  writeFileSync(path, model)
  return path
}

const cutOut: WorkerJob = {
  type: 'run',
  modelPath: modelFile('matting.onnx', mattingModel()),
  source: sourcePath,
  autoCrop: false,
  refine: false,
  keyColor: null,
}
const upscale: WorkerJob = {
  type: 'upscale',
  modelPath: modelFile('upscale.onnx', upscalingModel()),
  sourcePath,
  scale: 2,
}
/** Takes many seconds. */
const endless = { ...upscale, modelPath: modelFile('slow.onnx', upscalingModel({ layers: 2_000 })) }

/**
 * Collects the children of all tests, so that none outlives a failed assertion. They are killed
 * before the folder with their models is removed.
 */
const children: ChildProcess[] = []
after(() => {
  for (const child of children) child.kill('SIGKILL')
  rmSync(folder, { recursive: true, force: true })
})

/** The real worker. `crashes` says how many of its processes end as soon as they run. */
function startWorker({ crashes = 0, limits = WORKER_LIMITS } = {}) {
  const started: ChildProcess[] = []
  const worker = createWorkerProcess(limits, () => {
    const child = startWorkerProgram()
    children.push(child)
    // `push` returns the new length, so the first process counts as 1. With `crashes` at 1 the
    // first is killed as soon as it has spawned, and the second, 2 against 1, lives.
    if (started.push(child) <= crashes) child.once('spawn', () => child.kill('SIGKILL'))
    return child
  })
  return { ...worker, started }
}

test('one process does one job after the other and says when it fails', async () => {
  const { requestWithRetry: run, started } = startWorker()
  const answer = await run(upscale)
  assert.ok(answer.ok && answer.format === 'jpeg')
  assert.deepEqual([answer.width, answer.height], [600, 400])
  const missing = await run({ ...cutOut, source: join(folder, 'missing.png') })
  // If the job succeeded, the expression would be `true` and not a text, so the comparison fails
  // then as well.
  assert.equal(missing.ok || missing.error, 'Source image not found.')
  assert.equal((await run(cutOut)).ok, true)
  // The missing source was answered by the process itself, which then went on to the next job.
  assert.equal(started.length, 1)
})

test('a job whose process crashed is sent once more, and not again', async () => {
  const recovering = startWorker({ crashes: 1 })
  assert.equal((await recovering.requestWithRetry(cutOut)).ok, true)
  assert.equal(recovering.started.length, 2)
  const doomed = startWorker({ crashes: 2 })
  const answer = await doomed.requestWithRetry(cutOut)
  assert.equal(answer.ok ? '' : answer.error, 'Background removal worker stopped.')
  assert.equal(doomed.started.length, 2)
  // Both attempts of the job before are used up, yet the worker is not broken: a new job gets a
  // third process, which is left alone.
  assert.equal((await doomed.requestWithRetry(cutOut)).ok, true)
})

test('a job past its time ends with its process, is not repeated, and does not hold up the next', async () => {
  // Only enlarging gets the short limit, so the cut-out that follows has ample time to start a new
  // process.
  const limits = { ...WORKER_LIMITS, timeoutMs: { run: 60_000, upscale: 1_500 } }
  const { requestWithRetry: run, started } = startWorker({ limits })
  assert.deepEqual(await run(endless), { ok: false, error: 'Upscaling took too long and was stopped.' })
  assert.equal(started.length, 1)
  // An exit that has already happened would never be announced again. Both fields are checked
  // because a process ended by a signal keeps an `exitCode` of null.
  if (started[0]!.exitCode === null && started[0]!.signalCode === null) await once(started[0]!, 'exit')
  assert.equal((await run(cutOut)).ok, true)
  assert.equal(started.length, 2)
})

test('the process ends when nothing has been asked of it for a while, and for good with the application', async () => {
  const { requestWithRetry: run, stop, started } = startWorker({ limits: { ...WORKER_LIMITS, idleMs: 200 } })
  await run(cutOut)
  await once(started[0]!, 'exit')
  // The first process has gone idle and ended, so this job starts the second, which `stop` then
  // ends in the middle of its work.
  const interrupted = run(endless)
  stop()
  assert.deepEqual(await interrupted, { ok: false, error: 'Background removal worker stopped.' })
  await once(started[1]!, 'exit')
  assert.equal((await run(cutOut)).ok, false)
  // The job after `stop` is refused without a third process being started.
  assert.equal(started.length, 2)
})
