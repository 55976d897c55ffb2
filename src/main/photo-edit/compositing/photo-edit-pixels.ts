import sharp, { type Sharp } from 'sharp'
import { type PhotoEditFrame, type PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'
import { blendPixel } from './blend-pixel.ts'
import { removeGround } from './cut-outs.ts'
import { detectPhotoEditDrift, openPicture } from './photo-edit-drift.ts'
import {
  addFillMask,
  createRegionMask,
  type MarkedArea,
  type Mask,
  photoEditFramePixels,
  type PixelBox,
} from './photo-edit-masks.ts'
import { matchExpansionTone } from './photo-edit-seam.ts'

/** A picture of another shape can't be laid over the photo. */
export const ASPECT_DRIFT_TOLERANCE = 0.02
/** From here on the mask opens a pixel of empty canvas: it is filled or stays empty, never half. */
export const EMPTY_SELECTED = 0.95

/** How the model got to see the photo, where it couldn't see it as it is. */
export interface ShownAs {
  /** Width by height. */
  ratio: number | null
  /** The level of grey behind a cut-out. */
  ground: number | null
  /** Nobody could tell whether that level is also asked for: it stays in the picture. */
  isGroundUnsure?: boolean
}

export const AS_IT_IS: ShownAs = { ratio: null, ground: null }

export interface PhotoEditComposite {
  /** A PNG, or the model's picture as it came when it has another shape. */
  buffer: Uint8Array
  drift: boolean
  composited: boolean
}

/**
 * Takes from the model's picture only what was asked for. `base` is the photo, or for a frame the expanded canvas
 * that is transparent around it.
 */
export async function compositePhotoEdit(
  base: Uint8Array,
  generated: Uint8Array,
  regions: readonly PhotoEditRegion[],
  frame: PhotoEditFrame | null,
  shown: ShownAs = AS_IT_IS,
): Promise<PhotoEditComposite> {
  const [baseHeader, drawnHeader] = await Promise.all(
    [base, generated].map((image) => openPicture(image).metadata()),
  )
  const { width = 0, height = 0 } = baseHeader?.autoOrient ?? {}
  const drawn = drawnHeader?.autoOrient ?? { width: 0, height: 0 }
  const shapes = [width / height, shown.ratio ?? NaN]
  const isAlike = (ratio: number) =>
    Math.abs(drawn.width / drawn.height / ratio - 1) <= ASPECT_DRIFT_TOLERANCE
  if (!shapes.some(isAlike)) return { buffer: generated, drift: true, composited: false }
  // Decoding goes on in other threads while the mask is drawn here.
  const decoding = Promise.all([
    readPixels(openPicture(base)),
    readPixels(openPicture(generated).resize({ width, height, fit: 'fill' })),
  ])
  const photo = frame && photoEditFramePixels(frame, width, height)
  const mask = createRegionMask(width, height, regions)
  if (photo && frame.fill) addFillMask(mask, width, height, photo)
  const [pixels, picture] = await decoding
  const decoded = () => sharp(pixels, { raw: { width, height, channels: 4 } })
  const edge = (2 * width) / drawn.width
  const hasNewBackground =
    shown.ground !== null &&
    (shown.isGroundUnsure || removeGround(pixels, picture, width, shown.ground, edge))
  const watching = detectPhotoEditDrift(
    decoded(),
    generated,
    frame ? [...regions, protectedPhoto(frame)] : regions,
    shown.ground ?? 255,
  )
  if (photo) await matchExpansionTone(decoded(), picture, width, height, photo, { regions, mask })
  // It still looks at the photo that is about to change.
  const drift = await watching
  if (photo && frame.fill) fillBehind(pixels, picture, width, photo)
  else if (hasNewBackground && regions.some(({ invert }) => invert))
    fillBehind(pixels, picture, width, { left: 0, top: 0, right: width, bottom: height })
  const staysEmpty = blendInto(pixels, picture, mask, width, photo)
  const isOpaque = photo
    ? !staysEmpty && !hasTransparency(pixels, width, photo)
    : baseHeader?.hasAlpha === false
  const packed = (isOpaque ? decoded().removeAlpha() : decoded()).png(PACKED_TIGHTLY)
  return { buffer: await packed.toBuffer(), drift, composited: true }
}

/** The filters halve most photographs, and then hardly any is too large for a PNG. More effort only takes longer. */
const PACKED_TIGHTLY = { adaptiveFiltering: true, compressionLevel: 3 }

async function readPixels(image: Sharp): Promise<Uint8Array> {
  return image.autoOrient().toColourspace('srgb').ensureAlpha().raw().toBuffer()
}

/** With a larger canvas only the inside of the photo can be compared. */
function protectedPhoto({ x, y, w, h }: PhotoEditFrame): MarkedArea {
  return { x, y, w, h, invert: true }
}

/** Changes `base`. With a photo box, the pixels around it are empty canvas. Answers whether some of them stay empty. */
export function blendInto(
  base: Uint8Array,
  generated: Uint8Array,
  mask: Mask,
  width: number,
  photo: PixelBox | null,
): boolean {
  let staysEmpty = false
  const [whole, wholeDrawn] = [base, generated].map(
    ({ buffer, byteOffset, length }) => new Uint32Array(buffer, byteOffset, length / 4),
  )
  if (!whole || !wholeDrawn) return staysEmpty
  for (let index = 0, row = 0; index < mask.length; row += 1) {
    const isPhotoRow = !photo || (row >= photo.top && row < photo.bottom)
    const left = isPhotoRow ? (photo?.left ?? 0) : width
    const right = isPhotoRow ? (photo?.right ?? width) : width
    for (let column = 0; column < width; column += 1, index += 1) {
      const share = mask[index] ?? 0
      const isEmpty = column < left || column >= right
      if (share === 1 || (isEmpty && share >= EMPTY_SELECTED)) whole[index] = wholeDrawn[index] ?? 0
      else if (isEmpty) staysEmpty = true
      else if (share > 0) blendPixel(base, generated, index * 4, share)
    }
  }
  return staysEmpty
}

/** New surroundings go on behind a cut-out: it would stand in a hole. Changes `base`. */
function fillBehind(base: Uint8Array, generated: Uint8Array, width: number, box: PixelBox): void {
  for (let y = box.top; y < box.bottom; y += 1) {
    for (let at = (y * width + box.left) * 4; at < (y * width + box.right) * 4; at += 4) {
      const alpha = (base[at + 3] ?? 0) / 255
      if (alpha === 1) continue
      for (let channel = at; channel < at + 4; channel += 1) {
        const own = channel === at + 3 ? 255 : (base[channel] ?? 0)
        base[channel] = own * alpha + (generated[channel] ?? 0) * (1 - alpha) + 0.5
      }
    }
  }
}

export function hasTransparency(pixels: Uint8Array, width: number, box: PixelBox): boolean {
  for (let y = box.top; y < box.bottom; y += 1) {
    for (let x = box.left; x < box.right; x += 1) {
      if ((pixels[(y * width + x) * 4 + 3] ?? 0) < 255) return true
    }
  }
  return false
}
