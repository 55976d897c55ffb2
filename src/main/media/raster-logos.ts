import sharp from 'sharp'
import { BLACK, WHITE } from '#shared/media/logo-svg.ts'
import { readAttrFromOpenTag } from '#shared/svg-text.ts'
import { PICTURE_INPUT } from './encode-for-library.ts'

/** Below this difference between paper and mark there is nothing to cut out. */
const RASTER_MARK_MIN_CONTRAST = 24
const OPAQUE_ALPHA = 250
const WHITE_LEVEL = 240
/** Of the painted pixels: less than this is the soft rim of something else. */
const DETAIL_SHARE = 0.005
/** Pixels between two colours that are a mixture of both. */
const SOFT_RIM = 3
const MASK_ID = 'ostrivel-raster-logo-alpha'
const ONLY_AN_IMAGE = /^<svg\b[^<>]*>\s*(<image\b[^<>]*>)\s*(?:<\/image\s*>\s*)?<\/svg\s*>$/i

interface Size {
  width: number
  height: number
}

/** A drawing that holds nothing but the picture. */
export function wrapInSvg(href: string, size: Size): string {
  return svgOf(size, imageOf(href, size))
}

export function toDataUrl(bytes: Buffer, mimeType: string): string {
  return `data:${mimeType};base64,${bytes.toString('base64')}`
}

function svgOf({ width, height }: Size, body: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${body}</svg>`
}

function imageOf(href: string, { width, height }: Size): string {
  return `<image width="${width}" height="${height}" href="${href}"/>`
}

/**
 * Turns a logo that is only a picture into a black shape behind a mask, which can be given any colour. What holds
 * more than a picture, or a picture without a mark, comes back as it was.
 */
export async function normalizeEmbeddedRasterLogoSvg(svg: string): Promise<string> {
  try {
    const href = readOnlyImage(svg)
    if (!href) return svg
    const raster = Buffer.from(href.slice(href.indexOf(',') + 1), 'base64')
    const { format, autoOrient } = await sharp(raster, PICTURE_INPUT).metadata()
    // A drawing inside a drawing would be drawn here, however long that takes.
    const mark = format === 'svg' ? null : await findMark(href, raster)
    return mark ? maskedShape(mark, autoOrient) : svg
  } catch {
    return svg
  }
}

function readOnlyImage(svg: string): string | null {
  const [, image = ''] = ONLY_AN_IMAGE.exec(svg.trim()) ?? []
  const href = readAttrFromOpenTag(image, 'href') ?? readAttrFromOpenTag(image, 'xlink:href')
  return href && /^data:image\/[^;,]+;base64,/i.test(href) ? href : null
}

/** Often the picture's own transparency already leaves the mark alone. */
async function findMark(href: string, raster: Buffer): Promise<string | null> {
  const isOutlined = await hasTransparentGround(raster)
  if (isOutlined && !(await hasWhiteDetails(raster))) return href
  const png = await deriveRasterLogoAlpha(raster, isOutlined ? 255 : undefined)
  if (png) return toDataUrl(await withOpaqueInk(png), 'image/png')
  return isOutlined ? href : null
}

async function hasTransparentGround(raster: Buffer): Promise<boolean> {
  const { hasAlpha, depth } = await sharp(raster).metadata()
  if (!hasAlpha) return false
  const alpha = (await sharp(raster).stats()).channels.at(-1)
  const range = depth === 'ushort' ? 257 : 1
  return alpha !== undefined && alpha.min / range < OPAQUE_ALPHA && alpha.max > 0
}

/** White on another colour is paper that shows through the mark. White that stands free is a part of the mark. */
async function hasWhiteDetails(raster: Buffer): Promise<boolean> {
  const pixels = await sharp(raster, PICTURE_INPUT).toColourspace('srgb').ensureAlpha().raw().toBuffer()
  const isPainted = (at: number) => pixels[at + 3]! >= 128
  const isWhite = (at: number) => Math.min(pixels[at]!, pixels[at + 1]!, pixels[at + 2]!) >= WHITE_LEVEL
  let painted = 0
  let white = 0
  let edgesOnColor = 0
  let freeEdges = 0
  for (let at = 0; at < pixels.length; at += 4) {
    if (!isPainted(at)) continue
    painted += 1
    if (!isWhite(at)) continue
    white += 1
    for (const beside of [at - SOFT_RIM * 4, at + SOFT_RIM * 4]) {
      if (!isPainted(beside)) freeEdges += 1
      else if (!isWhite(beside)) edgesOnColor += 1
    }
  }
  return Math.min(white, painted - white) > painted * DETAIL_SHARE && edgesOnColor > freeEdges / 2
}

function maskedShape(mark: string, size: Size): string {
  const { width, height } = size
  const box = `width="${width}" height="${height}"`
  return svgOf(
    size,
    `<defs><mask id="${MASK_ID}" mask-type="alpha" maskUnits="userSpaceOnUse" x="0" y="0" ${box}>` +
      `${imageOf(mark, size)}</mask></defs><rect ${box} fill="${BLACK}" mask="url(#${MASK_ID})"/>`,
  )
}

/**
 * The further a pixel is from the paper, the more of it stays. Null when all is about the same. Without a level of
 * grey for the paper, it is what surrounds the mark.
 */
export async function deriveRasterLogoAlpha(raster: Buffer, paperLevel?: number): Promise<Buffer | null> {
  const { data: gray, info } = await sharp(raster, PICTURE_INPUT)
    .autoOrient()
    .flatten({ background: WHITE })
    .toColourspace('b-w')
    .raw()
    .toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const paper = paperLevel ?? borderMean(gray, width, height)
  const isLight = paper >= 128
  const distance = (level: number) => (isLight ? paper - level : level - paper)
  const span = distance(gray.reduce((a, b) => (isLight ? Math.min(a, b) : Math.max(a, b))))
  if (span < RASTER_MARK_MIN_CONTRAST) return null

  const mark = Buffer.alloc(width * height * 4)
  for (const [index, level] of gray.entries()) {
    mark[index * 4 + 3] = Math.round((Math.max(0, distance(level)) / span) * 255)
  }
  return sharp(mark, { raw: { width, height, channels: 4 } })
    .png({ compressionLevel: 9 })
    .toBuffer()
}

/** Specks and the halos of a JPEG are darker than the mark, which they would leave translucent. */
async function withOpaqueInk(mark: Buffer): Promise<Buffer> {
  const alpha = await sharp(mark).extractChannel('alpha').raw().toBuffer()
  const ink = alpha.filter((opacity) => opacity >= 128).toSorted()
  const typical = ink[ink.length >> 1] ?? 255
  return sharp(mark)
    .linear([1, 1, 1, 255 / typical], [0, 0, 0, 0])
    .png({ compressionLevel: 9 })
    .toBuffer()
}

function borderMean(gray: Buffer, width: number, height: number): number {
  const border: number[] = [...gray.subarray(0, width)]
  if (height > 1) border.push(...gray.subarray((height - 1) * width))
  for (let y = 1; y < height - 1; y += 1) {
    border.push(gray[y * width] ?? 0)
    if (width > 1) border.push(gray[(y + 1) * width - 1] ?? 0)
  }
  return border.reduce((sum, level) => sum + level, 0) / border.length
}
