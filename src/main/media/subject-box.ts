/** A region of an image in whole pixels. */
export interface Box {
  left: number
  top: number
  width: number
  height: number
}

/** Fainter pixels are leftovers of the matte, not part of the subject. */
const CROP_ALPHA_THRESHOLD = 8

const CROP_PADDING_RATIO = 0.02
const CROP_PADDING_MIN = 8

/** The smallest box around everything visible, or null when nothing is. `alpha` has one byte per pixel. */
export function alphaBounds(alpha: Uint8Array, width: number, height: number): Box | null {
  let left = width
  let right = -1
  let top = -1
  let bottom = -1
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      if (alpha[y * width + x]! <= CROP_ALPHA_THRESHOLD) continue
      if (x < left) left = x
      if (x > right) right = x
      if (top < 0) top = y
      bottom = y
    }
  }
  return top < 0 ? null : { left, top, width: right - left + 1, height: bottom - top + 1 }
}

/** The box with padding on every side, never beyond the image. `ratio` is a share of its longer side. */
export function grow(box: Box, ratio: number, minPadding: number, width: number, height: number): Box {
  const padding = Math.max(minPadding, Math.round(Math.max(box.width, box.height) * ratio))
  const left = Math.max(0, box.left - padding)
  const top = Math.max(0, box.top - padding)
  const right = Math.min(width - 1, box.left + box.width - 1 + padding)
  const bottom = Math.min(height - 1, box.top + box.height - 1 + padding)
  return { left, top, width: right - left + 1, height: bottom - top + 1 }
}

/** What remains of an image that is cropped to its subject. */
export function cropBox(subject: Box, width: number, height: number): Box {
  return grow(subject, CROP_PADDING_RATIO, CROP_PADDING_MIN, width, height)
}
