import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, rename, rm, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { userDataPath } from '#desktop/app.ts'
import { fetchWithTimeout } from '#main/core/fetch-with-timeout.ts'
import { failure } from '#shared/failures.ts'
import type { ModelDownload } from '#shared/generation/generation-records.ts'
import { localModelSource, type LocalModelSource, type ModelKey } from './model-sources.ts'

/** The networks that run on the user's computer, each with its file in the data folder. */
const MODELS = {
  lite: { file: 'birefnet-lite.onnx', purpose: 'background removal' },
  matting: { file: 'birefnet-matting.onnx', purpose: 'fine background removal' },
  upscale: { file: 'realesrgan-x4plus.onnx', purpose: 'upscaling' },
} as const satisfies Record<ModelKey, object>

/** How long a download may go without a single new byte. */
export const DOWNLOAD_STALL_MS = 60_000

const REACH_TIMEOUT_MS = 15_000

const running = new Map<ModelKey, Promise<void>>()

/** How far the download has come that all jobs are waiting for; null when there is none. */
export function modelDownload(): ModelDownload | null {
  return progress && { ...progress }
}

let progress: ModelDownload | null = null

export function modelPath(key: ModelKey): string {
  return join(userDataPath(), 'models', MODELS[key].file)
}

/** Downloads the model if it isn't there yet. Whoever asks meanwhile waits for the same download. */
export function ensureModel(key: ModelKey): Promise<void> {
  const download = running.get(key) ?? downloadIfMissing(key).finally(() => running.delete(key))
  running.set(key, download)
  return download
}

async function downloadIfMissing(key: ModelKey): Promise<void> {
  if (!(await isDownloaded(key))) await downloadModel(key)
}

/** Rejects when the model is neither here nor to be had: asked before a picture is paid for that needs it. */
export async function checkModelObtainable(key: ModelKey): Promise<void> {
  if (await isDownloaded(key)) return
  const { url } = sourceOf(key)
  // Its place may be blocked where the service that draws is not. Any answer will do: some refuse this question alone.
  const answer = running.has(key) || fetchWithTimeout(url, { method: 'HEAD', timeoutMs: REACH_TIMEOUT_MS })
  await Promise.resolve(answer).catch(() => {
    throw failure('errors.modelUnreachable', { purpose: MODELS[key].purpose, host: new URL(url).host })
  })
}

function sourceOf(key: ModelKey): LocalModelSource {
  const source = localModelSource(key)
  if (source) return source
  throw failure('errors.localModel.notConfigured', { purpose: MODELS[key].purpose })
}

/** Only a file with the right digest ever gets its final name, so its size is all there is to look at. */
export async function isDownloaded(key: ModelKey): Promise<boolean> {
  return stat(modelPath(key)).then(
    (file) => file.size > 0,
    () => false,
  )
}

export async function downloadModel(key: ModelKey): Promise<void> {
  const { url, sha256 } = sourceOf(key)
  const target = modelPath(key)
  const partial = `${target}.part`
  try {
    await mkdir(dirname(target), { recursive: true })
    await fetchToFile(url, partial)
    if ((await sha256Of(partial)) !== sha256) {
      throw failure('errors.localModel.corrupted')
    }
    await rename(partial, target)
  } catch (error) {
    await rm(partial, { force: true })
    throw error
  }
}

async function fetchToFile(url: string, path: string): Promise<void> {
  const stalled = new AbortController()
  const stall = () => stalled.abort(failure('errors.localModel.stalled'))
  let timer = setTimeout(stall, DOWNLOAD_STALL_MS)
  try {
    const response = await fetch(url, { signal: stalled.signal })
    if (!response.ok || !response.body) throw failure('errors.localModel.failed', { status: response.status })
    const { body, headers } = response
    const download = { receivedBytes: 0, totalBytes: Number(headers.get('content-length')) || null }
    progress = download
    const arriving = async function* arriving() {
      for await (const piece of body) {
        download.receivedBytes += piece.length
        clearTimeout(timer)
        timer = setTimeout(stall, DOWNLOAD_STALL_MS)
        yield piece
      }
      clearTimeout(timer)
    }
    // Unflushed, a power cut could leave half a model under its final name, where it would count as whole for ever.
    await pipeline(arriving, createWriteStream(path, { flush: true }), { signal: stalled.signal })
  } catch (error) {
    if (stalled.signal.aborted) throw stalled.signal.reason
    // In the words of the network it would be told as a paid answer that was lost. A disk has its own, and no TypeError.
    throw error instanceof TypeError ? failure('errors.localModel.unreached') : error
  } finally {
    clearTimeout(timer)
    progress = null
  }
}

export async function sha256Of(path: string): Promise<string> {
  const hash = createHash('sha256')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex')
}
