import sharp, { type ResizeOptions } from 'sharp'
import { readRootTag, readSvgViewBox, sizeSvg, withSvgViewBox } from '#shared/svg-text.ts'
import { PICTURE_INPUT, parserOptions } from './encode-for-library.ts'
import type { Pixels } from './pixels.ts'
import { toDataUrl } from './raster-logos.ts'

export interface DrawingOrder {
  svg: Uint8Array
  /** Without a size, the drawing's own counts. */
  size?: ResizeOptions | undefined
}

/** Longer side of a drawing before it is fitted. What is resized is drawn in its new size at once. */
const DRAWING_SIDE = 4096

/**
 * Draws right here, however long it takes and without a way to stop it: a drawing from outside belongs into a process of
 * its own, which `drawings.ts` asks.
 */
export async function drawSvg({ svg, size }: DrawingOrder): Promise<Pixels> {
  const text = await withReadablePictures(Buffer.from(svg).toString('utf8'))
  const bytes = Buffer.from(size ? sizedDrawing(text) : text)
  const { data, info } = await sharp(bytes, { ...parserOptions(bytes), ...PICTURE_INPUT })
    .resize(size)
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  return { data, width: info.width, height: info.height }
}

/** The image library can't open a drawing of less than a pixel, and enlarges millimetres and points far too much. */
export function sizedDrawing(text: string): string {
  const svg = withSvgViewBox(text)
  const isFramed = readSvgViewBox(readRootTag(svg) ?? '') !== null
  return isFramed ? sizeSvg(svg, DRAWING_SIDE) : text
}

const EMBEDDED_PICTURE = /data:image\/[\w.+-]+;base64,([^"'()]+)/gi
/** Inside a drawing the image library knows no others, and leaves an empty place. */
const DRAWN_FORMATS = ['png', 'jpeg', 'svg']

async function withReadablePictures(svg: string): Promise<string> {
  const readable = new Map<string, string>()
  for (const [url, base64 = ''] of svg.matchAll(EMBEDDED_PICTURE)) {
    if (!readable.has(url)) readable.set(url, await readablePicture(url, Buffer.from(base64, 'base64')))
  }
  return readable.size > 0 ? svg.replaceAll(EMBEDDED_PICTURE, (url) => readable.get(url) ?? url) : svg
}

async function readablePicture(url: string, bytes: Buffer): Promise<string> {
  try {
    const picture = sharp(bytes, PICTURE_INPUT)
    const { format, orientation = 1, icc } = await picture.metadata()
    // Browsers turn a photograph upright and follow its colour profile, the image library does neither.
    if (orientation === 1 && !icc && DRAWN_FORMATS.includes(format)) return url
    const png = await picture
      .autoOrient()
      .resize(DRAWING_SIDE, DRAWING_SIDE, { fit: 'inside', withoutEnlargement: true })
      .png({ compressionLevel: 1 })
      .toBuffer()
    return toDataUrl(png, 'image/png')
  } catch {
    // A broken picture leaves an empty place, as in a browser.
    return url
  }
}
