/** A colour as it is stored and compared: # and six lower-case hexadecimal digits. Short forms are refused. */
export function normalizeBrandHex(value: unknown): string | null {
  if (typeof value !== 'string') return null
  const text = value.trim()
  const hex = text.startsWith('#') ? text : `#${text}`
  return /^#[0-9a-f]{6}$/i.test(hex) ? hex.toLowerCase() : null
}

export interface Rgb {
  r: number
  g: number
  b: number
}

export function hexToRgb(color: string): Rgb | null {
  const hex = normalizeBrandHex(color)
  if (!hex) return null
  const [r = 0, g = 0, b = 0] = [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16))
  return { r, g, b }
}

/** The candidate that looks most like the colour; the first of several. There must be one. */
export function nearestHex(color: string, candidates: readonly string[]): string {
  return candidates.reduce((nearest, candidate) =>
    colorDistance(candidate, color) < colorDistance(nearest, color) ? candidate : nearest,
  )
}

function colorDistance(a: string, b: string): number {
  const [left, right] = [hexToRgb(a), hexToRgb(b)]
  if (!left || !right) return Number.POSITIVE_INFINITY
  return (left.r - right.r) ** 2 + (left.g - right.g) ** 2 + (left.b - right.b) ** 2
}

/** Channels with a fraction go to the nearest whole number, halves up, on both sides of the bridge. */
export function rgbToHex({ r, g, b }: Rgb): string {
  const digits = [r, g, b].map((channel) =>
    Math.min(255, Math.max(0, Math.round(channel)))
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${digits.join('')}`
}

const UNKNOWN_LUMINANCE = 0.5

/** How light a colour looks, 0 to 1. */
export function perceivedLuminance(color: string): number {
  const rgb = hexToRgb(color)
  return rgb ? (0.299 * rgb.r + 0.587 * rgb.g + 0.114 * rgb.b) / 255 : UNKNOWN_LUMINANCE
}

export function isLightColor(hex: string): boolean {
  return hex.startsWith('#') && hexToRgb(hex) !== null && perceivedLuminance(hex) > 0.6
}

/** The luminance that contrast is measured with. */
export function relativeLuminance(color: string): number {
  const rgb = hexToRgb(color)
  return rgb ? rgbLuminance(rgb) : UNKNOWN_LUMINANCE
}

export function rgbLuminance({ r, g, b }: Rgb): number {
  return 0.2126 * linearChannel(r) + 0.7152 * linearChannel(g) + 0.0722 * linearChannel(b)
}

function linearChannel(channel: number): number {
  const share = channel / 255
  return share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4
}

/** From 1 (no contrast) to 21 (black on white). */
export function contrastRatio(a: string, b: string): number {
  const [light, dark] = [relativeLuminance(a), relativeLuminance(b)].toSorted((x, y) => y - x)
  return ((light ?? 0) + 0.05) / ((dark ?? 0) + 0.05)
}

/** How different two colours look: 0 is the same, 1 black and white. Below 0.02 nobody tells them apart. */
export function visibleDifference(a: string, b: string): number {
  const [one, other] = [hexToRgb(a), hexToRgb(b)]
  if (!one || !other) return 0
  const [left, right] = [oklab(one), oklab(other)]
  return Math.hypot(left[0] - right[0], left[1] - right[1], left[2] - right[2])
}

/** A space in which equal distances look equal. */
export function oklab({ r, g, b }: Rgb): [lightness: number, a: number, b: number] {
  const [red, green, blue] = [linearChannel(r), linearChannel(g), linearChannel(b)]
  const long = Math.cbrt(0.412221 * red + 0.536333 * green + 0.051446 * blue)
  const middle = Math.cbrt(0.211903 * red + 0.6807 * green + 0.107397 * blue)
  const short = Math.cbrt(0.088302 * red + 0.281719 * green + 0.629979 * blue)
  return [
    0.210454 * long + 0.793618 * middle - 0.004072 * short,
    1.977998 * long - 2.428592 * middle + 0.450594 * short,
    0.025904 * long + 0.782772 * middle - 0.808676 * short,
  ]
}

/** `top` at the given opacity over `under`. Without both colours `top` comes back as it was given. */
export function blendHex(top: string, alpha: number, under: string): string {
  const [above, below] = [hexToRgb(top), hexToRgb(under)]
  if (!above || !below || alpha >= 1) return top
  const mix = (channel: keyof Rgb) => above[channel] * alpha + below[channel] * (1 - alpha)
  return rgbToHex({ r: mix('r'), g: mix('g'), b: mix('b') })
}

/** The colour as printers and style sheets name it: "79 57 246" and "68 77 0 4". */
export function hexPrintValues(hex: string): { rgb: string; cmyk: string } {
  const { r, g, b } = hexToRgb(hex) ?? { r: 0, g: 0, b: 0 }
  const black = 1 - Math.max(r, g, b) / 255
  const ink = (channel: number) =>
    black === 1 ? 0 : Math.round(((1 - channel / 255 - black) / (1 - black)) * 100)
  return { rgb: `${r} ${g} ${b}`, cmyk: `${ink(r)} ${ink(g)} ${ink(b)} ${Math.round(black * 100)}` }
}
