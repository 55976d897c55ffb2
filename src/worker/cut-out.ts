import type { InferenceSession } from 'onnxruntime-node'
import sharp from 'sharp'
import { readPixels } from '#main/media/pixels.ts'
import { alphaBounds, cropBox, grow, type Box } from '#main/media/subject-box.ts'
import type { WorkerImage } from '#main/media/worker-messages.ts'
import type { Rgb } from '#shared/colors.ts'
import { failure } from '#shared/failures.ts'
import { chromaKey } from './chroma-key.ts'
import { getSession, runOnImage } from './sessions.ts'

/** The matting networks see every image as a square of this side. */
const INPUT_SIDE = 1024
const MATTE_LENGTH = INPUT_SIDE * INPUT_SIDE

/** What the networks were trained with, for red, green and blue. */
const MEAN = [0.485, 0.456, 0.406] as const
const STD = [0.229, 0.224, 0.225] as const

const REFINE_PADDING_RATIO = 0.04
/** A subject that fills more of the image than this gains nothing from a second look. */
const REFINE_MAX_AREA_SHARE = 0.8

const TRANSPARENT_BELOW = 250
const PAINTED_FROM = 128

const DARK_BACKDROP = 17
const LIGHT_BACKDROP = 255

/** Raw pixels in rows, three bytes each. */
interface Picture {
  rgb: Uint8Array
  width: number
  height: number
}

/** The image as PNG without its background, as transparent as its source was or more. */
export async function cutOut(
  modelPath: string,
  file: string | Uint8Array,
  autoCrop: boolean,
  refine: boolean,
  keyColor: Rgb | null,
): Promise<WorkerImage> {
  const { data, width, height } = await readPixels(file)
  const source = prepareCutOutSource(data)
  const session = await getSession(modelPath)
  const matte = await matteOf(session, { rgb: source.rgb, width, height }, refine)
  const keyed = keyColor && chromaKey(source.rgb, width, height, keyColor, matte)
  const alpha = keyed ? keyed.alpha : matte
  limitSourceAlpha(alpha, source.alpha)
  const subject = alphaBounds(alpha, width, height)
  const rgba = joinAlpha(keyed ? keyed.rgb : source.rgb, alpha)
  const image = sharp(rgba, { raw: { width, height, channels: 4 } })
  if (autoCrop && subject) image.extract(cropBox(subject, width, height))
  const encoded = await image.png().toBuffer({ resolveWithObject: true })
  return { png: encoded.data, width: encoded.info.width, height: encoded.info.height }
}

/**
 * The colours as the network shall see them. What is transparent gets a backdrop that the subject stands out
 * from; `alpha` is null when nothing is.
 */
export function prepareCutOutSource(rgba: Uint8Array): { rgb: Uint8Array; alpha: Uint8Array | null } {
  const length = Math.floor(rgba.length / 4)
  const alpha = new Uint8Array(length)
  let transparent = false
  let painted = 0
  let luminance = 0
  for (let pixel = 0; pixel < length; pixel += 1) {
    const at = pixel * 4
    const opacity = rgba[at + 3]!
    alpha[pixel] = opacity
    if (opacity < TRANSPARENT_BELOW) transparent = true
    if (opacity < PAINTED_FROM) continue
    painted += 1
    luminance += 0.299 * rgba[at]! + 0.587 * rgba[at + 1]! + 0.114 * rgba[at + 2]!
  }
  const light = painted > 0 && luminance / painted >= 128
  const backdrop = light ? DARK_BACKDROP : LIGHT_BACKDROP
  const rgb = new Uint8Array(length * 3)
  for (let pixel = 0; pixel < length; pixel += 1) {
    const share = transparent ? alpha[pixel]! / 255 : 1
    for (let channel = 0; channel < 3; channel += 1) {
      const value = rgba[pixel * 4 + channel]!
      rgb[pixel * 3 + channel] = Math.round(value * share + backdrop * (1 - share))
    }
  }
  return { rgb, alpha: transparent ? alpha : null }
}

/** How much each pixel belongs to the subject. With `refine`, the subject is looked at again from nearer. */
async function matteOf(session: InferenceSession, picture: Picture, refine: boolean): Promise<Uint8Array> {
  const { width, height } = picture
  const first = await matteWhole(session, picture)
  const subject = refine ? alphaBounds(first, width, height) : null
  if (!subject) return first
  const region = grow(subject, REFINE_PADDING_RATIO, 0, width, height)
  if ((region.width * region.height) / (width * height) > REFINE_MAX_AREA_SHARE) return first
  const closer = await matteWhole(session, cutRegion(picture, region))
  const matte = new Uint8Array(width * height)
  for (let row = 0; row < region.height; row += 1) {
    const line = closer.subarray(row * region.width, (row + 1) * region.width)
    matte.set(line, (region.top + row) * width + region.left)
  }
  return matte
}

async function matteWhole(session: InferenceSession, { rgb, width, height }: Picture): Promise<Uint8Array> {
  return stretchMatte(await inferMatte(session, rgb, width, height), width, height)
}

/** The network's matte: a square of `INPUT_SIDE`, whatever the shape of the picture. */
export async function inferMatte(
  session: InferenceSession,
  rgb: Uint8Array,
  width: number,
  height: number,
): Promise<Uint8Array> {
  const square = await sharp(rgb, { raw: { width, height, channels: 3 } })
    .resize(INPUT_SIDE, INPUT_SIDE, { fit: 'fill' })
    .raw()
    .toBuffer()
  const output = await runOnImage(session, normalizedPlanes(square), INPUT_SIDE, INPUT_SIDE)
  if (!output || output.length < MATTE_LENGTH) throw failure('errors.local.noMask')
  return matteBytes(output.subarray(0, MATTE_LENGTH), needsSigmoid(output))
}

function normalizedPlanes(rgb: Uint8Array): Float32Array {
  const planes = new Float32Array(3 * MATTE_LENGTH)
  for (let channel = 0; channel < 3; channel += 1) {
    for (let pixel = 0; pixel < MATTE_LENGTH; pixel += 1) {
      const value = rgb[pixel * 3 + channel]! / 255
      planes[channel * MATTE_LENGTH + pixel] = (value - MEAN[channel]!) / STD[channel]!
    }
  }
  return planes
}

/** Some exports of the networks answer probabilities, others the raw scores before them. */
export function needsSigmoid(values: Float32Array): boolean {
  return values.some((value) => value < 0 || value > 1)
}

function matteBytes(values: Float32Array, scores: boolean): Uint8Array {
  const matte = new Uint8Array(values.length)
  for (let pixel = 0; pixel < values.length; pixel += 1) {
    const value = values[pixel]!
    matte[pixel] = Math.round((scores ? 1 / (1 + Math.exp(-value)) : value) * 255)
  }
  return matte
}

export async function stretchMatte(matte: Uint8Array, width: number, height: number): Promise<Uint8Array> {
  return sharp(matte, { raw: { width: INPUT_SIDE, height: INPUT_SIDE, channels: 1 } })
    .resize(width, height, { fit: 'fill' })
    .toColourspace('b-w')
    .raw()
    .toBuffer()
}

function cutRegion({ rgb, width }: Picture, region: Box): Picture {
  const cut = new Uint8Array(region.width * region.height * 3)
  for (let row = 0; row < region.height; row += 1) {
    const start = ((region.top + row) * width + region.left) * 3
    cut.set(rgb.subarray(start, start + region.width * 3), row * region.width * 3)
  }
  return { rgb: cut, width: region.width, height: region.height }
}

/** Nothing becomes more opaque than it was in the source. */
export function limitSourceAlpha(alpha: Uint8Array, source: Uint8Array | null): void {
  if (!source) return
  for (let pixel = 0; pixel < alpha.length; pixel += 1) {
    if (source[pixel]! < alpha[pixel]!) alpha[pixel] = source[pixel]!
  }
}

function joinAlpha(rgb: Uint8Array, alpha: Uint8Array): Uint8Array {
  const rgba = new Uint8Array(alpha.length * 4)
  for (let pixel = 0; pixel < alpha.length; pixel += 1) {
    rgba[pixel * 4] = rgb[pixel * 3]!
    rgba[pixel * 4 + 1] = rgb[pixel * 3 + 1]!
    rgba[pixel * 4 + 2] = rgb[pixel * 3 + 2]!
    rgba[pixel * 4 + 3] = alpha[pixel]!
  }
  return rgba
}
