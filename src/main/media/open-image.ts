import sharp, { type Metadata, type ResizeOptions, type Sharp, type SharpOptions } from 'sharp'
import { sizedDrawing } from './draw-svg.ts'
import { openDrawing } from './drawings.ts'
import { isSvgBytes, PICTURE_INPUT, parserOptions } from './encode-for-library.ts'

/** What a picture or a drawing says about itself. A drawing can have any size, so its own doesn't count. */
export async function readImageHeader(bytes: Uint8Array, options: SharpOptions = {}): Promise<Metadata> {
  const all = { ...parserOptions(bytes), ...PICTURE_INPUT, ...options }
  if (!(await isDrawing(bytes))) return sharp(bytes, all).metadata()
  return sharp(Buffer.from(sizedDrawing(Buffer.from(bytes).toString('utf8'))), all).metadata()
}

/** Opens a picture upright, or a drawing, in a new size. */
export async function openFitted(
  bytes: Uint8Array,
  size: ResizeOptions,
  options: SharpOptions = {},
): Promise<Sharp> {
  if (await isDrawing(bytes)) return openDrawing({ svg: bytes, size })
  return sharp(bytes, { ...PICTURE_INPUT, ...options })
    .autoOrient()
    .resize(size)
}

async function isDrawing(bytes: Uint8Array): Promise<boolean> {
  return isSvgBytes(bytes) || (await sharp(bytes, { limitInputPixels: false }).metadata()).format === 'svg'
}

/** A camera stores its pixels as it was held, with a note that only some programs read. */
export async function isStoredUpright(bytes: Uint8Array): Promise<boolean> {
  const header = await sharp(bytes, PICTURE_INPUT)
    .metadata()
    // Nobody could turn what can't be read.
    .catch(() => null)
  return (header?.orientation ?? 1) === 1
}
