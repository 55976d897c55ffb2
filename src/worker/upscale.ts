import type { InferenceSession } from 'onnxruntime-node'
import sharp, { type Sharp } from 'sharp'
import { encodeForLibrary } from '#main/media/encode-for-library.ts'
import { UPSCALE_MAX_SIDE, type UpscaleScale } from '#shared/upscale-recipe.ts'
import type { WorkerImage } from './messages.ts'
import { runOnImage } from './sessions.ts'

/** The network always enlarges by this. */
const ESRGAN_FACTOR = 4

/** The side of a tile in source pixels: the network's memory depends on it, not on the image. */
const UPSCALE_TILE = 192
/** Near its edges a tile lacks surroundings, so neighbours overlap and meet in the middle of the overlap. */
const UPSCALE_OVERLAP = 16

/** The upright colours of the image, three bytes a pixel. */
interface UpscaleSource {
  path: string
  hasAlpha: boolean
  rgb: Uint8Array
  width: number
  height: number
}

/** Made once and used again for each tile. */
interface TileWorkspace {
  width: number
  height: number
  columns: TilePart[]
  rows: TilePart[]
  /** What the network gets: planes of red, green and blue. */
  planes: Float32Array
  /** What it answered, as pixels. */
  rgb: Uint8Array
}

/** Where a tile starts in the source, and which part of it reaches the result, counted from its own start. */
interface TilePart {
  start: number
  from: number
  to: number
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
  const workspace = createTileWorkspace(source)
  for (const row of workspace.rows) {
    for (const column of workspace.columns) {
      fillTileInput(source, workspace, column, row)
      const tile = await inferUpscaleTile(session, workspace, scale)
      copyUpscaleTile(tile, workspace.width * scale, rgb, width, scaled(column, scale), scaled(row, scale))
    }
  }
  const image = await composeUpscaleAlpha(rgb, source, width, height)
  const { data, format } = await encodeForLibrary(image, source.hasAlpha).catch(() => {
    throw new Error('The upscaled image is too large to save. Pick ×2 or a smaller image.')
  })
  return { png: data, width, height, format }
}

export async function readUpscaleSource(path: string, scale: UpscaleScale): Promise<UpscaleSource> {
  const { width: storedWidth, height: storedHeight, hasAlpha } = await sharp(path).metadata()
  const longestSide = Math.max(storedWidth, storedHeight)
  if (!longestSide) throw new Error('Could not read the image size.')
  if (longestSide * scale > UPSCALE_MAX_SIDE) {
    throw new Error(
      `The result would be ${longestSide * scale} px wide, over the ${UPSCALE_MAX_SIDE} px limit. Pick ×2 or a smaller image.`,
    )
  }
  const { data, info } = await sharp(path)
    .autoOrient()
    .removeAlpha()
    .toColourspace('srgb')
    .raw({ depth: 'uchar' })
    .toBuffer({ resolveWithObject: true })
  return { path, hasAlpha, rgb: data, width: info.width, height: info.height }
}

export function createTileWorkspace(source: { width: number; height: number }): TileWorkspace {
  const width = Math.min(source.width, UPSCALE_TILE)
  const height = Math.min(source.height, UPSCALE_TILE)
  return {
    width,
    height,
    columns: tileParts(source.width, width),
    rows: tileParts(source.height, height),
    planes: new Float32Array(3 * width * height),
    rgb: new Uint8Array(3 * width * height * ESRGAN_FACTOR ** 2),
  }
}

function tileParts(length: number, tileSide: number): TilePart[] {
  const starts = tileStarts(length, tileSide)
  return starts.map((start, index) => ({ start, ...keptSpan(starts, index, tileSide) }))
}

/** Where the tiles along one side of the image start. The last one ends exactly at its edge. */
export function tileStarts(length: number, tileSide: number): number[] {
  const starts: number[] = []
  for (let start = 0; start + tileSide < length; start += tileSide - 2 * UPSCALE_OVERLAP) starts.push(start)
  return [...starts, length - tileSide]
}

/** The part of a tile that reaches the result, up to the seams with its neighbours. */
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
  tile: TileWorkspace,
  column: TilePart,
  row: TilePart,
): void {
  const { planes, width, height } = tile
  const pixels = width * height
  for (let y = 0; y < height; y += 1) {
    let from = ((row.start + y) * source.width + column.start) * 3
    for (let at = y * width; at < (y + 1) * width; at += 1) {
      planes[at] = source.rgb[from]! / 255
      planes[at + pixels] = source.rgb[from + 1]! / 255
      planes[at + 2 * pixels] = source.rgb[from + 2]! / 255
      from += 3
    }
  }
}

/** The enlarged tile as pixels. At scale 4 it is the workspace's own buffer, good until the next tile. */
export async function inferUpscaleTile(
  session: InferenceSession,
  tile: TileWorkspace,
  scale: UpscaleScale,
): Promise<Uint8Array> {
  const output = await runOnImage(session, tile.planes, tile.width, tile.height)
  if (!output || output.length < tile.rgb.length) throw new Error('Model returned no usable image.')
  interleave(output, tile.rgb)
  // Left to the garbage collector, the outputs of many tiles would pile up beside the picture.
  if (output.buffer instanceof ArrayBuffer) output.buffer.transfer(0)
  if (scale === ESRGAN_FACTOR) return tile.rgb
  const width = tile.width * ESRGAN_FACTOR
  const height = tile.height * ESRGAN_FACTOR
  return sharp(tile.rgb, { raw: { width, height, channels: 3 } })
    .resize(tile.width * scale, tile.height * scale, { fit: 'fill' })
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
  tileWidth: number,
  output: Uint8Array,
  outputWidth: number,
  column: TilePart,
  row: TilePart,
): void {
  for (let y = row.from; y < row.to; y += 1) {
    const line = tile.subarray((y * tileWidth + column.from) * 3, (y * tileWidth + column.to) * 3)
    output.set(line, ((row.start + y) * outputWidth + column.start + column.from) * 3)
  }
}

function scaled(part: TilePart, scale: UpscaleScale): TilePart {
  return { start: part.start * scale, from: part.from * scale, to: part.to * scale }
}

/** The network knows colours only, so transparency is enlarged beside it. */
export async function composeUpscaleAlpha(
  rgb: Uint8Array,
  source: UpscaleSource,
  width: number,
  height: number,
): Promise<Sharp> {
  const image = sharp(rgb, { raw: { width, height, channels: 3 } })
  if (!source.hasAlpha) return image
  const upright = await sharp(source.path)
    .autoOrient()
    .extractChannel('alpha')
    .raw({ depth: 'uchar' })
    .toBuffer()
  const alpha = await sharp(upright, { raw: { width: source.width, height: source.height, channels: 1 } })
    .resize(width, height, { fit: 'fill' })
    .toColourspace('b-w')
    .raw()
    .toBuffer()
  return image.joinChannel(alpha, { raw: { width, height, channels: 1 } })
}
