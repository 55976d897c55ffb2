import type { InferenceSession } from 'onnxruntime-node'
import sharp, { type Sharp } from 'sharp'
import { encodeForLibrary, PICTURE_INPUT } from '#main/media/encode-for-library.ts'
import type { WorkerImage } from '#main/media/worker-messages.ts'
import { failure } from '#shared/failures.ts'
import { UPSCALE_MAX_SIDE, type UpscaleScale } from '#shared/media/upscale-recipe.ts'
import { runOnImage } from './sessions.ts'

/** The network always enlarges by this. */
const ESRGAN_FACTOR = 4

/** The side of a tile in source pixels: the network's memory depends on it, not on the image. */
const UPSCALE_TILE = 192
/** Near its edges a tile lacks surroundings, so neighbours overlap and meet in the middle of the overlap. */
const UPSCALE_OVERLAP = 16

interface UpscaleSource {
  /** The file, to be read upright. */
  image: Sharp
  hasAlpha: boolean
  /** Its colours, three bytes a pixel. */
  rgb: Uint8Array
  width: number
  height: number
}

/** Made once for an image and used again for each of its tiles. */
interface TileWorkspace {
  tileW: number
  tileH: number
  pixels: number
  /** The same of what the network answers. */
  modelW: number
  modelH: number
  modelPixels: number
  /** Where the columns and rows of tiles start in the source. */
  xs: number[]
  ys: number[]
  /** What the network gets: planes of red, green and blue. */
  input: Float32Array
  /** What it answered, three bytes a pixel. */
  tileRgb: Uint8Array
}

/** The image, two or four times as large, encoded to fit the library. */
export async function upscale(
  sourcePath: string,
  scale: UpscaleScale,
  loadSession: () => Promise<InferenceSession>,
): Promise<WorkerImage> {
  const source = await readUpscaleSource(sourcePath, scale)
  const session = await loadSession()
  const width = source.width * scale
  const height = source.height * scale
  const rgb = new Uint8Array(width * height * 3)
  const workspace = createTileWorkspace(source.width, source.height)
  for (const row of workspace.ys.keys()) {
    for (const column of workspace.xs.keys()) {
      fillTileInput(source, workspace, column, row)
      const tile = await inferUpscaleTile(session, workspace, scale)
      copyUpscaleTile(tile, rgb, width, workspace, { column, row, scale })
    }
  }
  const image = await composeUpscaleAlpha(rgb, source.image, width, height, source.hasAlpha)
  const { data, format } = await encodeForLibrary(image, source.hasAlpha).catch(() => {
    throw failure('errors.local.upscaledTooLarge')
  })
  return { png: data, width, height, format }
}

export async function readUpscaleSource(path: string, scale: UpscaleScale): Promise<UpscaleSource> {
  const image = sharp(path, PICTURE_INPUT).autoOrient()
  const stored = await image.metadata()
  const longestSide = Math.max(stored.width, stored.height)
  if (!longestSide) throw failure('errors.local.noSize')
  if (longestSide * scale > UPSCALE_MAX_SIDE) {
    throw failure('errors.local.tooWide', { size: longestSide * scale, max: UPSCALE_MAX_SIDE })
  }
  const { data, info } = await image
    .clone()
    .removeAlpha()
    .toColourspace('srgb')
    .raw({ depth: 'uchar' })
    .toBuffer({ resolveWithObject: true })
  return { image, hasAlpha: stored.hasAlpha, rgb: data, width: info.width, height: info.height }
}

export function createTileWorkspace(width: number, height: number): TileWorkspace {
  const tileW = Math.min(width, UPSCALE_TILE)
  const tileH = Math.min(height, UPSCALE_TILE)
  const pixels = tileW * tileH
  const modelPixels = pixels * ESRGAN_FACTOR ** 2
  return {
    tileW,
    tileH,
    pixels,
    modelW: tileW * ESRGAN_FACTOR,
    modelH: tileH * ESRGAN_FACTOR,
    modelPixels,
    xs: tileStarts(width, tileW),
    ys: tileStarts(height, tileH),
    input: new Float32Array(3 * pixels),
    tileRgb: new Uint8Array(3 * modelPixels),
  }
}

/** Where the tiles along one side of the image start. The last one ends exactly at its edge. */
export function tileStarts(length: number, tileSide: number): number[] {
  const starts: number[] = []
  for (let start = 0; start + tileSide < length; start += tileSide - 2 * UPSCALE_OVERLAP) starts.push(start)
  return [...starts, Math.max(0, length - tileSide)]
}

/** The part of a tile that reaches the result, counted from its own start, up to the seams with its neighbours. */
export function keptSpan(starts: number[], index: number, tileSide: number): { from: number; to: number } {
  const start = starts[index]!
  const seamBefore = (tile: number) => Math.floor((starts[tile - 1]! + tileSide + starts[tile]!) / 2)
  return {
    from: index === 0 ? 0 : seamBefore(index) - start,
    to: index === starts.length - 1 ? tileSide : seamBefore(index + 1) - start,
  }
}

export function fillTileInput(
  source: UpscaleSource,
  { tileW, tileH, pixels, xs, ys, input }: TileWorkspace,
  column: number,
  row: number,
): void {
  for (let y = 0; y < tileH; y += 1) {
    let from = ((ys[row]! + y) * source.width + xs[column]!) * 3
    for (let at = y * tileW; at < (y + 1) * tileW; at += 1) {
      input[at] = source.rgb[from]! / 255
      input[at + pixels] = source.rgb[from + 1]! / 255
      input[at + 2 * pixels] = source.rgb[from + 2]! / 255
      from += 3
    }
  }
}

/** The enlarged tile as pixels. At scale 4 it is the workspace's own buffer, good until the next tile. */
export async function inferUpscaleTile(
  session: InferenceSession,
  { tileW, tileH, modelW, modelH, input, tileRgb }: TileWorkspace,
  scale: UpscaleScale,
): Promise<Uint8Array> {
  const output = await runOnImage(session, input, tileW, tileH)
  if (!output || output.length < tileRgb.length) throw failure('errors.local.noImage')
  interleave(output, tileRgb)
  // Left to the garbage collector, the outputs of many tiles would pile up beside the picture.
  if (output.buffer instanceof ArrayBuffer) output.buffer.transfer(0)
  if (scale === ESRGAN_FACTOR) return tileRgb
  return sharp(tileRgb, { raw: { width: modelW, height: modelH, channels: 3 } })
    .resize(tileW * scale, tileH * scale, { fit: 'fill' })
    .raw()
    .toBuffer()
}

function interleave(planes: Float32Array, rgb: Uint8Array): void {
  const pixels = rgb.length / 3
  for (let pixel = 0; pixel < pixels; pixel += 1) {
    for (let channel = 0; channel < 3; channel += 1) {
      const value = planes[channel * pixels + pixel]!
      rgb[pixel * 3 + channel] = value <= 0 ? 0 : value >= 1 ? 255 : Math.round(value * 255)
    }
  }
}

export function copyUpscaleTile(
  tile: Uint8Array,
  output: Uint8Array,
  outputWidth: number,
  { tileW, tileH, xs, ys }: TileWorkspace,
  { column, row, scale }: { column: number; row: number; scale: UpscaleScale },
): void {
  const kept = keptSpan(xs, column, tileW)
  const keptRows = keptSpan(ys, row, tileH)
  const left = (xs[column]! + kept.from) * scale
  for (let y = keptRows.from * scale; y < keptRows.to * scale; y += 1) {
    const line = y * tileW * scale
    const pixels = tile.subarray((line + kept.from * scale) * 3, (line + kept.to * scale) * 3)
    output.set(pixels, ((ys[row]! * scale + y) * outputWidth + left) * 3)
  }
}

/** The network knows colours only, so transparency is enlarged beside it. */
export async function composeUpscaleAlpha(
  rgb: Uint8Array,
  source: Sharp,
  width: number,
  height: number,
  hasAlpha: boolean,
): Promise<Sharp> {
  const image = sharp(rgb, { raw: { width, height, channels: 3 } })
  if (!hasAlpha) return image
  const { data, info } = await source
    .clone()
    .extractChannel('alpha')
    .raw({ depth: 'uchar' })
    .toBuffer({ resolveWithObject: true })
  const alpha = await sharp(data, { raw: { width: info.width, height: info.height, channels: 1 } })
    .resize(width, height, { fit: 'fill' })
    .toColourspace('b-w')
    .raw()
    .toBuffer()
  return image.joinChannel(alpha, { raw: { width, height, channels: 1 } })
}
