import {
  additionalBrandColors,
  type BrandColor,
  type BrandColorRole,
  colorScale,
  type ColorScaleStep,
  coreBrandColors,
} from '../brand-colors.ts'
import { nearestHex, normalizeBrandHex } from '#shared/colors.ts'
import { isFiniteNumber, isRecord, numberWithin, oneOf } from '#shared/records.ts'

export const PATTERN_MOTIFS = ['dots', 'dashes', 'lines', 'grid', 'checker', 'terrazzo', 'logo'] as const
/** The motifs that are placed on a lattice; `layout` applies to them only. */
export const LATTICE_MOTIFS: readonly PatternMotif[] = ['dots', 'dashes', 'logo']
export const PATTERN_LAYOUTS = ['grid', 'half-drop', 'brick'] as const
export const LINE_SHAPES = ['straight', 'wave', 'zigzag'] as const
export const PATTERN_USES = ['packaging', 'social', 'print', 'interior', 'web'] as const
export const PATTERN_MODES = ['none', 'suggest'] as const

export type PatternMotif = (typeof PATTERN_MOTIFS)[number]
export type PatternLayout = (typeof PATTERN_LAYOUTS)[number]
export type LineShape = (typeof LINE_SHAPES)[number]
export type PatternUse = (typeof PATTERN_USES)[number]
export type PatternMode = (typeof PATTERN_MODES)[number]

/** The number of sides that draws free blobs. */
export const SHAPE_BLOB = 9
/** Stamped on every new pattern; images drawn by another version are never reused. */
export const PATTERN_GENERATOR_VERSION = 3
export const PATTERN_MM_PER_UNIT = 0.5
const MAX_PATH_CHARS = 400_000
export const INKS_MAX = 4
const PATH_DATA = /^[MLHVCSQTAZmlhvcsqtaz0-9eE.,\s+-]+$/

/** A brand's symbol as one path. */
export interface PatternLogo {
  d: string
  fillRule: 'nonzero' | 'evenodd'
  /** The symbol's bounds in the path's own coordinates. */
  box: { x: number; y: number; w: number; h: number }
}

/** Everything the pattern generator needs: the same recipe always draws the same repeat. */
export interface PatternRecipe {
  motif: PatternMotif
  layout: PatternLayout
  /** In pattern units of half a millimetre. */
  size: number
  /** Space between motifs as a share of `size`. */
  gap: number
  /** Stroke or stripe as a share. */
  weight: number
  /** Degrees. */
  rotate: number
  /** 0 is exact, 1 fully organic, 2 wild. */
  organic: number
  /** 0 is a circle, 3 to 8 a polygon, 9 a blob. */
  sides: number
  lineShape: LineShape
  random: boolean
  seed: number
  background: string
  /** The first is the main ink. */
  colors: string[]
  logo?: PatternLogo | null
}

/** A kept version of a brand's pattern. */
export interface BrandPattern {
  id: string
  brandId: string
  /** The pattern that this one was derived from. */
  parentId: string | null
  source: 'ai' | 'edit'
  name: string
  why: string
  use: PatternUse
  recipe: PatternRecipe
  generatorVersion: number
  createdAt: number
}

export interface PatternPaletteColor {
  name: string
  role: BrandColorRole
  hex: string
  stops: ColorScaleStep[]
}

export function patternHex(value: unknown): string | null {
  return normalizeBrandHex(value)
}

/** The nearest allowed colour. An empty list allows every colour. */
export function snap(value: unknown, allowed: readonly string[]): string | null {
  const hex = patternHex(value)
  if (!hex || allowed.length === 0 || allowed.includes(hex)) return hex
  return nearestHex(hex, allowed)
}

const SCALE_COLORS_MAX = 5

/** The brand's leading colours, each with its tints and shades. */
export function patternPaletteScale(palette: readonly BrandColor[]): PatternPaletteColor[] {
  const usable = palette.filter((color) => patternHex(color.hex))
  return [...coreBrandColors(usable), ...additionalBrandColors(usable)]
    .slice(0, SCALE_COLORS_MAX)
    .map(({ name, role, hex }) => ({ name, role, hex: patternHex(hex) ?? hex, stops: colorScale(hex) }))
}

/** What a model may use: the brand's colours and their tints and shades. */
export function patternAllowedHexes(palette: readonly BrandColor[]): string[] {
  const own = palette.map((color) => patternHex(color.hex)).filter((hex) => hex !== null)
  const stops = patternPaletteScale(palette).flatMap((color) => color.stops.map((stop) => stop.hex))
  return [...new Set([...own, ...stops])]
}

/** Null when nothing could be drawn from it. */
export function sanitizePatternRecipe(
  raw: unknown,
  allowed: readonly string[],
  logoAvailable: boolean,
  fallbackSeed: number,
): PatternRecipe | null {
  const given = isRecord(raw) ? raw : {}
  const motif = oneOf(given['motif'], PATTERN_MOTIFS, 'dots')
  if (motif === 'logo' && !logoAvailable) return null
  const background = snap(given['background'], allowed)
  const colors = readInks(given['colors'], allowed, background)
  if (!background || colors.length === 0) return null
  const sides = Math.round(numberWithin(given['sides'], 0, 0, SHAPE_BLOB))
  return {
    motif,
    layout: oneOf(given['layout'], PATTERN_LAYOUTS, 'grid'),
    size: numberWithin(given['size'], 28, 8, 120),
    gap: numberWithin(given['gap'], 0.6, 0, motif === 'logo' ? 0.8 : 2),
    weight: numberWithin(given['weight'], 0.3, 0.05, 1),
    rotate: numberWithin(given['rotate'], 0, 0, 180),
    organic: numberWithin(given['organic'], 0, 0, 2),
    sides: sides < 3 ? 0 : sides,
    lineShape: oneOf(given['lineShape'], LINE_SHAPES, 'straight'),
    random: given['random'] === true,
    seed: Math.floor(numberWithin(given['seed'], fallbackSeed, 0, 2_147_483_647)),
    background,
    colors,
  }
}

/** For recipes that a person made or that came from elsewhere: their own colours stay as they are. */
export function sanitizeEditedRecipe(
  raw: unknown,
  allowed: readonly string[],
  fallbackSeed: number,
): PatternRecipe | null {
  const given = isRecord(raw) ? raw : {}
  const logo = sanitizePatternLogo(given['logo'])
  const listed = Array.isArray(given['colors']) ? given['colors'] : []
  const own = [given['background'], ...listed].map(patternHex).filter((hex) => hex !== null)
  const recipe = sanitizePatternRecipe(given, [...new Set([...allowed, ...own])], logo !== null, fallbackSeed)
  return recipe && { ...recipe, logo }
}

export function sanitizePatternLogo(raw: unknown): PatternLogo | null {
  if (!isRecord(raw) || typeof raw['d'] !== 'string') return null
  const d = raw['d'].trim()
  if (d.length > MAX_PATH_CHARS || !PATH_DATA.test(d)) return null
  const { x, y, w, h } = isRecord(raw['box']) ? raw['box'] : {}
  if (!isFiniteNumber(x) || !isFiniteNumber(y) || !isFiniteNumber(w) || !isFiniteNumber(h)) return null
  if (w <= 0 || h <= 0) return null
  return { d, fillRule: raw['fillRule'] === 'evenodd' ? 'evenodd' : 'nonzero', box: { x, y, w, h } }
}

function readInks(raw: unknown, allowed: readonly string[], background: string | null): string[] {
  const inks = new Set<string>()
  for (const ink of Array.isArray(raw) ? raw : []) {
    const hex = snap(ink, allowed)
    if (hex && hex !== background) inks.add(hex)
    if (inks.size === INKS_MAX) break
  }
  return [...inks]
}
