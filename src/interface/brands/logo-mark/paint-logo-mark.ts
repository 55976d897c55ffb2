import { escapeXmlAttribute } from '#shared/svg-text.ts'
import { logoSvgDataUrl } from '../brand-logo-display.ts'
import type { LogoSilhouette, RasterLogoMark, VectorLogoMark } from './logo-mark.ts'
import { openCanvas } from './raster-mark.ts'

const tinted = new WeakMap<LogoSilhouette, Map<string, string>>()
const originals = new WeakMap<HTMLCanvasElement, string>()

/** An address of the logo painted in one colour. Painting the same logo once more costs nothing. */
export function tintLogoMark(mark: LogoSilhouette, color: string): string {
  const colors = tinted.get(mark) ?? new Map<string, string>()
  tinted.set(mark, colors)
  const address = colors.get(color) ?? paint(mark, color)
  colors.set(color, address)
  return address
}

/** An address of a user's own logo as it was supplied; null for logos that have no colours of their own. */
export function logoOriginalUrl(mark: LogoSilhouette): string | null {
  const canvas = mark.kind === 'raster' && mark.original?.canvas
  if (!canvas) return null
  const address = originals.get(canvas) ?? canvas.toDataURL()
  originals.set(canvas, address)
  return address
}

function paint(mark: LogoSilhouette, color: string): string {
  return mark.kind === 'vector' ? paintOutline(mark, color) : paintMask(mark, color)
}

function paintOutline({ d, fillRule, box }: VectorLogoMark, color: string): string {
  const viewBox = [box.x, box.y, box.w, box.h].join(' ')
  const path = `<path d="${d}" fill="${escapeXmlAttribute(color)}" fill-rule="${fillRule}"/>`
  return logoSvgDataUrl(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}">${path}</svg>`)
}

function paintMask({ mask, w, h }: RasterLogoMark, color: string): string {
  const context = openCanvas(w, h)
  context.drawImage(mask, 0, 0)
  context.globalCompositeOperation = 'source-in'
  context.fillStyle = color
  context.fillRect(0, 0, w, h)
  return context.canvas.toDataURL()
}
