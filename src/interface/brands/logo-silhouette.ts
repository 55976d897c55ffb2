import { hexToRgb } from '#shared/colors.ts'
import { BLACK, normalizeLogoSvg, stripLogoColorAttrs, WHITE } from '#shared/media/logo-svg.ts'
import { readSvgViewBox, splitSvgRoot, withSvgViewBox } from '#shared/svg-text.ts'

const FILTER_ID = 'lunet-silhouette'

/**
 * The logo's shape in one colour, everything else transparent. The shape is where the logo is opaque (`alpha`)
 * or where it is dark (`luminance`). A white sheet behind the drawing belongs to neither.
 */
export function tintSvgSilhouette(svg: string, color: string, mode: 'alpha' | 'luminance'): string {
  const twoTone = normalizeLogoSvg(stripLogoColorAttrs(withSvgViewBox(svg)))
  const root = splitSvgRoot(twoTone)
  if (!root) return svg
  const byDarkness = mode === 'luminance' && !isAllWhite(root.body)
  const filter = `<filter id="${FILTER_ID}" ${filterRegion(twoTone)} color-interpolation-filters="sRGB"><feColorMatrix values="${silhouetteMatrix(color, byDarkness)}"/></filter>`
  return `${root.open}${filter}<g filter="url(#${FILTER_ID})">${root.body}</g>${root.close}${root.tail}`
}

/** Every pixel gets the colour; only its opacity still tells of the drawing. */
function silhouetteMatrix(color: string, byDarkness: boolean): string {
  const { r, g, b } = hexToRgb(color) ?? { r: 0, g: 0, b: 0 }
  const opacity = byDarkness ? '-0.2126 -0.7152 -0.0722 1 0' : '0 0 0 1 0'
  return [...[r, g, b].map((channel) => `0 0 0 0 ${channel / 255}`), opacity].join(' ')
}

/** Strokes reach beyond the box that a filter covers by itself. */
function filterRegion(svg: string): string {
  const box = readSvgViewBox(svg)
  if (!box) return ''
  return `filterUnits="userSpaceOnUse" x="${box.minX}" y="${box.minY}" width="${box.width}" height="${box.height}"`
}

/** A light logo on transparency has no dark parts: there its opacity is the shape. */
function isAllWhite(drawing: string): boolean {
  if (!drawing.includes(WHITE) || drawing.includes(BLACK)) return false
  // What names no paint of its own is black, unless a group around it is painted.
  const shapes = drawing.match(/<(?:path|rect|circle|ellipse|polygon|polyline|text)\b[^<>]*>/gi) ?? []
  return /<g\b[^<>]*#ffffff/i.test(drawing) || shapes.every((shape) => shape.includes(WHITE))
}
