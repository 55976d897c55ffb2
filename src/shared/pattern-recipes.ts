import {
  additionalBrandColors,
  type BrandColor,
  type BrandColorRole,
  colorScale,
  type ColorScaleStep,
  coreBrandColors,
} from './brand-colors.ts'
import { hexToRgb, normalizeBrandHex } from './colors.ts'
import { isFiniteNumber, isRecord, numberWithin, oneOf } from './records.ts'

export const PATTERN_MOTIFS = ['dots', 'dashes', 'lines', 'grid', 'checker', 'terrazzo', 'logo'] as const
/** The motifs that are placed on a lattice; `layout` applies to them only. */
export const LATTICE_MOTIFS: readonly PatternMotif[] = ['dots', 'dashes', 'logo']
export const PATTERN_LAYOUTS = ['grid', 'half-drop', 'brick'] as const
export const LINE_SHAPES = ['straight', 'wave', 'zigzag'] as const
export const PATTERN_USES = ['packaging', 'social', 'print', 'interior', 'web'] as const
export const PATTERN_VERDICTS = ['yes', 'maybe', 'no'] as const
export const PATTERN_MODES = ['none', 'suggest'] as const

export type PatternMotif = (typeof PATTERN_MOTIFS)[number]
export type PatternLayout = (typeof PATTERN_LAYOUTS)[number]
export type LineShape = (typeof LINE_SHAPES)[number]
export type PatternUse = (typeof PATTERN_USES)[number]
export type PatternVerdict = (typeof PATTERN_VERDICTS)[number]
export type PatternMode = (typeof PATTERN_MODES)[number]

/** The number of sides that draws free blobs. */
export const SHAPE_BLOB = 9
export const PATTERN_SELECTION_MAX = 2
export const PATTERN_PROPOSAL_COUNT = 3
/** Stamped on every new pattern; images drawn by another version are never reused. */
export const PATTERN_GENERATOR_VERSION = 3
export const PATTERN_MM_PER_UNIT = 0.5
const MAX_PATH_CHARS = 400_000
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

export interface PatternProposal {
  name: string
  why: string
  use: PatternUse
  recipe: PatternRecipe
}

export interface PatternRound {
  verdict: PatternVerdict
  reason: string
  proposals: PatternProposal[]
}

export interface PatternAssessment {
  verdict: PatternVerdict
  reason: string
  createdAt: number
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
  return allowed.reduce((nearest, candidate) =>
    colorDistance(candidate, hex) < colorDistance(nearest, hex) ? candidate : nearest,
  )
}

function colorDistance(a: string, b: string): number {
  const [left, right] = [hexToRgb(a), hexToRgb(b)]
  if (!left || !right) return Number.POSITIVE_INFINITY
  return (left.r - right.r) ** 2 + (left.g - right.g) ** 2 + (left.b - right.b) ** 2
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

const ENTRIES_READ = 6
// Far apart, so that no two proposals of a round share a seed.
const ENTRY_SEED_STEP = 7919
const STARTER_SEED_STEP = 104_729

/** Reads a model's proposals leniently and fills up with the built-in ones. */
export function sanitizePatternRound(
  raw: unknown,
  palette: readonly BrandColor[],
  logoAvailable: boolean,
  seed: number,
  language: string | null,
): PatternRound {
  const answer = isRecord(raw) ? raw : {}
  const assessment = [answer['assessment'], answer['pattern']].find(isRecord) ?? {}
  const allowed = patternAllowedHexes(palette)
  const proposals: PatternProposal[] = []
  const offer = (proposal: PatternProposal) => {
    const known = proposals.some((held) => sameApartFromSeed(held.recipe, proposal.recipe))
    if (proposals.length < PATTERN_PROPOSAL_COUNT && !known) proposals.push(proposal)
  }
  const entries = Array.isArray(answer['proposals']) ? answer['proposals'].slice(0, ENTRIES_READ) : []
  for (const [index, value] of entries.entries()) {
    const entry = isRecord(value) ? value : {}
    // One proposal with the logo is enough for a round.
    const mayUseLogo = logoAvailable && !proposals.some(({ recipe }) => recipe.motif === 'logo')
    const recipe = sanitizePatternRecipe(entry['recipe'], allowed, mayUseLogo, seed + ENTRY_SEED_STEP * index)
    if (!recipe) continue
    offer({
      name: text(entry['name'], 60) || `#${index + 1}`,
      why: text(entry['why'], 240),
      use: oneOf(entry['use'], PATTERN_USES, 'print'),
      recipe,
    })
  }
  for (const proposal of fallbackProposals(palette, language, seed + STARTER_SEED_STEP)) offer(proposal)
  return {
    verdict: oneOf(assessment['verdict'], PATTERN_VERDICTS, 'maybe'),
    reason: text(assessment['reason'], 300),
    proposals,
  }
}

/** Three quiet patterns that suit every brand with a colour. */
export function fallbackProposals(
  palette: readonly BrandColor[],
  language: string | null,
  seed: number,
): PatternProposal[] {
  const [main, second = main] = patternPaletteScale(palette)
  if (!main || !second) return []
  const tone = (color: PatternPaletteColor, step: number) =>
    color.stops.find((stop) => stop.step === step)?.hex ?? main.hex
  const polish = language === 'pl'
  return [
    {
      name: polish ? 'Fala ton w ton' : 'Tonal wave',
      why: polish
        ? 'Spokojny rytm w jednym kolorze marki, dobry jako tło.'
        : 'A calm rhythm in one brand colour, easy to use as a ground.',
      use: 'packaging',
      recipe: {
        motif: 'lines',
        layout: 'grid',
        size: 40,
        gap: 1,
        weight: 0.25,
        rotate: 0,
        organic: 0.3,
        sides: 0,
        lineShape: 'wave',
        random: false,
        seed,
        background: tone(main, 600),
        colors: [tone(main, 700)],
      },
    },
    {
      name: polish ? 'Lastriko' : 'Terrazzo',
      why: polish
        ? 'Rozsypane okruchy w kolorach marki na jasnym tle.'
        : 'Scattered chips in the brand colours on a light ground.',
      use: 'print',
      recipe: {
        motif: 'terrazzo',
        layout: 'grid',
        size: 30,
        gap: 0.8,
        weight: 0.3,
        rotate: 0,
        organic: 0.3,
        sides: 0,
        lineShape: 'straight',
        random: true,
        seed: seed + 1,
        background: tone(main, 100),
        colors: [tone(main, 300), tone(second, 300)],
      },
    },
    {
      name: polish ? 'Delikatne kropki' : 'Soft dots',
      why: polish
        ? 'Drobny, cichy deseń na opakowania i papier.'
        : 'A small, quiet repeat for packaging and paper.',
      use: 'packaging',
      recipe: {
        motif: 'dots',
        layout: 'half-drop',
        size: 20,
        gap: 1.2,
        weight: 0.3,
        rotate: 0,
        organic: 0.2,
        sides: 0,
        lineShape: 'straight',
        random: false,
        seed: seed + 2,
        background: tone(second, 100),
        colors: [tone(second, 200)],
      },
    },
  ]
}

/** Where a hand-made pattern starts. */
export function starterPatternRecipe(palette: readonly BrandColor[], seed: number): PatternRecipe | null {
  return fallbackProposals(palette, 'en', seed)[0]?.recipe ?? null
}

/** The recipe's identity: another seed or symbol draws the same pattern again. */
export function patternRecipeKey(recipe: PatternRecipe): string {
  return JSON.stringify({ ...recipe, seed: undefined, logo: undefined })
}

function sameApartFromSeed(a: PatternRecipe, b: PatternRecipe): boolean {
  return JSON.stringify({ ...a, seed: 0 }) === JSON.stringify({ ...b, seed: 0 })
}

/** The patterns that the user kept, out of the brand's own. */
export function sanitizePatternSelection(raw: unknown, ownIds: ReadonlySet<string>): string[] | null {
  if (!Array.isArray(raw)) return null
  const kept = raw.filter((id): id is string => typeof id === 'string' && ownIds.has(id))
  return [...new Set(kept)].slice(0, PATTERN_SELECTION_MAX)
}

/** Which pattern each of the two packshots shows; a single one is shown twice. */
export function patternShotAssignments(selection: readonly string[]): string[] {
  const [first, second = first] = selection
  return first && second ? [first, second] : []
}

interface PatternShotImage {
  purpose?: string | null
  patternId?: string | null
  disliked?: boolean
  status: string
  fileName: string | null
}

/** The board's packshot for each assignment, or null. `ready` asks for finished pictures only. */
export function patternShotImages<T extends PatternShotImage>(
  images: readonly T[],
  selection: readonly string[] | null,
  ready: boolean,
): (T | null)[] {
  const taken = new Set<T>()
  return patternShotAssignments(selection ?? []).map((id) => {
    const image = images.find(
      (candidate) =>
        candidate.purpose === 'pattern' &&
        candidate.patternId === id &&
        !candidate.disliked &&
        !taken.has(candidate),
    )
    if (!image) return null
    taken.add(image)
    return ready && !(image.status === 'completed' && image.fileName) ? null : image
  })
}

function readInks(raw: unknown, allowed: readonly string[], background: string | null): string[] {
  const inks = (Array.isArray(raw) ? raw : []).map((ink) => snap(ink, allowed))
  const usable = inks.filter((hex): hex is string => hex !== null && hex !== background)
  return [...new Set(usable)].slice(0, 4)
}

function text(value: unknown, max: number): string {
  return typeof value === 'string' ? value.trim().slice(0, max) : ''
}
