import { BLACK } from '#shared/media/logo-svg.ts'
import { svgHasRasterImage } from '#shared/svg-text.ts'
import { bridge } from '#interface/bridge.ts'
import { logoSvgDataUrl, recoloredLogoDataUrl } from '../brand-logo-display.ts'
import { inkOfMask, marksAgree, maskLogo, maskOwnLogo, type Picture } from './raster-mark.ts'
import type { LogoSilhouette, RasterLogoMark } from './logo-mark.ts'
import { traceLogo } from './vector-mark.ts'
import { capLetterBox } from './wordmark.ts'

export interface LogoSource {
  svg: string | null
  /** The user's own logo, which also keeps its colours. */
  uploaded?: boolean
  /** A picture of the logo in the media library, for when there is no usable drawing. */
  rasterFileName?: string | null
}

/** The logo's shape in one colour, with its letters measured. Null for a logo that has no shape to be found. */
export async function buildLogoMark(source: LogoSource): Promise<LogoSilhouette | null> {
  const { svg, uploaded = false, rasterFileName } = source
  if (svg && uploaded) return markOfOwnLogo(svg).catch(() => null)
  const mark = svg ? await markOfDrawing(svg) : null
  if (mark || !rasterFileName) return mark
  return markOfPicture(rasterFileName).catch(() => null)
}

async function markOfOwnLogo(svg: string): Promise<LogoSilhouette | null> {
  const mask = maskOwnLogo(await decodeImage(logoSvgDataUrl(svg)))
  return mask && measured(mask)
}

/** Outlines where they look like the drawing itself, else its pixels. */
async function markOfDrawing(svg: string): Promise<LogoSilhouette | null> {
  // In a picture the paper has a colour too, and would be a faint part of the logo.
  const blackened = svgHasRasterImage(svg)
    ? null
    : await maskDrawing(recoloredLogoDataUrl(svg, BLACK, ''), 'alpha')
  const mask = blackened ?? (await maskDrawing(logoSvgDataUrl(svg), 'ink'))
  if (!mask) return null
  const outline = await traceLogo(svg)
  const pixels = measured(mask)
  return outline && marksAgree(outline, mask)
    ? { ...outline, capLetter: pixels.capLetter, ink: pixels.ink }
    : pixels
}

async function maskDrawing(address: string, by: 'alpha' | 'ink'): Promise<RasterLogoMark | null> {
  try {
    return maskLogo(await decodeImage(address), by)
  } catch {
    // A drawing that can't be shown has no shape either.
    return null
  }
}

async function markOfPicture(fileName: string): Promise<LogoSilhouette | null> {
  const file = await bridge.readMediaFileBytes(fileName)
  if (!file.ok) return null
  const image = await createImageBitmap(new Blob([new Uint8Array(file.data)], { type: file.mimeType }))
  try {
    const mask = maskLogo({ image, width: image.width, height: image.height }, 'ink')
    return mask && measured(mask)
  } finally {
    image.close()
  }
}

function measured(mask: RasterLogoMark): RasterLogoMark {
  const ink = inkOfMask(mask)
  return { ...mask, ink, capLetter: capLetterBox(ink) }
}

async function decodeImage(address: string): Promise<Picture> {
  const image = new Image()
  image.src = address
  await image.decode()
  const { naturalWidth: width, naturalHeight: height } = image
  if (!width || !height) throw new Error('Logo could not be decoded.')
  return { image, width, height }
}
