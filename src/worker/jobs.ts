import { cutOut } from './cut-out.ts'
import type { WorkerImage, WorkerRequest, WorkerResult } from './messages.ts'
import { getUpscaleSession } from './sessions.ts'
import { upscale } from './upscale.ts'

/** Starts the job at once: whoever asks sends one at a time. */
export function handleRequest(request: WorkerRequest): void {
  if (request.type === 'run') {
    const { modelPath, sourcePath, autoCrop, refine, keyColor } = request
    void reply(request.id, cutOut(modelPath, sourcePath, autoCrop, refine, keyColor))
  }
  if (request.type === 'upscale') {
    const loadSession = () => getUpscaleSession(request.modelPath)
    void reply(request.id, upscale(request.sourcePath, request.scale, loadSession))
  }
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
