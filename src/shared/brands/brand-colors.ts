import { hexToRgb, normalizeBrandHex, perceivedLuminance, rgbToHex } from '../colors.ts'
import { isRecord, textStart } from '../records.ts'

/** What the user wants a colour to do in the palette. */
export const PREFERRED_COLOR_ROLES = [
  { value: 'base', label: 'Base' },
  { value: 'primary', label: 'Primary' },
  { value: 'accent', label: 'Accent' },
  { value: 'supporting', label: 'Supporting' },
  { value: 'other', label: 'Other' },
] as const

export type PreferredColorRole = (typeof PREFERRED_COLOR_ROLES)[number]['value']

export interface PreferredColor {
  hex: string
  role: PreferredColorRole
  /** The user's own name for the role `other`. */
  label?: string
}

/** In order of hierarchy. A palette holds each at most once. */
export const CORE_COLOR_ROLES = ['dominant', 'secondary', 'accent', 'supporting'] as const
export const VALID_COLOR_ROLES = [...CORE_COLOR_ROLES, 'additional'] as const

export type BrandColorRole = (typeof VALID_COLOR_ROLES)[number]

export interface BrandColor {
  hex: string
  name: string
  role: BrandColorRole
}

export const PREFERRED_ROLE_FOR: Readonly<Record<BrandColorRole, PreferredColorRole>> = {
  dominant: 'base',
  secondary: 'primary',
  accent: 'accent',
  supporting: 'supporting',
  additional: 'other',
}

export const PREFERRED_LABEL_MAX = 40
export const PREFERRED_COLORS_MAX = 12
const PREFERRED_FROM_PALETTE_MAX = 6

export function normalizePreferredColors(value: unknown, limit = PREFERRED_COLORS_MAX): PreferredColor[] {
  if (!Array.isArray(value)) return []
  const colors = value.map(readPreferredColor).filter((color) => color !== null)
  return colors.slice(0, limit)
}

function readPreferredColor(value: unknown): PreferredColor | null {
  const { hex: given, role: wish, label } = isRecord(value) ? value : { hex: value }
  const hex = normalizeBrandHex(given)
  if (!hex) return null
  const role = PREFERRED_COLOR_ROLES.find((known) => known.value === wish)?.value ?? 'primary'
  const named = role === 'other' && typeof label === 'string' ? label.trim() : ''
  return { hex, role, ...(named && { label: textStart(named, PREFERRED_LABEL_MAX) }) }
}

/** A settled palette becomes the wishes of the next brief. */
export function preferredFromPalette(
  palette: readonly BrandColor[],
  limit = PREFERRED_FROM_PALETTE_MAX,
): PreferredColor[] {
  const wishes = palette.map(({ hex, name, role }) => {
    const preferred = PREFERRED_ROLE_FOR[role] ?? 'other'
    return preferred === 'other' ? { hex, role: preferred, label: name } : { hex, role: preferred }
  })
  return normalizePreferredColors(wishes, limit)
}

/** The role's word in a prompt. */
export function preferredColorRoleLabel({ role, label }: PreferredColor): string {
  return role === 'other' ? label?.trim() || 'other' : role
}

/** The rule for every palette that comes from outside. A skipped duplicate doesn't use up its role. */
export function sanitizeBrandColors(value: unknown): BrandColor[] {
  if (!Array.isArray(value)) return []
  const colors = new Map<string, BrandColor>()
  const taken = new Set<BrandColorRole>()
  for (const entry of value) {
    const hex = isRecord(entry) ? normalizeBrandHex(entry['hex']) : null
    if (!hex || colors.has(hex)) continue
    const wish = VALID_COLOR_ROLES.find((role) => role === entry.role) ?? 'additional'
    const role = taken.has(wish) ? 'additional' : wish
    if (role !== 'additional') taken.add(role)
    colors.set(hex, { hex, name: typeof entry.name === 'string' ? entry.name.trim() : hex, role })
  }
  return [...colors.values()]
}

export function coreBrandColors(colors: readonly BrandColor[]): BrandColor[] {
  return CORE_COLOR_ROLES.flatMap((role) => colors.filter((color) => color.role === role))
}

export function additionalBrandColors(colors: readonly BrandColor[]): BrandColor[] {
  return colors.filter((color) => color.role === 'additional')
}

export interface ColorScaleStep {
  step: number
  hex: string
}

/** How far each step goes towards white or black; 500 is the colour itself. */
const SCALE_STEPS = [
  { step: 100, toWhite: 0.9, toBlack: 0 },
  { step: 200, toWhite: 0.75, toBlack: 0 },
  { step: 300, toWhite: 0.55, toBlack: 0 },
  { step: 400, toWhite: 0.3, toBlack: 0 },
  { step: 500, toWhite: 0, toBlack: 0 },
  { step: 600, toWhite: 0, toBlack: 0.15 },
  { step: 700, toWhite: 0, toBlack: 0.32 },
  { step: 800, toWhite: 0, toBlack: 0.48 },
  { step: 900, toWhite: 0, toBlack: 0.62 },
] as const

export function colorScale(color: string): ColorScaleStep[] {
  const rgb = hexToRgb(color)
  if (!rgb) return []
  return SCALE_STEPS.map(({ step, toWhite, toBlack }) => {
    const mix = (channel: number) =>
      toWhite > 0 ? channel + (255 - channel) * toWhite : channel * (1 - toBlack)
    return { step, hex: rgbToHex({ r: mix(rgb.r), g: mix(rgb.g), b: mix(rgb.b) }) }
  })
}

const INK_MAX_LUMINANCE = 0.35
const PAPER_MIN_LUMINANCE = 0.72

/** The palette's darkest colour when it is dark enough to write with; white on a light tone's request. */
export function brandInk(tone: string, colors: readonly { hex: string }[]): string {
  if (tone === 'light') return '#ffffff'
  const darkest = byLuminance(colors)[0]
  return darkest && darkest.luminance <= INK_MAX_LUMINANCE ? darkest.hex : '#111111'
}

/** The palette's lightest colour when it is light enough to write on. */
export function brandPaper(colors: readonly { hex: string }[]): string {
  const ranked = byLuminance(colors)
  const lightest = ranked.find(({ luminance }) => luminance === ranked.at(-1)?.luminance)
  return lightest && lightest.luminance >= PAPER_MIN_LUMINANCE ? lightest.hex : '#ffffff'
}

/** Darkest first; equal ones keep their order. */
function byLuminance(colors: readonly { hex: string }[]): { hex: string; luminance: number }[] {
  return colors
    .map((color) => normalizeBrandHex(color.hex))
    .filter((hex) => hex !== null)
    .map((hex) => ({ hex, luminance: perceivedLuminance(hex) }))
    .toSorted((a, b) => a.luminance - b.luminance)
}
