/*
 * Converts an image from disk or memory into JPEG, PNG or WebP bytes. The options are checked and
 * completed first, then raster sources are turned upright while SVGs go through openDrawing, and
 * both ways meet again at resizing and encoding. Results stay in memory, so writing them somewhere
 * is up to the caller. Bad options and unreadable sources throw; only isDecodableImage turns a
 * decoding error into an answer.
 */
import { readFile, stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import { openDrawing } from './drawings.ts'
import { LARGE_SVG_BYTES, PICTURE_INPUT, parserOptions } from './encode-for-library.ts'
import { resolveMediaFilePath } from './media-folder.ts'
import { mimeTypeForExtension } from './media-names.ts'

export const IMAGE_OUTPUT_FORMATS = ['jpg', 'png', 'webp'] as const
export const IMAGE_OUTPUT_QUALITIES = [75, 85, 100] as const
export type ImageOutputFormat = (typeof IMAGE_OUTPUT_FORMATS)[number]
export type ImageOutputQuality = (typeof IMAGE_OUTPUT_QUALITIES)[number]

export const DEFAULT_THUMB_MAX_DIMENSION = 600
export const DEFAULT_THUMB_FORMAT: ImageOutputFormat = 'webp'
export const DEFAULT_THUMB_QUALITY: ImageOutputQuality = 75
export const MAX_THUMB_MAX_DIMENSION = 2048

export type ImageTransformInput =
  | { kind: 'path'; path: string }
  /** The names only tell sources apart in the thumbnail cache. */
  | { kind: 'buffer'; buffer: Buffer; sourceId?: string; originalName?: string }

export interface ImageTransformOptions {
  format: ImageOutputFormat
  quality: ImageOutputQuality
  /** Fit the image inside a square box. */
  thumb?: boolean
  /** Edge of the box. */
  thumbMaxDimension?: number
  /** The ground under transparent areas of a JPEG. */
  background?: string
}

export interface ImageRecord {
  format: ImageOutputFormat
  extension: ImageOutputFormat
  mimeType: string
  width: number
  height: number
  size: number
  /** As stored, before turning upright. */
  sourceWidth?: number
  sourceHeight?: number
}
export type ImageTransformResult = ImageRecord & { buffer: Buffer }

export function isImageOutputFormat(value: unknown): value is ImageOutputFormat {
  return (IMAGE_OUTPUT_FORMATS as readonly unknown[]).includes(value)
}

export function isImageOutputQuality(value: unknown): value is ImageOutputQuality {
  // The comparison is strict, so the string "75" is refused although the number 75 passes. The
  // cast only lets includes accept an unknown value.
  return (IMAGE_OUTPUT_QUALITIES as readonly unknown[]).includes(value)
}

export function mimeTypeForFormat(format: ImageOutputFormat): string {
  return mimeTypeForExtension(format)
}

/**
 * Checks format and quality at run time too, since the types alone don't stop a wrong value from
 * outside TypeScript.
 */
export function normalizeOptions(options: ImageTransformOptions): Required<ImageTransformOptions> {
  const { format, quality, thumb = false, thumbMaxDimension, background } = options
  if (!isImageOutputFormat(format)) throw new Error('Unsupported image format.')
  if (!isImageOutputQuality(quality)) throw new Error('Unsupported image quality.')
  // Rounded down before it is clamped: 0.5 becomes 0 and then 1, 5000 becomes 2048. A missing, NaN
  // or infinite edge gives null and so the default of 600, as does a request without thumb, where
  // the edge goes unused.
  const edge = thumb && Number.isFinite(thumbMaxDimension) ? Math.floor(thumbMaxDimension!) : null
  return {
    format,
    quality,
    thumb,
    thumbMaxDimension:
      edge === null ? DEFAULT_THUMB_MAX_DIMENSION : Math.min(Math.max(edge, 1), MAX_THUMB_MAX_DIMENSION),
    background: background?.trim() || '#ffffff',
  }
}

export async function transformImageOrThrow(
  input: ImageTransformInput,
  options: ImageTransformOptions,
): Promise<ImageTransformResult> {
  const content = input.kind === 'path' ? await openFile(input.path) : input.buffer
  const wanted = normalizeOptions(options)
  // A path has no bytes to inspect yet, so parserOptions applies to buffers only. PICTURE_INPUT is
  // spread last and wins wherever both set the same option.
  const source = sharp(content, {
    ...(typeof content !== 'string' && parserOptions(content)),
    ...PICTURE_INPUT,
  })
  // Read before any turning or resizing, so these are the dimensions of the source and not those
  // of the result.
  const { format, width: sourceWidth, height: sourceHeight } = await source.metadata()
  // A drawing is opened from its bytes, which means a second read when the source came as a path.
  // Everything else is turned according to its orientation tag, which the encoded file would
  // otherwise lose.
  const opened =
    format === 'svg'
      ? await openDrawing({ svg: typeof content === 'string' ? await readFile(content) : content })
      : source.autoOrient()
  const edge = wanted.thumbMaxDimension
  // With an edge of 600, a 4000 × 3000 image becomes 600 × 450, while one of 300 × 200 keeps its
  // size.
  const image = wanted.thumb
    ? opened.resize({ width: edge, height: edge, fit: 'inside', withoutEnlargement: true })
    : opened
  // The size in info is measured after turning and resizing; sharp does the actual work only here,
  // so decoding errors can still surface at this point.
  const { data, info } = await encode(image, wanted).toBuffer({ resolveWithObject: true })
  return {
    buffer: data,
    format: wanted.format,
    extension: wanted.format,
    mimeType: mimeTypeForFormat(wanted.format),
    width: info.width,
    height: info.height,
    size: data.length,
    sourceWidth,
    sourceHeight,
  }
}

/** The file's path is enough, except for a large drawing, whose parser has to be told. */
async function openFile(path: string): Promise<string | Buffer> {
  const status = await stat(path)
  if (!status.isFile()) throw new Error('Image source is not a file.')
  // Bytes instead of a path make transformImageOrThrow ask parserOptions for this source.
  return status.size > LARGE_SVG_BYTES && /\.svg$/i.test(path) ? readFile(path) : resolve(path)
}

function encode(
  image: Sharp,
  { format, quality, thumb, background }: Required<ImageTransformOptions>,
): Sharp {
  switch (format) {
    case 'jpg':
      // JPEG has no transparency, so the ground has to be filled in before encoding. PNG and WebP
      // keep their alpha and ignore the background.
      return image.flatten({ background }).jpeg({ quality, mozjpeg: true })
    case 'png':
      return image.png({ compressionLevel: pngCompressionLevel(quality), adaptiveFiltering: true })
    case 'webp':
      return image.webp({ quality, effort: thumb ? 4 : 5 })
  }
}

/** PNG loses nothing: a lower quality only takes more time to pack. */
export function pngCompressionLevel(quality: ImageOutputQuality): number {
  return { 100: 6, 85: 8, 75: 9 }[quality]
}

/**
 * Takes the bytes out of a shallow copy; the result passed in keeps its buffer.
 */
export function stripBuffer({ buffer: _bytes, ...record }: ImageTransformResult): ImageRecord {
  return record
}

/** The form in which models get to see the images of the library. */
export async function readMediaImageForModel(
  fileName: string,
  largestEdge?: number,
): Promise<{ data: Buffer; mimeType: string; sourceWidth: number | null; sourceHeight: number | null }> {
  const path = await resolveMediaFilePath(fileName)
  if (!path.ok) throw new Error(`Invalid file name: ${fileName}`)
  // Without largestEdge the image fits a box of 600, and larger wishes end at 2048.
  const image = await transformImageOrThrow(
    { kind: 'path', path: path.fullPath },
    { format: 'webp', quality: 85, thumb: true, thumbMaxDimension: largestEdge },
  )
  // These are the dimensions of the stored file, not of the reduced image in data. An unknown or
  // zero dimension becomes null.
  return {
    data: image.buffer,
    mimeType: image.mimeType,
    sourceWidth: image.sourceWidth || null,
    sourceHeight: image.sourceHeight || null,
  }
}

/** A quick look before an image is accepted. */
export async function isDecodableImage(bytes: Buffer): Promise<boolean> {
  // An SVG is recognised by its opening tag near the start and accepted without being parsed, so
  // true doesn't promise that it can be drawn.
  if (bytes.subarray(0, 512).toString('utf8').toLowerCase().includes('<svg')) return true
  try {
    // Metadata comes from the header, without decoding the pixels; damage further on can still
    // make a later conversion fail.
    const { width, height } = await sharp(bytes, PICTURE_INPUT).metadata()
    return width > 0 && height > 0
  } catch {
    return false
  }
}
