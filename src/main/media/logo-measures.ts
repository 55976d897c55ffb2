import sharp from 'sharp'
import { WHITE } from '#shared/media/logo-svg.ts'
import { readSvgViewBox, setSvgViewBox } from '#shared/svg-text.ts'
import { openFitted } from './open-image.ts'

/** The drawing is measured on a raster that fits this square. */
const TRIM_RASTER = 1024
/** Pixels kept around the drawing, for its soft edges. */
const TRIM_BLEED = 1
const GROUND_RASTER = 128
const INK_RASTER = 512

/** Fits the view box to what is drawn. */
export async function tightenSvgViewBox(svg: string): Promise<string> {
  try {
    const viewBox = readSvgViewBox(svg)
    if (!viewBox) return svg
    const raster = await rasterize(svg, TRIM_RASTER)
    const background = findPaper(raster)
    if (!background) return svg
    const trimmed = await sharp(raster.data, { raw: raster.info })
      .trim({ background })
      .toBuffer({ resolveWithObject: true })
    const { width: fullWidth, height: fullHeight } = raster.info
    const left = grownStart(trimmed.info.trimOffsetLeft)
    const top = grownStart(trimmed.info.trimOffsetTop)
    const width = Math.min(fullWidth - left, trimmed.info.width + 2 * TRIM_BLEED)
    const height = Math.min(fullHeight - top, trimmed.info.height + 2 * TRIM_BLEED)
    const isWhole = left === 0 && top === 0 && width === fullWidth && height === fullHeight
    if (isWhole || !(width > 0) || !(height > 0)) return svg
    return setSvgViewBox(svg, {
      minX: viewBox.minX + (left / fullWidth) * viewBox.width,
      minY: viewBox.minY + (top / fullHeight) * viewBox.height,
      width: (width / fullWidth) * viewBox.width,
      height: (height / fullHeight) * viewBox.height,
    })
  } catch {
    return svg
  }
}

/** What the first corner without ink looks like. A logo that has ink in every corner fills its frame. */
function findPaper({ data, info: { width, height } }: Raster) {
  return [0, width - 1, (height - 1) * width, height * width - 1]
    .map((pixel) => {
      const [r = 0, g = 0, b = 0, alpha = 0] = data.subarray(pixel * 4, pixel * 4 + 4)
      return { r, g, b, alpha: alpha / 255 }
    })
    .find(({ r, g, b, alpha }) => alpha < 0.5 || 0.299 * r + 0.587 * g + 0.114 * b >= 128)
}

/** The image library counts what it cut off on the left and at the top downwards from 0. */
function grownStart(trimOffset = 0): number {
  return Math.max(0, Math.abs(trimOffset) - TRIM_BLEED)
}

export async function hasInk(svg: string): Promise<boolean> {
  const image = await openFitted(Buffer.from(svg), { width: INK_RASTER, height: INK_RASTER, fit: 'fill' })
  const gray = await image.flatten({ background: WHITE }).toColourspace('b-w').raw().toBuffer()
  return gray.some((level) => level < 128)
}

/** A light mark needs a dark ground. A full sheet of colour brings its own. */
export async function measureLogoGround(svg: string): Promise<'light' | 'dark'> {
  const { data } = await rasterize(svg, GROUND_RASTER)
  let painted = 0
  let light = 0
  for (let at = 0; at < data.length; at += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = data.subarray(at, at + 4)
    if (alpha < 128) continue
    painted += 1
    if (0.299 * red + 0.587 * green + 0.114 * blue >= 160) light += 1
  }
  const isSheet = painted > 0.97 * (data.length / 4)
  return !isSheet && light > painted / 2 ? 'dark' : 'light'
}

type Raster = Awaited<ReturnType<typeof rasterize>>

async function rasterize(svg: string, edge: number) {
  const image = await openFitted(Buffer.from(svg), { width: edge, height: edge, fit: 'inside' })
  return image.toColourspace('srgb').ensureAlpha().raw().toBuffer({ resolveWithObject: true })
}
