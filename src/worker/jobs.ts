/*
 * Runs a cut-out or an upscale for a request and sends the outcome, success or failure, back over
 * the process channel under the request's id. Nothing here queues jobs, so two requests sent
 * together would run side by side.
 */
import { existsSync } from 'node:fs'
import type { WorkerImage, WorkerRequest, WorkerResult } from '#main/media/worker-messages.ts'
import { failure } from '#shared/failures.ts'
import { cutOut } from './cut-out.ts'
import { getUpscaleSession } from './sessions.ts'
import { upscale } from './upscale.ts'

/** Starts the job at once: whoever asks sends one at a time. */
export function handleRequest(request: WorkerRequest): void {
  const job = perform(request).catch((error: unknown) => {
    // The image library would name the whole path.
    const source = request.type === 'run' ? request.source : request.sourcePath
    // An image given as bytes has no path to check, so its error passes unchanged. The file is
    // looked for only after a failure.
    throw typeof source !== 'string' || existsSync(source) ? error : failure('errors.missing.image')
  })
  // Nobody awaits this: `reply` catches the job's rejection and sends it as a result with `ok:
  // false`.
  void reply(request.id, job)
}

function perform(request: WorkerRequest): Promise<WorkerImage> {
  const { modelPath } = request
  if (request.type === 'upscale') {
    // The session is handed over as a function because `upscale` checks the image's size first, so
    // an image that is too large fails before a network is loaded.
    return upscale(request.sourcePath, request.scale, () => getUpscaleSession(modelPath))
  }
  return cutOut(modelPath, request.source, request.autoCrop, request.refine, request.keyColor)
}

export async function reply(id: number, job: Promise<WorkerImage>): Promise<void> {
  try {
    send({ type: 'result', id, ok: true, ...(await job) })
  } catch (error) {
    send({ type: 'result', id, ok: false, error: error instanceof Error ? error.message : String(error) })
  }
}

function send(result: WorkerResult): void {
  process.send?.(result)
}
