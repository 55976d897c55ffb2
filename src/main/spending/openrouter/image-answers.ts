/*
 * Turns an OpenRouter image answer into bytes with a file extension, or into the reason why it
 * holds no image. extractOpenRouterImage picks the first image out of a parsed body, as a Buffer
 * with its type or as a string that is an address or a data URL. downloadImage accepts either
 * form: it hands a Buffer through, decodes a data URL, and fetches an address with retries under
 * one deadline. chooseOutputFormat belongs before all this and settles which format a request may
 * ask for.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { fetchWithTimeout } from '#main/core/fetch-with-timeout.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { OPENROUTER_IMAGE_DOWNLOAD_TIMEOUT_MS } from '#shared/generation/generation-rules.ts'
import { isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'
import { formatOpenRouterErrorMessage } from './openrouter-request-error.ts'

/** An image that came inside the answer. */
export interface InlineImage {
  mediaType: string
  data: Buffer
}

/** The first image of an answer, as an address or a data URL. */
export function extractOpenRouterImageUrl(body: unknown): string | null {
  const image = extractOpenRouterImage(body)
  if (typeof image === 'string' || !image) return image
  return dataUrlFromB64(image.data.toString('base64'), image.mediaType)
}

export function dataUrlFromB64(base64: string, mediaType: unknown): string {
  // 48 base64 characters decode to 36 bytes, as many as mediaTypeOf looks at, so a large image
  // isn't decoded just to name its type.
  const start = Buffer.from(base64.slice(0, 48), 'base64')
  return `data:${mediaTypeOf(start, mediaType)};base64,${base64}`
}

/** The same without turning a large image into text. Images come in a list or attached to a message. */
export function extractOpenRouterImage(body: unknown): InlineImage | string | null {
  if (!isRecord(body)) return null
  const image = firstRecord(body['data'])
  const url = trimmedText(image?.['url'])
  if (url) return url
  const inline = image?.['b64_json']
  // parseAnswerWithImage leaves a Buffer here for images of at least 100,000 base64 characters;
  // shorter ones stay text and take the next branch.
  if (Buffer.isBuffer(inline)) return { mediaType: mediaTypeOf(inline, image?.['media_type']), data: inline }
  if (typeof inline === 'string' && inline !== '') return dataUrlFromB64(inline, image?.['media_type'])
  const attached = firstRecord(firstMessage(body)?.['images'])
  return urlInside(attached?.['image_url']) ?? urlInside(attached?.['imageUrl'])
}

/** Models don't always say what they drew: then the first bytes tell. */
function mediaTypeOf(image: Buffer, told: unknown): string {
  if (typeof told === 'string' && told.startsWith('image/')) return told
  if (/<svg|<\?xml/.test(image.toString('utf8', 0, 36))) return 'image/svg+xml'
  if (image.toString('latin1', 8, 12) === 'WEBP') return 'image/webp'
  // JPEG data begins with FF D8. Whatever matches nothing, even an empty buffer, counts as PNG.
  return image[0] === 0xff && image[1] === 0xd8 ? 'image/jpeg' : 'image/png'
}

/** Why an answer holds no image, in the words of the service or the model. */
export function extractOpenRouterFailureReason(body: unknown): string | null {
  if (!isRecord(body)) return null
  const choice = firstRecord(body['choices'])
  const message = firstMessage(body)
  // The first source with words wins: an explicit error outranks a refusal, and the finish reason
  // speaks only when all else is silent.
  return (
    errorText(body) ??
    trimmedText(message?.['refusal']) ??
    contentText(message?.['content']) ??
    finishReason(choice)
  )
}

function errorText(body: Record<string, unknown>): string | null {
  const { error } = body
  if (typeof error === 'string') return trimmedText(error)
  if (typeof error !== 'object' || error === null) return null
  const text = formatOpenRouterErrorMessage(body)
  // Without a status the formatter falls back to this generic sentence; null instead lets the
  // refusal or the model's text speak.
  return /^openrouter request failed/i.test(text) ? null : text
}

function contentText(content: unknown): string | null {
  if (!Array.isArray(content)) return trimmedText(content)
  const texts = content.map((part) => textOrEmpty(isRecord(part) ? part['text'] : null))
  return trimmedText(texts.filter((text) => text.trim()).join(' '))
}

function finishReason(choice: Record<string, unknown> | null): string | null {
  const reason = trimmedText(choice?.['finish_reason']) ?? trimmedText(choice?.['native_finish_reason'])
  return reason && reason !== 'stop' ? `finish_reason: ${reason}` : null
}

export type OutputFormatChoice =
  /** Null when the model isn't to be asked for a format. */
  { ok: true; format: 'jpeg' | 'png' | null } | { ok: false; wanted: 'jpeg' | 'png'; supported: unknown[] }

/** `spec` is the model's `output_format` parameter. */
export function chooseOutputFormat(spec: unknown, outputFormat: 'png' | 'jpg'): OutputFormatChoice {
  if (spec === undefined || spec === null) return { ok: true, format: null }
  const wanted = outputFormat === 'jpg' ? 'jpeg' : 'png'
  const supported = isRecord(spec) ? spec['values'] : null
  if (!Array.isArray(supported) || supported.includes(wanted)) return { ok: true, format: wanted }
  // A model of other formats, such as a vector model, keeps its own.
  if (!supported.includes('jpeg') && !supported.includes('png')) return { ok: true, format: null }
  // Reached when the model lists just one of the two: jpg wanted with only png on offer gives ok
  // false and wanted jpeg.
  return { ok: false, wanted, supported }
}

export interface DownloadedImage {
  buffer: Buffer
  ext: string
}

/**
 * Its length sets the number of retries: two pauses allow three attempts at most.
 */
export const DOWNLOAD_BACKOFF_MS: readonly number[] = [1_000, 3_000]

export interface DownloadTimes {
  /**
   * Covers all attempts and the pauses between them together, not each attempt.
   */
  timeoutMs?: number
  backoffMs?: readonly number[]
}

/** The image was paid for: its download is tried again where that can help. */
export async function downloadImage(
  image: InlineImage | string,
  times: DownloadTimes = {},
): Promise<DownloadedImage> {
  if (typeof image !== 'string') return { buffer: image.data, ext: extFromMime(image.mediaType) }
  return image.startsWith('data:image/') ? decodeDataUrl(image) : downloadRemoteImage(image, times)
}

function decodeDataUrl(url: string): DownloadedImage {
  const comma = url.indexOf(',')
  const [, type] = /^data:(image\/[a-z0-9.+-]+);base64$/i.exec(url.slice(0, comma)) ?? []
  const base64 = url.slice(comma + 1)
  if (!type || !base64 || /[\r\n]/.test(base64)) {
    throw new Error('Invalid data URL returned from OpenRouter')
  }
  return { buffer: Buffer.from(base64, 'base64'), ext: extFromMime(type) }
}

export async function downloadRemoteImage(
  url: string,
  { timeoutMs = OPENROUTER_IMAGE_DOWNLOAD_TIMEOUT_MS, backoffMs = DOWNLOAD_BACKOFF_MS }: DownloadTimes = {},
): Promise<DownloadedImage> {
  const deadline = Date.now() + timeoutMs
  for (let attempt = 0; ; attempt += 1) {
    let status: number | null = null
    try {
      // An attempt gets only what is left of the shared time; the floor of 1 keeps the timeout
      // positive once the deadline has passed.
      const response = await fetchWithTimeout(url, { timeoutMs: Math.max(1, deadline - Date.now()) })
      status = response.status
      // The await matters: without it a failed read would reject outside this try and never be
      // retried.
      return await readDownloadedImage(response)
    } catch (error) {
      const pause = backoffMs[attempt]
      // With timeoutMs 2000 and a failure at 1500, a pause of 1000 would end at 2500, so the error
      // is thrown at once. Behind the last pause the entry is undefined, which ends the loop too.
      const inTime = pause !== undefined && Date.now() + pause < deadline
      // A RangeError means the picture is over the size limit, and another download would be just
      // as large.
      if (!inTime || error instanceof RangeError || !mayHelp(status) || !/^https?:/i.test(url)) throw error
      await wait(pause)
    }
  }
}

/** Null when there was no answer at all. A success that ends up here broke off in its body. */
function mayHelp(status: number | null): boolean {
  // An empty body with status 200 is retried as well, since readDownloadedImage throws for it; a
  // 404 is final.
  return status === null || (status >= 200 && status < 300) || status === 429 || status >= 500
}

export async function readDownloadedImage(response: Response): Promise<DownloadedImage> {
  if (!response.ok) {
    // Gives up the body without reading it; the empty catch keeps a failed cancel from becoming an
    // unhandled rejection.
    response.body?.cancel().catch(() => {})
    throw failure('errors.picture.download', { reason: response.statusText })
  }
  const buffer = await readLimited(response)
  if (buffer.length === 0) throw failure('errors.picture.downloadEmpty')
  const [type = ''] = (response.headers.get('content-type') ?? '').split(';')
  return { buffer, ext: extFromMime(type.trim()) }
}

/** The largest picture on offer, 4096 pixels square, stays below it even without any compression. */
const MAX_DOWNLOAD_BYTES = 100_000_000

async function readLimited({ body, headers }: Response): Promise<Buffer> {
  const announced = Number(headers.get('content-length'))
  const pieces: Uint8Array[] = []
  let size = 0
  for await (const piece of body ?? []) {
    size += piece.length
    // Checked before the piece is kept; an announced size over the limit fails at the first piece,
    // without waiting for the rest.
    if (Math.max(size, announced) > MAX_DOWNLOAD_BYTES) {
      throw new RangeError(failureSentence('errors.picture.downloadTooLarge'))
    }
    pieces.push(piece)
  }
  return Buffer.concat(pieces)
}

export function extFromMime(type: string): string {
  const subtype = type.split('/')[1]?.toLowerCase() ?? ''
  // image/svg+xml gives svg, image/jpeg gives jpg, and a missing type gives png; other subtypes,
  // such as webp, serve as the extension unchanged.
  const renamed: Record<string, string> = { 'svg+xml': 'svg', jpeg: 'jpg', '': 'png' }
  return renamed[subtype] ?? subtype
}

function firstMessage(body: Record<string, unknown>): Record<string, unknown> | null {
  const message = firstRecord(body['choices'])?.['message']
  return isRecord(message) ? message : null
}

function firstRecord(list: unknown): Record<string, unknown> | null {
  const first: unknown = Array.isArray(list) ? list[0] : null
  return isRecord(first) ? first : null
}

function urlInside(value: unknown): string | null {
  return isRecord(value) ? trimmedText(value['url']) : null
}
