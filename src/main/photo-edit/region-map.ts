/*
 * Draws the outlines and numbers of regions over a photo and gives back the result as PNG bytes.
 * Each region becomes a piece of SVG markup; the pieces are joined into one drawing of the given
 * size, which sharp lays over the photo. Regions hold fractions of the width and height, which
 * become pixels here.
 */
import sharp from 'sharp'
import {
  PHOTO_EDIT_COLORS,
  PHOTO_EDIT_MAX_PIXELS,
  photoEditRegionGroup,
  type PhotoEditRegion,
} from '#shared/photo-edit/photo-edit.ts'

interface Size {
  width: number
  height: number
}

/** The photo with the outline and the number of each region, for models to read. */
export async function photoEditRegionMap(
  base: Uint8Array,
  width: number,
  height: number,
  regions: readonly PhotoEditRegion[],
): Promise<Buffer> {
  const marks = regions.map((region, index) => regionMarkup(region, index, { width, height })).join('')
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${marks}</svg>`
  // Without regions the list of overlays is empty, so the photo is merely encoded as PNG.
  return sharp(base, { limitInputPixels: PHOTO_EDIT_MAX_PIXELS })
    .composite(regions.length > 0 ? [{ input: Buffer.from(drawing) }] : [])
    .png()
    .toBuffer()
}

export function regionMarkup(region: PhotoEditRegion, index: number, { width, height }: Size): string {
  const group = photoEditRegionGroup(region, index)
  const color = PHOTO_EDIT_COLORS[group]?.hex
  const shorter = Math.min(width, height)
  // Both sizes follow the shorter side down to a floor: a photo of 1000 by 2000 gets a stroke of 4
  // and a badge of 35, one of 400 by 600 gets 2 and 24.
  const [stroke, badge] = [Math.max(2, shorter * 0.004), Math.max(24, shorter * 0.035)]
  const [x, y] = [region.x * width, region.y * height]
  const outline = region.points
    ? `<polygon points="${region.points.map(([px, py]) => `${px * width},${py * height}`).join(' ')}"`
    : `<rect x="${x}" y="${y}" width="${region.w * width}" height="${region.h * height}"`
  return `${outline} fill="none" stroke="${color}" stroke-width="${stroke}" stroke-linejoin="round"/>
    <rect x="${x}" y="${y}" width="${badge}" height="${badge}" fill="${color}"/>
    <path d="${DIGITS[group]}" transform="translate(${x + badge / 2} ${y + badge / 2}) scale(${badge / 20})"
      fill="none" stroke="#fff" stroke-width="2.2" stroke-linecap="round" stroke-linejoin="round"/>`
}

/** 1 to 5, ten units high around the origin. They are shapes because a text would need the fonts of the computer. */
const DIGITS = [
  'M-2.2-2.9L.8-5V5',
  'M-3-2.4C-2.9-6 3.1-6 3-2.3C2.9.2-.6 2.6-3 5H3.3',
  'M-2.8-3.7C-1.5-5.9 2.7-5.5 2.6-2.7C2.5-.8.8-.3-.7-.3C1-.3 3.1.1 3.1 2.4C3.1 5.7-1.9 5.8-3.1 3.5',
  'M1.6 5V-5L-3.4 2H3.6',
  'M2.7-5H-2.2L-2.7-.4C-1-1.8 3.1-1.5 3.1 1.8C3.1 5.5-1.9 5.8-3.1 3.6',
]
