import sharp, { type Sharp } from 'sharp'
import { failure } from '#shared/failures.ts'

/** The largest media file, in decimal megabytes. */
export const MAX_MEDIA_FILE_BYTES = 25_000_000
/**
 * How every picture from outside is opened. Damage counts, a decoder's mere warning doesn't: many phones write photos
 * that bring one about, and everybody else shows them whole.
 */
export const PICTURE_INPUT = { limitInputPixels: 100_000_000, failOn: 'error' } as const

// The cache goes by path: a file replaced under the same name would still be read as the earlier one.
sharp.cache(false)

export function isSvgBytes(bytes: Uint8Array): boolean {
  return Buffer.from(bytes.subarray(0, 256)).toString('utf8').toLowerCase().includes('<svg')
}

/** In them, what looks like an element can be letters, and letters can be an element. */
const SHIFTING_ENCODING = /<\?xml[^>]*encoding\s*=\s*["'](iso-2022[\w-]*|hz[\w-]*|utf-?7)["']/i

/** Some drawing programs write text with two bytes a character, which nothing here reads. */
export function requireUtf8(svg: Uint8Array): void {
  const start = Buffer.from(svg.subarray(0, 2)).toString('hex')
  if (['fffe', 'feff', '3c00', '003c'].includes(start)) {
    throw failure('errors.file.encoding', { encoding: 'UTF-16' })
  }
  const opening = Buffer.from(svg.subarray(0, svg.indexOf(0x3e))).toString('latin1')
  const [, encoding] = SHIFTING_ENCODING.exec(opening) ?? []
  if (encoding) throw failure('errors.file.encoding', { encoding })
}

/** Above 10 MB the parser of SVG gives up unless told otherwise, and a user's logo may hold a picture that large. */
export const LARGE_SVG_BYTES = 9_000_000

/** For opening an image of any format. */
export function parserOptions(bytes: Uint8Array): { unlimited: boolean } {
  return { unlimited: bytes.length > LARGE_SVG_BYTES && isSvgBytes(bytes) }
}

export interface LibraryEncoding {
  data: Buffer
  format: 'png' | 'webp' | 'jpeg'
}

/** The best quality that fits under the limit. */
export async function encodeForLibrary(
  image: Sharp,
  hasAlpha: boolean,
  { skipPng = false, limit = MAX_MEDIA_FILE_BYTES }: { skipPng?: boolean; limit?: number } = {},
): Promise<LibraryEncoding> {
  for (const [format, encode] of hasAlpha ? ALPHA_LADDER : OPAQUE_LADDER) {
    if (skipPng && format === 'png') continue
    // Not on a clone: that would copy all pixels of an image that was made from raw ones.
    const data = await encode(image)
      .toBuffer()
      .catch((error: unknown) => (exceedsFormat(error) ? null : Promise.reject(error)))
    if (data && data.length <= limit) return { data, format }
  }
  throw failure('errors.file.tooLargeToSave')
}

type Step = [LibraryEncoding['format'], (image: Sharp) => Sharp]

const ALPHA_LADDER: Step[] = [
  ['png', (image) => image.png()],
  ['webp', (image) => image.webp({ quality: 92, alphaQuality: 100 })],
  ['webp', (image) => image.webp({ quality: 80, alphaQuality: 90 })],
]

const OPAQUE_LADDER: Step[] = [92, 85, 75].map((quality) => [
  'jpeg',
  (image) => image.jpeg({ quality, mozjpeg: true }),
])

/** An opaque photo nearly as it is, in all its colours. Null when that is too large. */
export async function encodeFineJpeg(image: Sharp): Promise<Buffer | null> {
  // The same picture in a tenth less, for six times the work.
  for (const optimiseCoding of [false, true]) {
    const data = await image
      .jpeg({ quality: 100, chromaSubsampling: '4:4:4', optimiseCoding })
      .toBuffer()
      .catch((error: unknown) => (exceedsFormat(error) ? null : Promise.reject(error)))
    if (!data) return null
    if (data.length <= MAX_MEDIA_FILE_BYTES) return data
  }
  return null
}

/** WebP holds no side above 16,383 pixels, JPEG none above 65,535. */
function exceedsFormat(error: unknown): boolean {
  return error instanceof Error && /too large for the \w+ format/i.test(error.message)
}

/** Byte data in the forms in which it arrives over the bridge. */
export function toBuffer(data: unknown, limit = MAX_MEDIA_FILE_BYTES): Buffer {
  if (payloadSize(data) > limit) throw failure('errors.file.sizeLimit', { max: limit / 1_000_000 })
  if (Buffer.isBuffer(data)) return data
  if (data instanceof ArrayBuffer) return Buffer.from(data)
  if (ArrayBuffer.isView(data)) return Buffer.from(data.buffer, data.byteOffset, data.byteLength)
  if (Array.isArray(data)) return Buffer.from(data)
  throw new Error('Invalid binary payload')
}

function payloadSize(data: unknown): number {
  if (Array.isArray(data)) return data.length
  return data instanceof ArrayBuffer || ArrayBuffer.isView(data) ? data.byteLength : 0
}
