import type { ChildProcess } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { startChildProcess } from '#desktop/child-process.ts'
import { createWorkerProcess, WORKER_LIMITS } from '#main/media/worker-process.ts'
import { upscalingModel } from '#stand-ins/local-models.ts'
import { getSession, runOnImage } from '#worker/sessions.ts'
import { report, timed } from './limits.ts'

const folder = mkdtempSync(join(tmpdir(), 'lunet-bench-'))
const sourcePath = join(folder, 'source.png')

async function paintSource(width: number, height: number): Promise<void> {
  const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const
  const image = sharp({ create: { width, height, channels: 3, background: '#000', noise } })
  await image.blur(4).png().toFile(sourcePath)
}

function modelFile(layers: number): string {
  const path = join(folder, `${layers}.onnx`)
  writeFileSync(path, upscalingModel({ layers }))
  return path
}

async function measureTime(): Promise<void> {
  // As slow as a published network: half a second for a tile and more.
  const modelPath = modelFile(100)
  const session = await getSession(modelPath)
  const tile = new Float32Array(3 * 192 * 192).fill(0.5)
  const tiles = 3 * 2
  const bare = async () => {
    for (let count = 0; count < tiles; count += 1) await runOnImage(session, tile, 192, 192)
  }
  const worker = createWorkerProcess()
  const upscale = () => worker.requestWithRetry({ type: 'upscale', modelPath, sourcePath, scale: 4 })
  await paintSource(100, 100)
  await upscale()
  await bare()
  await paintSource(500, 352)
  let bareMs = Infinity
  let upscaleMs = Infinity
  // In turns, so that a busy moment of the machine meets both.
  for (let round = 0; round < 3; round += 1) {
    bareMs = Math.min(bareMs, await timed(bare))
    upscaleMs = Math.min(upscaleMs, await timed(upscale))
  }
  worker.stop()
  if (bareMs / tiles < 500) console.log(`the test model is too fast: ${Math.round(bareMs / tiles)} ms a tile`)
  report('upscaling against the bare inference of its tiles', upscaleMs / bareMs, 1.15)
}

/** How much a larger picture adds to the peak, against what holding and encoding its pixels adds. */
async function measureMemory(): Promise<void> {
  const modelPath = modelFile(0)
  const peaks = { upscaled: [] as number[], encoded: [] as number[] }
  for (const side of [512, 1536]) {
    await paintSource(side, side)
    const child: { process?: ChildProcess } = {}
    const worker = createWorkerProcess(WORKER_LIMITS, () => {
      child.process = startChildProcess(new URL('../../src/worker/worker.ts', import.meta.url))
      return child.process
    })
    await worker.requestWithRetry({ type: 'upscale', modelPath, sourcePath, scale: 4 })
    peaks.upscaled.push(peakBytes(child.process?.pid))
    worker.stop()
    const holder = startChildProcess(new URL('./hold-pixels.ts', import.meta.url))
    holder.send({ sourcePath, side: side * 4 })
    await new Promise((resolve) => {
      holder.once('message', resolve)
    })
    peaks.encoded.push(peakBytes(holder.pid))
    holder.kill()
  }
  const growth = ([small = 0, large = 0]: number[]) => large - small
  report('upscaling, memory a larger picture adds', growth(peaks.upscaled) / growth(peaks.encoded), 1.15)
}

function peakBytes(pid = 0): number {
  const [, kilobytes] = /VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? []
  return Number(kilobytes) * 1024
}

try {
  await measureTime()
  if (process.platform === 'linux') await measureMemory()
} finally {
  rmSync(folder, { recursive: true, force: true })
}
