import { readdir, readFile, stat, unlink } from 'node:fs/promises'
import sharp, { type Sharp } from 'sharp'
import {
  encodeFineJpeg,
  isSvgBytes,
  MAX_MEDIA_FILE_BYTES,
  PICTURE_INPUT,
} from '#main/media/encode-for-library.ts'
import {
  fitToMediaLimit,
  getMediaDirectory,
  resolveMediaFilePath,
  writeGeneratedMediaFile,
} from '#main/media/media-folder.ts'
import { isMediaFileName, shortMediaId } from '#main/media/media-names.ts'
import { prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { failure } from '#shared/failures.ts'
import type { PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import {
  PHOTO_EDIT_INTERNAL_PREFIX,
  PHOTO_EDIT_MAX_PIXELS,
  photoEditCanvasSize,
  photoEditFileTooLarge,
  type PhotoEditFrame,
  photoEditReferences,
  type PhotoEditRegion,
  photoEditTooManyPixels,
} from '#shared/photo-edit/photo-edit.ts'
import { compositeInThread } from './compositing/compositing.ts'
import { AS_IT_IS, type ShownAs } from './compositing/photo-edit-pixels.ts'
import { photoEditFramePixels } from './compositing/photo-edit-masks.ts'

export const MAX_PHOTO_EDIT_PIXELS = PHOTO_EDIT_MAX_PIXELS
/** What models see where a canvas is still empty. */
export const EMPTY_CANVAS = '#808080'
/** Nothing larger is decoded. */
const LIMIT = { ...PICTURE_INPUT, limitInputPixels: MAX_PHOTO_EDIT_PIXELS }

/** A picture to work on: an upright PNG. */
export interface EditBase {
  buffer: Buffer
  width: number
  height: number
}

export interface EditReference extends EditBase {
  fileName: string
  groups: number[]
}

/** A file need not be there yet. */
export async function photoEditMediaPath(fileName: string): Promise<string> {
  if (!isMediaFileName(fileName) || /\.svg$/i.test(fileName)) {
    throw failure('errors.photo.rasterFromLibrary')
  }
  const path = await resolveMediaFilePath(fileName)
  if (!path.ok) throw failure('errors.photo.unavailable')
  return path.fullPath
}

export async function readPhotoEditBase(fileName: string): Promise<EditBase> {
  const image = await openPhoto(fileName)
  return toBase(image.png())
}

/** Fails where `readPhotoEditBase` would, in a fraction of its time. */
export async function checkPhotoEditBase(fileName: string): Promise<void> {
  const image = await openPhoto(fileName)
  // Decoding it small still reads the whole file.
  await image.resize({ width: 256, height: 256, fit: 'inside' }).raw().toBuffer()
}

async function openPhoto(fileName: string): Promise<Sharp> {
  const path = await photoEditMediaPath(fileName)
  if (fileName.startsWith(PHOTO_EDIT_INTERNAL_PREFIX)) throw failure('errors.photo.library')
  const status = await stat(path)
  if (!status.isFile()) throw failure('errors.photo.library')
  if (status.size > MAX_MEDIA_FILE_BYTES) throw new Error(photoEditFileTooLarge(status.size))
  const bytes = await readFile(path)
  if (isSvgBytes(bytes)) throw failure('errors.photo.raster')
  const { format, width, height } = await sharp(bytes, { limitInputPixels: false }).metadata()
  if (format === 'svg') throw failure('errors.photo.raster')
  if (width * height > MAX_PHOTO_EDIT_PIXELS) throw new Error(photoEditTooManyPixels(width, height))
  return sharp(bytes, LIMIT).autoOrient()
}

async function toBase(image: Sharp): Promise<EditBase> {
  const { data: buffer, info } = await image.toBuffer({ resolveWithObject: true })
  const { width, height } = info
  if (!width || !height) throw new Error('Invalid image dimensions.')
  return { buffer, width, height }
}

/** Each library image that the regions refer to, once, in the order in which models see them. */
export function readPhotoEditReferences(regions: readonly PhotoEditRegion[]): Promise<EditReference[]> {
  return Promise.all(
    photoEditReferences(regions).map(async (reference) => ({
      ...reference,
      ...(await readPhotoEditBase(reference.fileName)),
    })),
  )
}

/** Puts the photo on a larger canvas, which stays transparent around it. */
export async function expandPhotoEditBase(base: EditBase, frame: PhotoEditFrame): Promise<EditBase> {
  const { width, height } = photoEditCanvasSize(base, frame)
  const place = photoEditFramePixels(frame, width, height)
  const photo = await sharp(base.buffer, LIMIT)
    .resize({ width: place.right - place.left, height: place.bottom - place.top, fit: 'fill' })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const canvas = sharp(photo.data, { raw: photo.info }).extend({
    left: place.left,
    top: place.top,
    right: width - place.right,
    bottom: height - place.bottom,
    background: { r: 0, g: 0, b: 0, alpha: 0 },
  })
  // It is only kept in memory.
  return toBase(canvas.png({ compressionLevel: 1 }))
}

/** The expanded canvas as models see it. */
export function photoEditCanvasUpload(canvas: EditBase): Promise<EditBase> {
  return toBase(sharp(canvas.buffer, LIMIT).flatten({ background: EMPTY_CANVAS }).png())
}

/** Shrinks a picture until the media folder takes it: what is sent to models is read from there. */
export async function fitPhotoEditUpload<Image extends EditBase>(image: Image): Promise<Image> {
  let fitted: EditBase = image
  while (fitted.buffer.length > MAX_MEDIA_FILE_BYTES) {
    const share = Math.sqrt(MAX_MEDIA_FILE_BYTES / fitted.buffer.length) * 0.9
    const width = Math.max(1, Math.floor(fitted.width * share))
    fitted = await toBase(sharp(image.buffer, LIMIT).resize({ width }).png())
  }
  return { ...image, ...fitted }
}

/** A photo with holes. */
export async function isCutOut({ buffer }: EditBase): Promise<boolean> {
  const { isOpaque } = await sharp(buffer, LIMIT).stats()
  return !isOpaque
}

/**
 * Models see transparency badly: they get to see a cut-out on a plain ground, which is taken out of their answer again.
 * Grey is what people wish for least.
 */
export const GROUNDS = { grey: 128, white: 255, black: 17 }

export type GroundColor = keyof typeof GROUNDS

export function putOnGround({ buffer }: EditBase, color: GroundColor): Promise<EditBase> {
  const level = GROUNDS[color]
  return toBase(
    sharp(buffer, LIMIT)
      .flatten({ background: { r: level, g: level, b: level } })
      .png(),
  )
}

/** Squeezes a picture into a shape that a model can draw. Its answer is stretched back. */
export function reshapeUpload({ buffer, width, height }: EditBase, ratio: number): Promise<EditBase> {
  const size =
    ratio > width / height
      ? { width, height: Math.max(1, Math.round(width / ratio)) }
      : { width: Math.max(1, Math.round(height * ratio)), height }
  return toBase(
    sharp(buffer, LIMIT)
      .resize({ ...size, fit: 'fill' })
      .png(),
  )
}

export async function writePhotoEditImage(
  fileName: string,
  bytes: Uint8Array,
  overwrite = false,
): Promise<string> {
  const written = await writeGeneratedMediaFile(fileName, bytes, { overwrite })
  if (!written.ok) throw new Error(written.error)
  return written.fileName
}

export interface StoredResult {
  fileName: string
  rawFileName: string | null
  drift: boolean
  outputFormat: 'png' | 'jpg'
}

/** Blends the model's picture into the photo and stores both. `stem` is the name of an earlier, unfinished attempt. */
export async function persistPhotoEditResult(
  version: Pick<PhotoEditVersion, 'id' | 'regions' | 'frame'>,
  base: Uint8Array,
  generated: Buffer,
  extension: string,
  stem = `edit-${shortMediaId()}`,
  shown: ShownAs = AS_IT_IS,
): Promise<StoredResult> {
  const composite = await compositeInThread(base, generated, version.regions, version.frame, shown)
  if (!composite.composited) return keepUnblended(generated, extension, stem)
  const raw = await fitToMediaLimit(generated, extension)
  const result = await fitResult(composite.buffer)
  const rawFileName = await writePhotoEditImage(
    `${PHOTO_EDIT_INTERNAL_PREFIX}raw-${version.id}.${raw.ext}`,
    raw.data,
    true,
  )
  const fileName = await writeResult(`${stem}.${result.ext}`, result.data)
  const outputFormat = result.ext === 'jpg' ? 'jpg' : 'png'
  return { fileName, rawFileName, drift: composite.drift, outputFormat }
}

/** The ladder of smaller files would halve the colours of a photo that is too large as a PNG. */
async function fitResult(png: Buffer): Promise<{ data: Buffer; ext: string }> {
  if (png.length > MAX_MEDIA_FILE_BYTES) {
    const photo = sharp(png, LIMIT)
    const { hasAlpha } = await photo.metadata()
    const data = hasAlpha ? null : await encodeFineJpeg(photo)
    if (data) return { data, ext: 'jpg' }
  }
  return fitToMediaLimit(png, 'png')
}

/** For a picture that can't be laid over its photo. */
export async function keepUnblended(
  generated: Buffer,
  extension: string,
  stem: string,
): Promise<StoredResult> {
  const { data, ext } = await fitToMediaLimit(generated, extension)
  const fileName = await writeResult(`${stem}.${ext}`, data)
  return { fileName, rawFileName: null, drift: true, outputFormat: ext === 'png' ? 'png' : 'jpg' }
}

async function writeResult(name: string, data: Buffer): Promise<string> {
  const fileName = await writePhotoEditImage(name, data, true)
  void prepareLibraryThumbnail(fileName)
  return fileName
}

export async function removePhotoEditReferences(fileNames: readonly string[]): Promise<void> {
  await Promise.all(
    fileNames.map(async (fileName) => {
      const path = await resolveMediaFilePath(fileName)
      // One that is gone or can't be deleted stays hidden.
      if (path.ok) await unlink(path.fullPath).catch(() => {})
    }),
  )
}

/** The working files of the versions, also those that an interrupted run has left behind. */
export async function photoEditInternalFiles(
  versions: readonly Pick<PhotoEditVersion, 'id' | 'fileName' | 'rawFileName' | 'regions'>[],
  sourceFileNames: readonly string[],
): Promise<string[]> {
  const named = versions.flatMap(({ fileName, rawFileName, regions }) => [
    fileName,
    rawFileName,
    ...regions.map(({ reference }) => reference),
  ])
  const stems = versions.flatMap(({ id }) => [
    `${PHOTO_EDIT_INTERNAL_PREFIX}${id}-`,
    `${PHOTO_EDIT_INTERNAL_PREFIX}raw-${id}.`,
  ])
  const present = stems.length > 0 ? (await listMediaFolder()).filter(isInternal) : []
  const left = present.filter((name) => stems.some((stem) => name.startsWith(stem)))
  return [...new Set([...sourceFileNames, ...named, ...left])].filter(isInternal)
}

const WORKING_FILE = new RegExp(`^${PHOTO_EDIT_INTERNAL_PREFIX}(.+)-(?:base|map|ref-\\d+)\\.png$`)

/** What was written for models to see, with the version that it was written for. */
export async function listWorkingFiles(): Promise<{ fileName: string; versionId: string }[]> {
  const names = await listMediaFolder()
  return names.flatMap((fileName) => {
    const versionId = WORKING_FILE.exec(fileName)?.[1]
    return versionId ? [{ fileName, versionId }] : []
  })
}

function isInternal(name: unknown): name is string {
  return typeof name === 'string' && name.startsWith(PHOTO_EDIT_INTERNAL_PREFIX)
}

function listMediaFolder(): Promise<string[]> {
  return readdir(getMediaDirectory()).catch((error: NodeJS.ErrnoException) =>
    error.code === 'ENOENT' ? [] : Promise.reject(error),
  )
}
