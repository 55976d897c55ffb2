import type { LogoChoice } from '#shared/brands/logo-choice.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import { sizeSvg } from '#shared/svg-text.ts'
import { logoGroundFor } from './brand-logo-ground.ts'
import { tintSvgSilhouette } from './logo-silhouette.ts'

/** Large enough for a crisp look at every size that screens and posts use. */
const LOGO_DATA_URL_SIDE = 2048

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
