import { failureSentence } from '../failures.ts'
import { parameterValues, type SupportedParameters } from '#shared/maker/admin-models.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'

export const OPENROUTER_IMAGE_GENERATION_TIMEOUT_MS = 15 * 60_000
/** Covers a download with its retries. */
export const OPENROUTER_IMAGE_DOWNLOAD_TIMEOUT_MS = 5 * 60_000
/** Local jobs may take as long as the computer needs. */
export const LOCAL_JOB_POLL_ATTEMPTS = Infinity
/** Reserved for addresses that never exist; `OPENROUTER_HTTP_REFERER` names the real one. */
export const OPENROUTER_HTTP_REFERER_DEFAULT = 'https://lunet.invalid'
export const GENERATION_LOG_PAGE_SIZE = 50
export const LOG_RETENTION_DAYS = 90
export const MAX_REFERENCE_IMAGES = 10
/** An image up to this size goes to a model unchanged. */
export const MODEL_IMAGE_PASSTHROUGH_BYTES = 3_000_000
export const MODEL_IMAGE_MAX_DIMENSION = 2048
export const LARGE_UPLOAD_WARN_BYTES = 5_000_000
export const MAX_UPLOAD_BYTES = 25_000_000
export const GENERATION_LOST_ERROR = failureSentence('errors.picture.lost')
/** The interface stopped waiting. The paid call behind it may still end well. */
export const CLIENT_TIMEOUT_ERROR = failureSentence('errors.picture.waitedTooLong')
export const OPENROUTER_EMPTY_RESPONSE = failureSentence('errors.emptyReply')
export const MAX_GENERATION_COUNT = 8
/** The image counts on offer for one request. */
export const GENERATION_AMOUNTS = [1, 2, 4, 6, 8] as const

export const BRAND_LOGO_FILE_PREFIX = PICTURE_KINDS.brandLogo.prefix
export const BRAND_LOGO_UPLOAD_PREFIX = PICTURE_KINDS.uploadedLogo.prefix

export const IMAGE_RESOLUTIONS = ['1K', '2K', '4K'] as const
export type ImageResolution = (typeof IMAGE_RESOLUTIONS)[number]

/** The provider's own choice. It is never sent. */
export const AUTO_IMAGE_QUALITY = 'auto'
export const IMAGE_QUALITY_LADDER = ['low', 'medium', 'high', 'xhigh', 'max'] as const

export function isImageResolution(value: unknown): value is ImageResolution {
  return IMAGE_RESOLUTIONS.some((resolution) => resolution === value)
}

export function modelImageResolutions(supported: SupportedParameters | null | undefined): ImageResolution[] {
  const offered = parameterValues(supported, 'resolution')
  return IMAGE_RESOLUTIONS.filter((resolution) => offered.includes(resolution))
}

/** The wanted resolution, else the next lower one on offer, else the first on offer. */
export function pickImageResolution(
  wanted: string | null | undefined,
  offered: readonly ImageResolution[],
): ImageResolution | null {
  const rung = IMAGE_RESOLUTIONS.findIndex((resolution) => resolution === wanted)
  const same = offered.find((resolution) => resolution === wanted)
  const lower = offered.findLast((resolution) => IMAGE_RESOLUTIONS.indexOf(resolution) < rung)
  return same ?? lower ?? offered[0] ?? null
}

export function modelImageQualities(supported: SupportedParameters | null | undefined): string[] {
  return parameterValues(supported, 'quality').filter((quality) => quality !== AUTO_IMAGE_QUALITY)
}

/** Between two equally near rungs the cheaper one wins. */
export function nearestImageQuality(wanted: string, offered: readonly string[]): string | null {
  if (offered.includes(wanted)) return wanted
  const ladder: readonly string[] = IMAGE_QUALITY_LADDER
  const rung = ladder.indexOf(wanted)
  if (rung === -1) return null
  const distance = (quality: string) => Math.abs(ladder.indexOf(quality) - rung)
  const [nearest] = ladder
    .filter((quality) => offered.includes(quality))
    .toSorted((a, b) => distance(a) - distance(b))
  return nearest ?? null
}

/** Resolution and quality as they came with a request, reduced to what may be stored and sent. */
export function normalizeImageSettings(request: { resolution?: unknown; quality?: unknown }): {
  resolution: ImageResolution | null
  quality: string | null
} {
  const { resolution, quality } = request
  const named = typeof quality === 'string' && /^[a-z]{1,16}$/.test(quality) && quality !== AUTO_IMAGE_QUALITY
  return {
    resolution: isImageResolution(resolution) ? resolution : null,
    quality: named ? quality : null,
  }
}

export function isUploadedLogoFile(name: unknown): name is string {
  return typeof name === 'string' && name.startsWith(BRAND_LOGO_UPLOAD_PREFIX)
}

export function isBrandLogoFileName(name: unknown): name is string {
  return typeof name === 'string' && name.startsWith(BRAND_LOGO_FILE_PREFIX)
}

/** A brand logo is kept as a pair: the picture and an SVG file of the same name. */
export function brandLogoSvgSibling(name: unknown): string | null {
  if (!isBrandLogoFileName(name)) return null
  if (/\.svg$/i.test(name)) return name
  const dot = name.lastIndexOf('.')
  return dot > 0 ? `${name.slice(0, dot)}.svg` : null
}
