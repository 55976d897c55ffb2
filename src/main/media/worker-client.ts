import type { Rgb } from '#shared/colors.ts'
import { failureSentence } from '#shared/failures.ts'
import { KEY_COLOR } from '#shared/generation/key-colors.ts'
import type { CutoutQuality } from '#shared/media/cutout-recipe.ts'
import type { UpscaleScale } from '#shared/media/upscale-recipe.ts'
import { failureOf } from './failure.ts'
import { findMediaFile } from './media-folder.ts'
import { checkModelObtainable, ensureModel, modelPath } from './model-files.ts'
import type { ModelKey } from './model-sources.ts'
import type { EncodedFormat, WorkerAnswer } from './worker-messages.ts'
import { createWorkerProcess, STOPPED } from './worker-process.ts'

const QUALITY: Record<CutoutQuality, { model: ModelKey; refine: boolean }> = {
  fast: { model: 'lite', refine: false },
  fine: { model: 'lite', refine: true },
  hair: { model: 'matting', refine: true },
}

export type CutoutResult =
  | { ok: true; data: Buffer; width: number; height: number; elapsedMs: number }
  | { ok: false; error: string }

export interface UpscaleResult {
  data: Buffer
  width: number
  height: number
  format: EncodedFormat
}

const { getWorker, request, requestWithRetry, stop } = createWorkerProcess()
export { getWorker, request, requestWithRetry }

const stopped = Promise.withResolvers<never>()
stopped.promise.catch(() => {
  // Usually no job is waiting.
})

/** For the end of the application: every job fails at once, so that a paid image among them can still be kept. */
export function stopWorker(): void {
  stop()
  stopped.reject(new Error(STOPPED))
}

let lastJob: Promise<unknown> = Promise.resolve()

/** One job at a time across the whole application, in the order in which they were asked for. */
export function enqueue<T>(task: () => Promise<T>): Promise<T> {
  const job = lastJob.then(task)
  lastJob = job.catch(() => {})
  return job
}

/** Cuts out a file of the media folder. `keyed` says that it was painted on the magenta key colour. */
export async function removeBackground(
  fileName: string,
  autoCrop: boolean,
  quality: CutoutQuality,
  keyed = false,
): Promise<CutoutResult> {
  // It queues at once: while it waited for its file, a later job of an hour could get ahead.
  const source = findMediaFile(fileName)
  if (!source.ok) return { ok: false, error: failureSentence('errors.file.invalidName') }
  if (!source.fullPath) return { ok: false, error: failureSentence('errors.missing.image') }
  return enqueueRemoval(source.fullPath, autoCrop, quality, keyed ? KEY_COLOR : null)
}

/** Cuts out any image, given by its path or its bytes, when its turn comes. Never rejects. */
export function enqueueRemoval(
  ...removal: Parameters<typeof removeBackgroundFromPath>
): Promise<CutoutResult> {
  return enqueue(() => removeBackgroundFromPath(...removal))
}

/** Rejects with the reason when no background can be removed on this computer. */
export function checkRemovalPossible(quality: CutoutQuality): Promise<void> {
  return checkModelObtainable(QUALITY[quality].model)
}

export async function removeBackgroundFromPath(
  source: string | Uint8Array,
  autoCrop: boolean,
  quality: CutoutQuality,
  keyColor: Rgb | null,
): Promise<CutoutResult> {
  const startedAt = performance.now()
  try {
    await waitForModel(QUALITY[quality].model)
    const answer = await dispatch(source, autoCrop, quality, keyColor)
    if (!answer.ok) return { ok: false, error: answer.error }
    const { png, width, height } = answer
    return { ok: true, data: Buffer.from(png), width, height, elapsedMs: performance.now() - startedAt }
  } catch (error) {
    return failureOf(error)
  }
}

export function dispatch(
  source: string | Uint8Array,
  autoCrop: boolean,
  quality: CutoutQuality,
  keyColor: Rgb | null,
): Promise<WorkerAnswer> {
  const { model, refine } = QUALITY[quality]
  return requestWithRetry({
    type: 'run',
    modelPath: modelPath(model),
    source,
    autoCrop,
    refine,
    keyColor,
  })
}

/** Enlarges any image file when its turn comes. */
export function upscaleImage(sourcePath: string, scale: UpscaleScale): Promise<UpscaleResult> {
  return enqueue(async () => {
    await waitForModel('upscale')
    const answer = await requestWithRetry({
      type: 'upscale',
      modelPath: modelPath('upscale'),
      sourcePath,
      scale,
    })
    if (!answer.ok) throw new Error(answer.error)
    const { png, width, height, format = 'png' } = answer
    return { data: Buffer.from(png), width, height, format }
  })
}

/** Its first download can take minutes. */
async function waitForModel(key: ModelKey): Promise<void> {
  await Promise.race([ensureModel(key), stopped.promise])
}
