import { readFile } from 'node:fs/promises'
import sharp from 'sharp'
import { failure, failureSentence } from '#shared/failures.ts'
import { BRAND_LOGO_FILE_PREFIX, BRAND_LOGO_UPLOAD_PREFIX } from '#shared/generation/generation-rules.ts'
import { normalizeLogoSvg } from '#shared/media/logo-svg.ts'
import { withSvgViewBox } from '#shared/svg-text.ts'
import { flattenLogoInTime } from './drawings.ts'
import {
  isSvgBytes,
  PICTURE_INPUT,
  MAX_MEDIA_FILE_BYTES,
  requireUtf8,
  toBuffer,
} from './encode-for-library.ts'
import { orFailure, type Failure } from './failure.ts'
import { hasInk, tightenSvgViewBox } from './logo-measures.ts'
import {
  mediaFileExists,
  type MediaWriteResult,
  resolveMediaFilePath,
  writeGeneratedMediaFile,
} from './media-folder.ts'
import { shortMediaId } from './media-names.ts'
import { renderLogoReferenceJpg, SVG_RASTER_MAX } from './model-references.ts'
import { openFitted } from './open-image.ts'
import { normalizeEmbeddedRasterLogoSvg, toDataUrl, wrapInSvg } from './raster-logos.ts'

/** `fileName` is a JPEG for models and lists, beside it stands the SVG. */
export type LogoPairResult = { ok: true; fileName: string; logoSvgFileName: string } | Failure

/** Formats that a user's own logo may have. */
const UPLOAD_RASTER_MIME: Record<string, string> = {
  png: 'image/png',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
}
const LOGO_BOX = { width: SVG_RASTER_MAX, height: SVG_RASTER_MAX, fit: 'inside' } as const
const NO_DIMENSIONS = failureSentence('errors.logo.noSize')
/** Base64 makes a file a third larger. */
const LARGEST_RASTER_MB = Math.floor((0.74 * MAX_MEDIA_FILE_BYTES) / 1_000_000)

/** Takes a logo of any kind and makes it recolourable. Under a given name it replaces what stands there. */
export function saveBrandLogoUpload(fileName: string, data: unknown, stem?: string): Promise<LogoPairResult> {
  return orFailure(async () => {
    const bytes = toBuffer(data)
    const isSvg = looksLikeSvg(fileName, bytes)
    return savePreparedBrandLogoSvg(isSvg ? bytes.toString('utf8') : await wrapRasterLogo(bytes), stem)
  })
}

async function wrapRasterLogo(bytes: Buffer): Promise<string> {
  const image = await openFitted(bytes, { ...LOGO_BOX, withoutEnlargement: true })
  const { data, info } = await image.png().toBuffer({ resolveWithObject: true })
  return wrapInSvg(toDataUrl(data, 'image/png'), info)
}

export function savePreparedBrandLogoSvg(
  svg: string,
  stem = BRAND_LOGO_FILE_PREFIX + shortMediaId(),
): Promise<LogoPairResult> {
  return orFailure(async () => {
    requireSvgText(svg)
    return saveLogoPair(await prepareBrandLogoSvgBody(svg), stem)
  })
}

/** Black and white only, one shape where possible, framed tightly. */
export async function prepareBrandLogoSvgBody(svg: string): Promise<string> {
  const twoTone = await normalizeEmbeddedRasterLogoSvg(normalizeLogoSvg(withSvgViewBox(svg)))
  const logo = (await hasInk(twoTone)) ? twoTone : ((await findLightMark(svg)) ?? twoTone)
  return tightenSvgViewBox(await flattenLogoInTime(logo))
}

/** A logo all in light colours would be white on white: its shapes are found as those of a scan. */
async function findLightMark(svg: string): Promise<string | null> {
  const image = await openFitted(Buffer.from(svg), LOGO_BOX)
  const picture = await wrapRasterLogo(await image.png().toBuffer())
  const mark = await normalizeEmbeddedRasterLogoSvg(picture)
  return mark === picture ? null : mark
}

/** The user's own logo stays as supplied; it is never recoloured. */
export function saveUserLogoUpload(fileName: string, data: unknown): Promise<LogoPairResult> {
  return orFailure(async () => {
    const logo = await userLogoSvgBytes(fileName, data)
    return logo.ok ? saveLogoPair(logo.data, BRAND_LOGO_UPLOAD_PREFIX + shortMediaId()) : logo
  })
}

async function saveLogoPair(svg: string | Buffer, stem: string): Promise<LogoPairResult> {
  const reference = await renderLogoReferenceJpg(svg.toString())
  const drawing = await writeGeneratedMediaFile(`${stem}.svg`, Buffer.from(svg), { overwrite: true })
  if (!drawing.ok) return drawing
  const picture = await writeGeneratedMediaFile(`${stem}.jpg`, reference, { overwrite: true })
  return picture.ok ? { ok: true, fileName: picture.fileName, logoSvgFileName: drawing.fileName } : picture
}

/**
 * Whether models can be shown the logo. Where only its drawing is left, the picture is made from that once more, under
 * its old name.
 */
export async function hasLogoPicture({
  logoFileName,
  logoSvgFileName,
}: {
  logoFileName: string | null
  logoSvgFileName: string | null
}): Promise<boolean> {
  if (!logoFileName || (await mediaFileExists(logoFileName))) return Boolean(logoFileName)
  const drawing = logoFileName.endsWith('.jpg') && (await resolveMediaFilePath(logoSvgFileName))
  if (!drawing || !drawing.ok) return false
  const picture = await orFailure(async () => {
    const reference = await renderLogoReferenceJpg(await readFile(drawing.fullPath, 'utf8'))
    return writeGeneratedMediaFile(logoFileName, reference, { overwrite: true })
  })
  return picture.ok
}

/** A picture is put into an SVG with its bytes unchanged. */
export function userLogoSvgBytes(
  fileName: string,
  data: unknown,
): Promise<{ ok: true; data: Buffer } | Failure> {
  return orFailure(async () => {
    const bytes = toBuffer(data)
    if (looksLikeSvg(fileName, bytes)) return { ok: true, data: bytes }
    const { format, autoOrient } = await sharp(bytes, PICTURE_INPUT).metadata()
    const { width, height } = autoOrient
    const mimeType = UPLOAD_RASTER_MIME[format]
    if (!mimeType || !width || !height) throw new Error(NO_DIMENSIONS)
    if (Math.ceil(bytes.length / 3) * 4 + 512 > MAX_MEDIA_FILE_BYTES) {
      throw failure('errors.logo.tooLarge', { max: LARGEST_RASTER_MB })
    }
    return { ok: true, data: Buffer.from(wrapInSvg(toDataUrl(bytes, mimeType), { width, height })) }
  })
}

function looksLikeSvg(fileName: string, bytes: Buffer): boolean {
  requireUtf8(bytes)
  return /\.svg$/i.test(fileName) || isSvgBytes(bytes)
}

export function saveLogoVariantFile(fileName: string, data: unknown): Promise<MediaWriteResult> {
  return orFailure(async () => {
    const logo = await userLogoSvgBytes(fileName, data)
    if (!logo.ok) return logo
    return writeGeneratedMediaFile(`${BRAND_LOGO_FILE_PREFIX}variant-${shortMediaId()}.svg`, logo.data)
  })
}

/** A flat picture of any drawing. */
export function flattenSvgToJpgInMedia(svg: unknown, prefix = 'flat'): Promise<MediaWriteResult> {
  return orFailure(async () => {
    const picture = await renderLogoReferenceJpg(requireSvgText(svg))
    return writeGeneratedMediaFile(`${prefix}-${shortMediaId()}.jpg`, picture)
  })
}

function requireSvgText(svg: unknown): string {
  if (typeof svg !== 'string' || !svg.trim()) throw failure('errors.logo.empty')
  return svg
}
