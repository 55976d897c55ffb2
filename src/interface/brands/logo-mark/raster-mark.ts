import { imageGround } from '../brand-logo-ground.ts'
import { findInk, type Ink, OPAQUE_ABOVE } from './ink-pieces.ts'
import type { Box, RasterLogoMark, VectorLogoMark } from './logo-mark.ts'

const MASK_SIDE = 2048
const INK_SIDE = 1024
/** The faintest edge that still belongs to the logo. */
const VISIBLE_ABOVE = 24
/** What has more of its border painted is a filled sheet. */
const MAX_PAINTED_BORDER = 0.5
/** Ink fainter than this is the paper's own grain; the rest becomes opaque within the range. */
const PAPER_GRAIN = 0.04
const INK_RANGE = 0.9
const AGREEMENT_SIDE = 192
const MAX_ASPECT_DIFFERENCE = 0.04
const MIN_AGREEMENT = 0.92

export interface Picture {
  image: CanvasImageSource
  width: number
  height: number
}

/**
 * Cuts the logo's shape out of a picture. By `alpha` it is what is painted, by `ink` what stands out from the ground.
 * Null when nothing is left, or the whole sheet.
 */
export function maskLogo(picture: Picture, by: 'alpha' | 'ink'): RasterLogoMark | null {
  const drawing = drawPicture(picture, MASK_SIDE)
  const pixels = readPixels(drawing)
  if (by === 'ink') fadeGround(pixels)
  const frame = findFrame(pixels)
  return frame && !isFilledSheet(pixels) ? cutMask(drawing, pixels, frame) : null
}

/** A user's own logo also keeps its colours, and may fill its frame. */
export function maskOwnLogo(picture: Picture): RasterLogoMark | null {
  const drawing = drawPicture(picture, MASK_SIDE)
  const pixels = readPixels(drawing)
  const frame = findFrame(pixels)
  if (!frame) return null
  const colored = crop(drawing.canvas, frame)
  const original = { canvas: colored.canvas, ...imageGround(readPixels(colored).data) }
  return { ...cutMask(drawing, pixels, frame), original }
}

/** The pieces that a mask falls into, found on a smaller copy. */
export function inkOfMask({ mask, w, h }: RasterLogoMark): Ink {
  const side = Math.min(INK_SIDE, Math.max(w, h))
  const { data, width, height } = readPixels(drawPicture({ image: mask, width: w, height: h }, side))
  return findInk(data, width, height)
}

/** Whether the outline looks like the picture of the same logo. */
export function marksAgree(vector: VectorLogoMark, raster: RasterLogoMark): boolean {
  const { x, y, w, h } = vector.box
  if (Math.abs(w / h / (raster.w / raster.h) - 1) > MAX_ASPECT_DIFFERENCE) return false
  const path = new Path2D(vector.d)
  const outline = openCanvas(AGREEMENT_SIDE, AGREEMENT_SIDE)
  outline.scale(AGREEMENT_SIDE / w, AGREEMENT_SIDE / h)
  outline.translate(-x, -y)
  outline.clip(path, vector.fillRule)
  outline.fillRect(x, y, w, h)
  const picture = openCanvas(AGREEMENT_SIDE, AGREEMENT_SIDE)
  picture.drawImage(raster.mask, 0, 0, AGREEMENT_SIDE, AGREEMENT_SIDE)

  const [drawn, seen] = [readPixels(outline).data, readPixels(picture).data]
  let both = 0
  let either = 0
  for (let alpha = 3; alpha < drawn.length; alpha += 4) {
    const inOutline = drawn[alpha]! > OPAQUE_ABOVE
    const inPicture = seen[alpha]! > OPAQUE_ABOVE
    if (inOutline && inPicture) both += 1
    if (inOutline || inPicture) either += 1
  }
  return either > 0 && both / either >= MIN_AGREEMENT
}

export function openCanvas(width: number, height: number): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('No canvas')
  return context
}

export function readPixels(context: CanvasRenderingContext2D): ImageData {
  return context.getImageData(0, 0, context.canvas.width, context.canvas.height)
}

export function crop(canvas: HTMLCanvasElement, { x, y, w, h }: Box): CanvasRenderingContext2D {
  const context = openCanvas(w, h)
  context.drawImage(canvas, -x, -y)
  return context
}

function drawPicture({ image, width, height }: Picture, side: number): CanvasRenderingContext2D {
  const scale = side / Math.max(width, height)
  const context = openCanvas(...([width, height].map(scaled) as [number, number]))
  context.drawImage(image, 0, 0, context.canvas.width, context.canvas.height)
  return context

  function scaled(length: number): number {
    return Math.max(1, Math.round(length * scale))
  }
}

/** Leaves what is darker than a light ground, or lighter than a dark one. */
function fadeGround(pixels: ImageData): void {
  const { data } = pixels
  const ground = borderLuminance(pixels)
  // White paper and black night are rarely quite white and black.
  const range = ground < 0.5 ? 1 - ground : -ground
  for (let at = 0; at < data.length; at += 4) {
    const strength = ((luminance(data, at) - ground) / range - PAPER_GRAIN) / INK_RANGE
    data[at + 3] = Math.round(data[at + 3]! * Math.min(1, Math.max(0, strength)))
  }
}

/** 1 when the border isn't painted. */
function borderLuminance(pixels: ImageData): number {
  const painted = borderOf(pixels).filter((at) => pixels.data[at + 3]! > OPAQUE_ABOVE)
  if (painted.length === 0) return 1
  return painted.reduce((sum, at) => sum + luminance(pixels.data, at), 0) / painted.length
}

function luminance(data: Uint8ClampedArray, at: number): number {
  return (0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!) / 255
}

function isFilledSheet(pixels: ImageData): boolean {
  const border = borderOf(pixels)
  const painted = border.filter((at) => pixels.data[at + 3]! > OPAQUE_ABOVE)
  return painted.length > border.length * MAX_PAINTED_BORDER
}

/** Where the pixels of the four edges begin. */
function borderOf({ width, height }: ImageData): number[] {
  const offsets: number[] = []
  for (let x = 0; x < width; x += 1) offsets.push(x, (height - 1) * width + x)
  for (let y = 0; y < height; y += 1) offsets.push(y * width, y * width + width - 1)
  return offsets.map((pixel) => pixel * 4)
}

/** Everything that can be seen; null for an empty picture. */
export function findFrame({ data, width, height }: ImageData): Box | null {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let y = 0, at = 3; y < height; y += 1) {
    for (let x = 0; x < width; x += 1, at += 4) {
      if (data[at]! <= VISIBLE_ABOVE) continue
      if (x < left) left = x
      if (x > right) right = x
      if (y < top) top = y
      bottom = y
    }
  }
  return right < 0 ? null : { x: left, y: top, w: right - left + 1, h: bottom - top + 1 }
}

/** Leaves of the drawing what the pixels show, in black. */
function cutMask(drawing: CanvasRenderingContext2D, pixels: ImageData, frame: Box): RasterLogoMark {
  const { data } = pixels
  for (let at = 0; at < data.length; at += 4) data[at] = data[at + 1] = data[at + 2] = 0
  drawing.putImageData(pixels, 0, 0)
  return { kind: 'raster', mask: crop(drawing.canvas, frame).canvas, w: frame.w, h: frame.h }
}
