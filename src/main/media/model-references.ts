import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import sharp, { type ResizeOptions, type Sharp } from 'sharp'
import {
  MODEL_IMAGE_MAX_DIMENSION,
  MODEL_IMAGE_PASSTHROUGH_BYTES,
} from '#shared/generation/generation-rules.ts'
import { PICTURE_INPUT } from './encode-for-library.ts'
import { isStoredUpright, openFitted, readImageHeader } from './open-image.ts'

export const SVG_RASTER_MAX = 1536
/** White first: it wins when both grounds show a picture equally well. */
export const REFERENCE_BACKGROUNDS = ['#ffffff', '#111111']
/** Below this lowest alpha an image counts as transparent. */
export const OPAQUE_ALPHA = 250

export interface ReferencePart {
  type: 'image_url'
  image_url: { url: string }
}

/** One after the other: several large images at once would need a lot of memory. */
export async function referencePartsForOpenRouter(paths: readonly string[]): Promise<ReferencePart[]> {
  const parts: ReferencePart[] = []
  for (const path of paths) parts.push(imagePart(await encodeReference(path)))
  return parts
}

/** A file that somebody put into the folder may be named like another format, and models refuse it under that name. */
export function imagePart({ data, mimeType }: { data: Uint8Array; mimeType: string }): ReferencePart {
  const bytes = Buffer.from(data.buffer, data.byteOffset, data.byteLength)
  const start = bytes.toString('latin1', 0, 12)
  const [type = mimeType] = SIGNATURES.find(([, signature]) => signature.test(start)) ?? []
  return { type: 'image_url', image_url: { url: `data:${type};base64,${bytes.toString('base64')}` } }
}

const SIGNATURES: readonly [type: string, RegExp][] = [
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/png', /^\x89PNG/],
  ['image/webp', /^RIFF....WEBP/s],
  ['image/gif', /^GIF8/],
]

export async function encodeReference(path: string): Promise<{ data: Buffer; mimeType: string }> {
  return encodeModelImage(await readFile(path), extname(path).slice(1).toLowerCase() || 'png')
}

/** Small images go as they are, others as models can take them. */
export async function encodeModelImage(
  bytes: Buffer,
  extension: string,
): Promise<{ data: Buffer; mimeType: string }> {
  const opaque = await opaqueModelReference(bytes, MODEL_IMAGE_MAX_DIMENSION)
  if (opaque) return { data: opaque, mimeType: 'image/jpeg' }
  // Models see the pixels as they are stored.
  if (bytes.length <= MODEL_IMAGE_PASSTHROUGH_BYTES && (await isStoredUpright(bytes))) {
    return { data: bytes, mimeType: `image/${extension === 'jpg' ? 'jpeg' : extension}` }
  }
  const fitted = await openFitted(bytes, boxOf(MODEL_IMAGE_MAX_DIMENSION))
  return { data: await toModelJpeg(fitted), mimeType: 'image/jpeg' }
}

/** Models read transparency badly: such images and drawings get a ground. Null for an image that needs none. */
export async function opaqueModelReference(bytes: Uint8Array, maxDimension: number): Promise<Buffer | null> {
  // What can't be read goes on unchanged; the model may know the format.
  const metadata = await readImageHeader(bytes).catch(() => null)
  if (!metadata) return null
  if (metadata.format === 'svg') {
    return renderOnBestGround(bytes, Math.min(maxDimension, SVG_RASTER_MAX), true)
  }
  if (!metadata.hasAlpha) return null
  const { channels } = await sharp(bytes, PICTURE_INPUT).stats()
  const lowestAlpha = (channels.at(-1)?.min ?? 0) / (metadata.depth === 'ushort' ? 257 : 1)
  return lowestAlpha >= OPAQUE_ALPHA ? null : renderOnBestGround(bytes, maxDimension, false)
}

/** On white or near-black, whichever shows more of the picture. */
export async function renderOnBestGround(
  bytes: Uint8Array,
  maxDimension: number,
  enlarge: boolean,
): Promise<Buffer> {
  const image = await openFitted(bytes, boxOf(maxDimension, enlarge))
  const { data, info } = await image
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const { width, height, channels } = info
  const candidates = await Promise.all(
    REFERENCE_BACKGROUNDS.map(async (background) => {
      const flat = await sharp(data, { raw: { width, height, channels } })
        .flatten({ background })
        .raw()
        .toBuffer()
      const picture = sharp(flat, { raw: { width, height, channels: 3 } })
      const statistics = await picture.stats()
      return { picture, contrast: statistics.channels.reduce((sum, channel) => sum + channel.stdev, 0) }
    }),
  )
  const best = candidates.reduce((winner, next) => (next.contrast > winner.contrast ? next : winner))
  return toModelJpeg(best.picture)
}

export function renderLogoReferenceJpg(svg: string): Promise<Buffer> {
  return renderOnBestGround(Buffer.from(svg), SVG_RASTER_MAX, true)
}

function boxOf(edge: number, enlarge = false): ResizeOptions {
  return { width: edge, height: edge, fit: 'inside', withoutEnlargement: !enlarge }
}

function toModelJpeg(image: Sharp): Promise<Buffer> {
  return image.jpeg({ quality: 90, mozjpeg: true }).toBuffer()
}
