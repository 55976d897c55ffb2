import sharp from 'sharp'
import { openDrawing } from '#main/media/drawings.ts'
import { encodeForLibrary, PICTURE_INPUT } from '#main/media/encode-for-library.ts'
import { finishNativeTransparent, removeGeneratedBackground } from '#main/media/generated-transparency.ts'
import { fitToMediaLimit } from '#main/media/media-folder.ts'
import { isMediaFileName } from '#main/media/media-names.ts'
import { normalizeLogoSvg } from '#shared/media/logo-svg.ts'
import type { PictureNote } from './first-copies.ts'

export interface Encoded {
  data: Buffer
  ext: string
}

/** Removes a background that wasn't wanted and fits the picture into the library. `path` holds the same picture. */
export async function finishPicture(received: Encoded, path: string, note: PictureNote): Promise<Encoded> {
  const { transparentNative, transparentBgColor, transparentAutoCrop } = note
  const { data, ext } = received
  if (transparentNative || transparentBgColor) {
    // A drawing from outside could keep the computer busy for minutes.
    const image = ext === 'svg' ? await (await openDrawing({ svg: data })).png().toBuffer() : path
    const cutout = transparentNative
      ? finishNativeTransparent(image, transparentAutoCrop)
      : removeGeneratedBackground(image, transparentBgColor, transparentAutoCrop)
    return fitToMediaLimit(await cutout, 'png')
  }
  if (ext === 'svg') return { data: normalizedSvg(data, note.stem), ext }
  return isMediaFileName(`image.${ext}`) ? fitToMediaLimit(data, ext) : convertForLibrary(data)
}

function normalizedSvg(data: Buffer, label: string): Buffer {
  try {
    return Buffer.from(normalizeLogoSvg(data.toString('utf8')))
  } catch (error) {
    console.error('[svg-normalize]', label, error)
    return data
  }
}

/** Some providers answer in formats that the library doesn't hold, such as AVIF. */
async function convertForLibrary(data: Buffer): Promise<Encoded> {
  const image = sharp(data, PICTURE_INPUT).autoOrient()
  const { hasAlpha } = await image.metadata()
  const encoding = await encodeForLibrary(image, hasAlpha)
  return { data: encoding.data, ext: extensionOf(encoding.format) }
}

/** What the picture really is. The label that a server puts on it can be wrong. Null when nobody can tell. */
export async function seenExtension(image: Buffer): Promise<string | null> {
  return sharp(image, PICTURE_INPUT)
    .metadata()
    .then(
      ({ format }) => extensionOf(format),
      () => null,
    )
}

function extensionOf(format: string): string {
  return format === 'jpeg' ? 'jpg' : format
}
