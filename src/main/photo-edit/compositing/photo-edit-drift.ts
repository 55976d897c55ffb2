import sharp, { type Sharp } from 'sharp'
import { PHOTO_EDIT_MAX_PIXELS } from '#shared/photo-edit/photo-edit.ts'
import { blendMargin, type MarkedArea, type PixelBox, regionBounds } from './photo-edit-masks.ts'

export const DRIFT_ANALYSIS_SIZE = 256
export const DRIFT_TILE_SIZE = 16
/** Kept clear around regions, beyond their feather. */
export const DRIFT_GUARD_PIXELS = 4
/** With fewer tiles to compare, nobody can say that the rest of the photo was kept. */
export const DRIFT_MIN_TILES = 8
export const DRIFT_SSIM_THRESHOLD = 0.85
export const DRIFT_BAD_TILE_FRACTION = 0.25

/** An image file, or one that is already open. */
export type Picture = Uint8Array | Sharp

export function openPicture(picture: Picture): Sharp {
  return picture instanceof Uint8Array ? sharp(picture, { limitInputPixels: PHOTO_EDIT_MAX_PIXELS }) : picture
}

interface GreyImage {
  data: Uint8Array
  width: number
  height: number
}

/** Whether the model also changed what lies outside the regions. */
export async function detectPhotoEditDrift(
  base: Picture,
  generated: Picture,
  regions: readonly MarkedArea[],
  ground = 255,
): Promise<boolean> {
  const before = await greyThumbnail(base, undefined, ground)
  const after = await greyThumbnail(generated, before)
  const { width, height } = before
  const areas = regions.map((region) => {
    const bounds = regionBounds(region, width, height)
    const reach = blendMargin(bounds, width, height) + DRIFT_GUARD_PIXELS
    return { bounds, reach, invert: region.invert === true }
  })
  let [compared, bad] = [0, 0]
  for (let y = 0; y + DRIFT_TILE_SIZE <= height; y += DRIFT_TILE_SIZE) {
    for (let x = 0; x + DRIFT_TILE_SIZE <= width; x += DRIFT_TILE_SIZE) {
      if (areas.some((area) => mayChange(x, y, area))) continue
      compared += 1
      if (tileSsim(before.data, after.data, width, x, y) < DRIFT_SSIM_THRESHOLD) bad += 1
    }
  }
  return compared < DRIFT_MIN_TILES || bad / compared > DRIFT_BAD_TILE_FRACTION
}

/** Whether the edit may reach into the tile. */
function mayChange(
  x: number,
  y: number,
  { bounds, reach, invert }: { bounds: PixelBox; reach: number; invert: boolean },
): boolean {
  const [right, bottom] = [x + DRIFT_TILE_SIZE, y + DRIFT_TILE_SIZE]
  if (!invert) {
    return (
      x < bounds.right + reach &&
      right > bounds.left - reach &&
      y < bounds.bottom + reach &&
      bottom > bounds.top - reach
    )
  }
  return (
    x < bounds.left + reach ||
    right > bounds.right - reach ||
    y < bounds.top + reach ||
    bottom > bounds.bottom - reach
  )
}

/** Fitted into the size of analysis, or stretched to a size. What is transparent shows the ground, a level of grey. */
export async function greyThumbnail(
  image: Picture,
  size?: { width: number; height: number },
  ground = 255,
): Promise<GreyImage> {
  const { data, info } = await openPicture(image)
    .autoOrient()
    .flatten({ background: { r: ground, g: ground, b: ground } })
    .resize(
      size
        ? { width: size.width, height: size.height, fit: 'fill' }
        : {
            width: DRIFT_ANALYSIS_SIZE,
            height: DRIFT_ANALYSIS_SIZE,
            fit: 'inside',
            withoutEnlargement: true,
          },
    )
    .toColourspace('b-w')
    .raw()
    .toBuffer({ resolveWithObject: true })
  return { data, width: info.width, height: info.height }
}

/** How alike a tile of two pictures is: 1 for the same. */
export function tileSsim(
  before: Uint8Array,
  after: Uint8Array,
  width: number,
  left: number,
  top: number,
): number {
  let [sumA, sumB, sumAA, sumBB, sumAB] = [0, 0, 0, 0, 0]
  for (let y = top; y < top + DRIFT_TILE_SIZE; y += 1) {
    for (let x = left; x < left + DRIFT_TILE_SIZE; x += 1) {
      const [a, b] = [before[y * width + x] ?? 0, after[y * width + x] ?? 0]
      sumA += a
      sumB += b
      sumAA += a * a
      sumBB += b * b
      sumAB += a * b
    }
  }
  const count = DRIFT_TILE_SIZE * DRIFT_TILE_SIZE
  const [meanA, meanB] = [sumA / count, sumB / count]
  const [varianceA, varianceB] = [sumAA / count - meanA * meanA, sumBB / count - meanB * meanB]
  const covariance = sumAB / count - meanA * meanB
  return (
    ((2 * meanA * meanB + SSIM_C1) * (2 * covariance + SSIM_C2)) /
    ((meanA * meanA + meanB * meanB + SSIM_C1) * (varianceA + varianceB + SSIM_C2))
  )
}

const SSIM_C1 = (0.01 * 255) ** 2
const SSIM_C2 = (0.03 * 255) ** 2
