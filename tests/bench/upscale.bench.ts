/*
 * Measures what upscaling costs beyond what it cannot do without: in time against the bare
 * inference of its tiles, in memory against holding and encoding the finished pixels. Each side
 * runs in a child process, and all of them read the one source file, which paintSource overwrites
 * for each size. The folder with the source and the models is removed even when a measurement
 * fails.
 */
import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { startChildProcess } from '#desktop/child-process.ts'
import {
  createWorkerProcess,
  KEEP_MEMORY,
  startWorkerProgram,
  WORKER_LIMITS,
} from '#main/media/worker-process.ts'
import { upscalingModel } from '#stand-ins/local-models.ts'
import { ratioOfTimes, report } from './limits.ts'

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
  // About as much work as the published network.
  const modelPath = modelFile(300)
  // Two tiles of 192 span 384 pixels, enough for the 352 of the timed picture, in each direction.
  const tiles = 2 * 2
  const bareProcess = startChildProcess(new URL('./run-tiles.ts', import.meta.url), KEEP_MEMORY)
  const bare = async () => {
    bareProcess.send({ modelPath, tiles })
    await once(bareProcess, 'message')
  }
  const worker = createWorkerProcess()
  const upscale = () => worker.requestWithRetry({ type: 'upscale', modelPath, sourcePath, scale: 4 })
  // The first run loads the model.
  await paintSource(100, 100)
  await upscale()
  await bare()
  // Overwrites the small picture, so the timed runs use a model that is loaded already and a
  // source of full size.
  await paintSource(352, 352)
  const ratio = await ratioOfTimes(2, upscale, bare)
  worker.stop()
  bareProcess.kill()
  report('upscaling against the bare inference of its tiles', ratio, 1.3)
}

/** How much a larger picture adds to the peak, against what holding and encoding its pixels adds. */
async function measureMemory(): Promise<void> {
  // A network without layers keeps inference small, so that the pixels dominate the peak.
  const modelPath = modelFile(0)
  const peaks = { upscaled: [] as number[], encoded: [] as number[] }
  for (const side of [512, 1536]) {
    await paintSource(side, side)
    // Keeps hold of the process that the worker starts, since its id is needed to read the peak.
    const child: { process?: ChildProcess } = {}
    const worker = createWorkerProcess(WORKER_LIMITS, () => {
      child.process = startWorkerProgram()
      return child.process
    })
    await worker.requestWithRetry({ type: 'upscale', modelPath, sourcePath, scale: 4 })
    // Read before the stop, as the entry under /proc goes with the process.
    peaks.upscaled.push(peakBytes(child.process?.pid))
    worker.stop()
    const holder = startChildProcess(new URL('./hold-pixels.ts', import.meta.url))
    // Scaling by 4 makes the results 2048 and 6144 pixels a side, and the holder has to hold as
    // many.
    holder.send({ sourcePath, side: side * 4 })
    await once(holder, 'message')
    peaks.encoded.push(peakBytes(holder.pid))
    holder.kill()
  }
  // Subtracting the small peak from the large one cancels what each process needs whatever the
  // size of the picture.
  const growth = ([small = 0, large = 0]: number[]) => large - small
  report('upscaling, memory a larger picture adds', growth(peaks.upscaled) / growth(peaks.encoded), 1.3)
}

function peakBytes(pid = 0): number {
  // VmHWM is the highest resident memory the process has had, in kilobytes, so a peak that has
  // passed still counts.
  const [, kilobytes] = /VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? []
  return Number(kilobytes) * 1024
}

try {
  await measureTime()
  // The peaks come from /proc, which other platforms do not offer in this form.
  if (process.platform === 'linux') await measureMemory()
} finally {
  rmSync(folder, { recursive: true, force: true })
}
