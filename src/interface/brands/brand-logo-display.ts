import type { BrandLogoVariants } from '#shared/brands/brand-fields.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import { sizeSvg } from '#shared/svg-text.ts'
import { isLightColor, logoGroundFor } from './brand-logo-ground.ts'
import { tintSvgSilhouette } from './logo-silhouette.ts'

/** Large enough for a crisp look at every size that screens and posts use. */
const LOGO_DATA_URL_SIDE = 2048

/** `alpha` and `luminance` draw one colour: where the logo is opaque, or where it is dark. */
export type LogoPaint = 'as-is' | 'alpha' | 'luminance'

export interface LogoChoice {
  file: string
  paint: LogoPaint
}

/**
 * The file to draw a logo from. `requested` is `original`, `negative`, `mono` or a coloured file; without it a
 * light paint colour takes the version for dark grounds.
 */
export function chooseLogoFile(
  logoFile: string | null | undefined,
  variants: BrandLogoVariants | null | undefined,
  requested: string | null | undefined,
  paintColor: string,
): LogoChoice | null {
  if (!logoFile) return null
  if (requested && variants?.colored?.includes(requested)) return { file: requested, paint: 'as-is' }
  // Generated logos are kept black on white and take any colour.
  if (!isUploadedLogoFile(logoFile)) return { file: logoFile, paint: 'luminance' }
  const fitting = variants?.negative && isLightColor(paintColor) ? 'negative' : 'original'
  const version = requested || fitting
  if (version === 'negative') return { file: variants?.negative || logoFile, paint: 'as-is' }
  if (version === 'mono') return { file: variants?.mono || logoFile, paint: 'alpha' }
  return { file: logoFile, paint: 'as-is' }
}

export function logoSvgDataUrl(svg: string): string {
  return `data:image/svg+xml;utf8,${encodeForUrl(sizeSvg(svg, LOGO_DATA_URL_SIDE))}`
}

/** A picture inside a logo can be ten megabytes of letters that mean themselves. */
const PICTURE_BYTES = /(?<=;base64,)([\w+/=]+)/

function encodeForUrl(svg: string): string {
  const parts = svg.split(PICTURE_BYTES)
  return parts.map((part, index) => (index % 2 === 1 ? part : encodeURIComponent(part))).join('')
}

export function recoloredLogoDataUrl(svg: string, color: string, fileName: string): string {
  return logoSvgDataUrl(tintSvgSilhouette(svg, color, isUploadedLogoFile(fileName) ? 'alpha' : 'luminance'))
}

export function logoPreviewDataUrl(svg: string, fileName: string): string {
  return isUploadedLogoFile(fileName) ? logoSvgDataUrl(svg) : recoloredLogoDataUrl(svg, '#000000', fileName)
}

export function paintedLogoDataUrl(svg: string, { paint }: LogoChoice, color: string): string {
  const plain = logoSvgDataUrl(svg)
  if (paint === 'as-is') return plain
  // The silhouette of an image that fills its frame would be a solid block.
  if (paint === 'alpha' && logoGroundFor(plain)?.opaque) return plain
  return logoSvgDataUrl(tintSvgSilhouette(svg, color, paint))
}

/** It holds no picture and can be drawn as shapes. */
export function isInlineSafeSvg(svg: string): boolean {
  return svg !== '' && !/<image/i.test(svg)
}
