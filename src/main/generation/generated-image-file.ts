import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import sharp from 'sharp'
import { userDataPath } from '#desktop/app.ts'
import { downloadImage, type InlineImage } from '#main/core/openrouter/image-answers.ts'
import { encodeForLibrary, MAX_INPUT_PIXELS } from '#main/media/encode-for-library.ts'
import { failureOf } from '#main/media/failure.ts'
import { finishNativeTransparent, removeGeneratedBackground } from '#main/media/generated-transparency.ts'
import { fitToMediaLimit, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { isMediaFileName, sanitizeFileName, shortMediaId } from '#main/media/media-names.ts'
import { prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { KEPT_IMAGE_NOTE } from '#shared/generation/generation-rules.ts'
import type { KeyColorName } from '#shared/generation/key-colors.ts'
import { normalizeLogoSvg } from '#shared/media/logo-svg.ts'

export interface GeneratedImageAnswer {
  /** As the service gave it: an address, a data URL or the image itself. */
  imageUrl: InlineImage | string
  /** For an image whose format nobody can tell. */
  fallbackExt: 'png' | 'jpg'
  /** The new file's kind, such as `gen`. */
  namePrefix: string
  /** Names the image in the console. */
  logLabel?: string
  /** The plain background that it was painted on, to be removed. */
  transparentBgColor?: KeyColorName | null
  /** The model was asked to leave the background out. */
  transparentNative?: boolean
  /** Crops a transparent image to its subject unless told otherwise. */
  transparentAutoCrop?: boolean
}

export interface GeneratedImageFile {
  fileName: string
  ext: string
  buffer: Buffer
}

interface Encoded {
  data: Buffer
  ext: string
}

/**
 * Brings a paid image into the library. From the moment its bytes are here they are never lost: what can't be
 * finished or stored is kept outside the library, and the error says where.
 */
export async function persistGeneratedImageFile(answer: GeneratedImageAnswer): Promise<GeneratedImageFile> {
  const { namePrefix } = answer
  const downloaded = await downloadImage(answer.imageUrl)
  const received = {
    data: downloaded.buffer,
    ext: (await seenExtension(downloaded.buffer)) ?? (downloaded.ext || answer.fallbackExt),
  }
  const finished = await finishImage(received, answer).catch((error: unknown) =>
    keepAndFail(received, namePrefix, failureOf(error).error),
  )
  const written = await writeGeneratedMediaFile(newName(namePrefix, finished.ext), finished.data)
  if (!written.ok) return keepAndFail(finished, namePrefix, written.error)
  void prepareLibraryThumbnail(written.fileName)
  return { fileName: written.fileName, ext: finished.ext, buffer: finished.data }
}

/** Saves a paid image that the library refused. Answers the reason, with the place where the image is now. */
export async function keepUnsavedImage(image: Uint8Array, name: string, reason: string): Promise<string> {
  try {
    const folder = join(userDataPath(), 'unsaved-images')
    const path = join(folder, sanitizeFileName(name))
    await mkdir(folder, { recursive: true })
    await writeFile(path, image, { flag: 'wx' })
    return `${reason} ${KEPT_IMAGE_NOTE} ${path} instead.`
  } catch (error) {
    console.error('[unsaved-images]', error)
    return reason
  }
}

async function keepAndFail({ data, ext }: Encoded, namePrefix: string, reason: string): Promise<never> {
  throw new Error(await keepUnsavedImage(data, newName(namePrefix, ext), reason))
}

/** Removes a background that wasn't wanted and fits the image into the library. */
async function finishImage(received: Encoded, answer: GeneratedImageAnswer): Promise<Encoded> {
  const { transparentNative, transparentBgColor, transparentAutoCrop = true } = answer
  const { data, ext } = received
  if (transparentNative)
    return fitToMediaLimit(await finishNativeTransparent(data, transparentAutoCrop), 'png')
  if (transparentBgColor) {
    return fitToMediaLimit(
      await removeGeneratedBackground(data, transparentBgColor, transparentAutoCrop),
      'png',
    )
  }
  if (ext === 'svg') return { data: normalizedSvg(data, answer), ext }
  return isMediaFileName(`image.${ext}`) ? fitToMediaLimit(data, ext) : convertForLibrary(received)
}

function normalizedSvg(data: Buffer, { logLabel, namePrefix }: GeneratedImageAnswer): Buffer {
  try {
    return Buffer.from(normalizeLogoSvg(data.toString('utf8')))
  } catch (error) {
    console.error('[svg-normalize]', logLabel ?? namePrefix, error)
    return data
  }
}

/** Some providers answer in formats that the library doesn't hold, such as AVIF. */
async function convertForLibrary(received: Encoded): Promise<Encoded> {
  const image = sharp(received.data, { limitInputPixels: MAX_INPUT_PIXELS }).autoOrient()
  const { hasAlpha } = await image.metadata()
  const { data, format } = await encodeForLibrary(image, hasAlpha)
  return { data, ext: extensionOf(format) }
}

/** What the image really is. The label that a server puts on it can be wrong. */
async function seenExtension(image: Buffer): Promise<string | null> {
  return sharp(image, { limitInputPixels: MAX_INPUT_PIXELS })
    .metadata()
    .then(
      ({ format }) => extensionOf(format),
      () => null,
    )
}

function extensionOf(format: string): string {
  return format === 'jpeg' ? 'jpg' : format
}

function newName(prefix: string, ext: string): string {
  return `${prefix}-${shortMediaId()}.${ext}`
}
