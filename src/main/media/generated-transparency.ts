import sharp from 'sharp'
import { failure } from '#shared/failures.ts'
import { KEY_COLORS, type KeyColorName } from '#shared/generation/key-colors.ts'
import { CUTOUT_QUALITY } from '#shared/media/cutout-recipe.ts'
import { readPixels, type Pixels } from './pixels.ts'
import { alphaBounds, cropBox, type Box } from './subject-box.ts'
import { enqueueRemoval } from './worker-client.ts'

/** An image without a single pixel below this alpha counts as opaque. */
const NATIVE_ALPHA_FLOOR = 250

/**
 * The generated image, given by its path or its bytes, as PNG without its background, which was painted in the named
 * colour or is unknown.
 */
export async function removeGeneratedBackground(
  image: string | Uint8Array,
  keyColor: KeyColorName | null,
  autoCrop = true,
): Promise<Buffer> {
  const cutout = await enqueueRemoval(image, autoCrop, CUTOUT_QUALITY, keyColor && KEY_COLORS[keyColor])
  if (!cutout.ok) throw new Error(cutout.error)
  return cutout.data
}

/** For an image whose model was asked to leave the background out: some paint one all the same. */
export async function finishNativeTransparent(image: string | Uint8Array, autoCrop = true): Promise<Buffer> {
  const { data, width, height, seeThrough, bounds } = await readAlpha(image)
  if (!seeThrough) {
    const cutout = await removeGeneratedBackground(image, null, autoCrop)
    if (!(await readAlpha(cutout)).bounds) throw failure('errors.local.noSubject')
    return cutout
  }
  if (!bounds) throw failure('errors.local.empty')
  const finished = sharp(data, { raw: { width, height, channels: 4 } })
  if (autoCrop) finished.extract(cropBox(bounds, width, height))
  return finished.png().toBuffer()
}

export async function readAlpha(
  image: string | Uint8Array,
): Promise<Pixels & { seeThrough: boolean; bounds: Box | null }> {
  const pixels = await readPixels(image)
  const { data, width, height } = pixels
  const alpha = new Uint8Array(width * height)
  for (let pixel = 0; pixel < alpha.length; pixel += 1) alpha[pixel] = data[pixel * 4 + 3]!
  const seeThrough = alpha.some((value) => value < NATIVE_ALPHA_FLOOR)
  return { ...pixels, seeThrough, bounds: alphaBounds(alpha, width, height) }
}
