/** More pixels than these cost time, and nobody sees them. */
const POSE_PIXEL_BUDGET = 5_000_000
const MAX_PIXEL_RATIO = 2

export interface PictureSize {
  width: number
  height: number
}

/** How many pixels a picture gets that is laid out so large. */
export function pictureSize({ width, height }: PictureSize, screenRatio: number): PictureSize {
  const affordable = Math.sqrt(POSE_PIXEL_BUDGET / Math.max(width * height, 1))
  const scale = Math.max(1, Math.min(screenRatio || 1, MAX_PIXEL_RATIO, affordable))
  const pixels = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: pixels(width), height: pixels(height) }
}
