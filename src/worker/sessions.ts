import { availableParallelism } from 'node:os'
import { InferenceSession, Tensor } from 'onnxruntime-node'

/** The matting network is bound by memory bandwidth and slower on more; the rest is left to the interface. */
const MAX_THREADS = 8

interface CachedSession {
  modelPath: string
  session: Promise<InferenceSession>
}

let cached: CachedSession | null = null

/** One network is kept loaded. Asking for another one lets it go. */
export function getSession(modelPath: string, executionProviders = ['cpu']): Promise<InferenceSession> {
  if (cached?.modelPath === modelPath) return cached.session
  releaseInBackground(cached)
  const entry = { modelPath, session: createSession(modelPath, executionProviders) }
  cached = entry
  // A failure is not kept: the next job tries again.
  entry.session.catch(() => {
    if (cached === entry) cached = null
  })
  return entry.session
}

export async function getUpscaleSession(modelPath: string): Promise<InferenceSession> {
  if (process.platform !== 'darwin') return getSession(modelPath)
  try {
    return await getSession(modelPath, ['coreml', 'cpu'])
  } catch (error) {
    console.warn('[upscale] CoreML unavailable, using CPU', error)
    return getSession(modelPath)
  }
}

/** Runs a network that takes one image and gives one: planes of red, green and blue, one after the other. */
export async function runOnImage(
  session: InferenceSession,
  planes: Float32Array,
  width: number,
  height: number,
): Promise<Float32Array | null> {
  const input = new Tensor('float32', planes, [1, 3, height, width])
  const outputs = await session.run({ [session.inputNames[0] ?? '']: input })
  const output = outputs[session.outputNames[0] ?? '']
  return output?.data instanceof Float32Array ? output.data : null
}

function createSession(modelPath: string, executionProviders: string[]): Promise<InferenceSession> {
  return InferenceSession.create(modelPath, {
    executionProviders,
    graphOptimizationLevel: 'all',
    // Without both, a run needs less memory at its peak and less time.
    enableCpuMemArena: false,
    enableMemPattern: false,
    intraOpNumThreads: Math.min(MAX_THREADS, availableParallelism()),
    // Threads that wait by spinning take the processor from the interface, and from the network itself.
    extra: { session: { intra_op: { allow_spinning: '0' } } },
  })
}

function releaseInBackground(former: CachedSession | null): void {
  // A session that never came to be needs no release.
  former?.session.then((session) => session.release()).catch(() => {})
}
