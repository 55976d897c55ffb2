/*
 * Turns a loosely typed list of colours into a palette without near duplicates, whose shares are
 * whole percents. Entries are first read and filtered, then merged by their distance in Lab space,
 * cut to the maximum and scaled. readColours can also be used alone, and then neither merges nor
 * scales.
 */
import { isRecord } from '../records.ts'
import { analysisText } from './analysis-texts.ts'
import type { StylePaletteColour } from './styles.ts'

export const PALETTE_MAX_COLOURS = 7
/** Closer colours are one. */
export const PALETTE_MERGE_DELTA_E = 12
const COLOUR_NAME_MAX = 40
/** Some models add the digits of an alpha channel. */
const HEX_MAX = 7
const ROLE_MAX = 20

export type Lab = [lightness: number, a: number, b: number]

/** Null when the text is no colour of six digits. */
export function hexToLab(text: string): Lab | null {
  const digits = /^#?([\da-f]{6})$/i.exec(text.trim())?.[1]
  if (!digits) return null
  // Two hex digits make a channel, brought to 0 to 1 and then freed of the sRGB gamma, because the
  // matrix below needs linear light.
  const [r = 0, g = 0, b = 0] = [0, 2, 4].map((start) =>
    linear(Number.parseInt(digits.slice(start, start + 2), 16) / 255),
  )
  // The divisors are the D65 white point, so #FFFFFF gives about 1 on all three axes, which means
  // a lightness of 100 and almost no a or b.
  const x = along((0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.95047)
  const y = along(0.2126 * r + 0.7152 * g + 0.0722 * b)
  const z = along((0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.08883)
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)]
}

function linear(channel: number): number {
  return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
}

function along(t: number): number {
  // Near black a straight line replaces the cube root. At 0 it gives 16 / 116, which makes the
  // lightness 0.
  return t > 0.008856 ? Math.cbrt(t) : 7.787 * t + 16 / 116
}

export function deltaE(one: Lab, other: Lab): number {
  return Math.hypot(one[0] - other[0], one[1] - other[1], one[2] - other[2])
}

/** Colours that look alike become one, and the shares make 100. The dominant colour comes first. */
export function normalizeStylePalette(colours: readonly StylePaletteColour[]): StylePaletteColour[] {
  const kept: { colour: StylePaletteColour; lab: Lab }[] = []
  // The largest share goes first, so of two colours that look alike the more dominant one keeps
  // its name, hex and role.
  for (const colour of colours.toSorted((a, b) => b.share - a.share)) {
    const lab = hexToLab(colour.hex)
    if (!lab) continue
    const alike = kept.find((other) => deltaE(other.lab, lab) < PALETTE_MERGE_DELTA_E)
    // The sum goes into the copy made below, so the caller's objects stay unchanged.
    if (alike) alike.colour.share += colour.share
    else
      kept.push({ colour: { ...colour, hex: `#${colour.hex.trim().replace('#', '').toUpperCase()}` }, lab })
  }
  // Cut after merging, so that lookalikes take no places. The shares are scaled afterwards and
  // make 100 without the dropped colours.
  return withWholeShares(kept.slice(0, PALETTE_MAX_COLOURS).map(({ colour }) => colour))
}

function withWholeShares(colours: StylePaletteColour[]): StylePaletteColour[] {
  const shareOf = ({ share }: StylePaletteColour) => Math.max(0, share)
  // The 1 prevents a division by zero when no colour has a share: three such colours end as 98, 1
  // and 1.
  const total = colours.reduce((sum, colour) => sum + shareOf(colour), 0) || 1
  const shares = colours.map((colour) => Math.max(1, Math.round((shareOf(colour) / total) * 100)))
  // Rounding and the minimum of 1 can miss 100, and the first colour takes the difference. Three
  // equal shares round to 33 each, so it gets 34.
  const rest = 100 - shares.reduce((sum, share) => sum + share, 0)
  return colours.map((colour, index) => ({
    ...colour,
    share: (shares[index] ?? 1) + (index === 0 ? rest : 0),
  }))
}

/** A palette as a model or another installation tells it. */
export function parsePalette(value: unknown): StylePaletteColour[] {
  return normalizeStylePalette(readColours(value))
}

/** As they come; entries that are no colours are left out. */
export function readColours(value: unknown): StylePaletteColour[] {
  const entries = Array.isArray(value) ? value.filter(isRecord) : []
  return entries.flatMap((entry) => {
    const name = analysisText(entry['name'], COLOUR_NAME_MAX)
    const hex = analysisText(entry['hex'], HEX_MAX)
    // Numeric text such as "40" counts too, while a missing share or "40%" becomes NaN and is
    // stored as 0.
    const share = Number(entry['share'])
    if (!name || !hexToLab(hex)) return []
    return [
      { name, hex, role: analysisText(entry['role'], ROLE_MAX), share: Number.isFinite(share) ? share : 0 },
    ]
  })
}
