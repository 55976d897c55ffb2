import sharp, { type Sharp, type SharpOptions } from 'sharp'
import { readRootTag, readSvgViewBox, sizeSvg, withSvgViewBox } from '#shared/svg-text.ts'
import { isSvgBytes, MAX_INPUT_PIXELS, parserOptions } from './encode-for-library.ts'

/** Longer side of an opened drawing, in pixels. What is resized is drawn in its new size at once. */
const DRAWING_SIDE = 4096

/** Opens a picture or a drawing of any size. */
export async function openImage(bytes: Uint8Array, options: SharpOptions = {}): Promise<Sharp> {
  const all = { ...parserOptions(bytes), limitInputPixels: MAX_INPUT_PIXELS, ...options }
  // A drawing's own size doesn't count: it gets another one.
  const isDrawing =
    isSvgBytes(bytes) || (await sharp(bytes, { ...all, limitInputPixels: false }).metadata()).format === 'svg'
  return sharp(isDrawing ? sizedDrawing(bytes) : bytes, all)
}

/** The image library can't open a drawing of less than a pixel, and enlarges millimetres and points far too much. */
function sizedDrawing(bytes: Uint8Array): Uint8Array {
  const svg = withSvgViewBox(Buffer.from(bytes).toString('utf8'))
  const isFramed = readSvgViewBox(readRootTag(svg) ?? '') !== null
  return isFramed ? Buffer.from(sizeSvg(svg, DRAWING_SIDE)) : bytes
}
