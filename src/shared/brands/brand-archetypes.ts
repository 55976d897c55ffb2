/*
 * Turns six personality sliders into a ranked blend of brand archetypes, and holds the typography
 * and imagery choices that go with them. Scoring runs one way: raw sliders are brought into 0 to
 * 100, the distance to each archetype's vector becomes a fit, and the fits become shares that add
 * up to one before rounding. Axes and vectors are matched by position alone, so moving an axis
 * means moving that number in each vector too. Imagery is separate from scoring and translates
 * between a style and a drawn level from 0 to 100.
 */
import { isRecord } from '../records.ts'

/** The sliders of a brand's personality. Their order is also that of every archetype's vector. */
export const BRAND_AXES = [
  {
    key: 'traditionInnovation',
    minLabel: 'Traditional',
    maxLabel: 'Innovative',
    hint: 'Heritage and the proven vs. disruption and the new',
  },
  {
    key: 'playfulSerious',
    minLabel: 'Playful',
    maxLabel: 'Serious',
    hint: 'Light, witty and fun vs. earnest, measured and weighty',
  },
  {
    key: 'approachableExclusive',
    minLabel: 'Approachable',
    maxLabel: 'Exclusive',
    hint: 'For everyone, friendly vs. premium, elite, aspirational',
  },
  {
    key: 'calmBold',
    minLabel: 'Understated',
    maxLabel: 'Bold',
    hint: 'Quiet, subtle, restrained vs. loud, expressive, high-energy',
  },
  {
    key: 'communityIndividual',
    minLabel: 'Community',
    maxLabel: 'Individual',
    hint: 'Belonging and togetherness vs. independence and self-expression',
  },
  {
    key: 'groundedVisionary',
    minLabel: 'Grounded',
    maxLabel: 'Visionary',
    hint: 'Practical, real, down-to-earth vs. idealistic, imaginative, future-facing',
  },
] as const

/**
 * Derived from the literal keys, so a new axis makes the compiler ask for it in `NEUTRAL_SLIDERS`
 * and `AXIS_WEIGHTS`. It doesn't ask for the extra number in the vectors.
 */
export type BrandAxisKey = (typeof BRAND_AXES)[number]['key']

/** 0 is the axis's `minLabel`, 100 its `maxLabel`, 50 neutral. */
export type BrandSliders = Record<BrandAxisKey, number>

const NEUTRAL = 50

/**
 * Shared by every caller, so `normalizeSliders` spreads it into a new object before writing to it.
 */
export const NEUTRAL_SLIDERS: Readonly<BrandSliders> = {
  traditionInnovation: NEUTRAL,
  playfulSerious: NEUTRAL,
  approachableExclusive: NEUTRAL,
  calmBold: NEUTRAL,
  communityIndividual: NEUTRAL,
  groundedVisionary: NEUTRAL,
}

export type ArchetypeDesire = 'freedom' | 'ego' | 'social' | 'order'

export interface BrandArchetype {
  key: string
  name: string
  desire: ArchetypeDesire
  backendId: number
  tagline: string
  traits: string
  /** Where the archetype sits on each axis. */
  vector: readonly number[]
}

/** The order breaks ties in scoring. */
export const BRAND_ARCHETYPES: readonly BrandArchetype[] = [
  archetype(
    1,
    'innocent',
    'Innocent',
    'freedom',
    'Pure, optimistic, honest',
    'pure, optimistic, wholesome, honest, simple, hopeful',
    [25, 35, 20, 20, 35, 60],
  ),
  archetype(
    2,
    'sage',
    'Sage',
    'freedom',
    'Wise, truthful, analytical',
    'wise, knowledgeable, analytical, truthful, considered, expert',
    [55, 85, 55, 25, 70, 60],
  ),
  archetype(
    3,
    'explorer',
    'Explorer',
    'freedom',
    'Free, adventurous, pioneering',
    'adventurous, free-spirited, pioneering, rugged, independent, curious',
    [80, 40, 40, 65, 95, 65],
  ),
  archetype(
    4,
    'outlaw',
    'Outlaw',
    'ego',
    'Rebellious, disruptive, raw',
    'rebellious, disruptive, edgy, wild, unapologetic, revolutionary',
    [95, 45, 50, 100, 80, 50],
  ),
  archetype(
    5,
    'magician',
    'Magician',
    'ego',
    'Transformative, visionary, mystical',
    'transformative, visionary, mystical, imaginative, charismatic',
    [75, 60, 80, 60, 45, 100],
  ),
  archetype(
    6,
    'hero',
    'Hero',
    'ego',
    'Bold, courageous, driven',
    'courageous, determined, bold, high-performing, triumphant, disciplined',
    [60, 75, 55, 95, 75, 45],
  ),
  archetype(
    7,
    'lover',
    'Lover',
    'social',
    'Sensual, intimate, elegant',
    'sensual, intimate, passionate, elegant, warm, indulgent',
    [45, 30, 80, 65, 20, 65],
  ),
  archetype(
    8,
    'jester',
    'Jester',
    'social',
    'Playful, witty, joyful',
    'playful, witty, joyful, irreverent, spontaneous, fun',
    [65, 5, 25, 80, 25, 40],
  ),
  archetype(
    9,
    'everyman',
    'Everyman',
    'social',
    'Down-to-earth, relatable, honest',
    'down-to-earth, relatable, friendly, unpretentious, dependable, inclusive',
    [35, 40, 10, 30, 15, 25],
  ),
  archetype(
    10,
    'caregiver',
    'Caregiver',
    'order',
    'Nurturing, warm, protective',
    'nurturing, caring, warm, protective, generous, reassuring',
    [25, 65, 30, 25, 5, 55],
  ),
  archetype(
    11,
    'ruler',
    'Ruler',
    'order',
    'Authoritative, refined, commanding',
    'authoritative, refined, commanding, prestigious, structured, exclusive',
    [40, 90, 100, 55, 55, 45],
  ),
  archetype(
    12,
    'creator',
    'Creator',
    'order',
    'Imaginative, expressive, crafted',
    'imaginative, creative, expressive, artistic, meticulous, original',
    [80, 45, 55, 55, 80, 70],
  ),
]

/**
 * Keyed by plain string, so a lookup with an unknown key gives undefined. If two rows had the same
 * key, the later one would win.
 */
export const BRAND_ARCHETYPES_BY_KEY: ReadonlyMap<string, BrandArchetype> = new Map(
  BRAND_ARCHETYPES.map((row) => [row.key, row]),
)

export interface ArchetypeScore {
  key: string
  name: string
  desire: ArchetypeDesire
  /** The share of the blend, 0 to 1. */
  weight: number
  /** Rounded one by one, so the twelve need not add up to 100. */
  percent: number
  /** 1 is the archetype's own vector. */
  fit: number
}

export interface ArchetypeScoring {
  primary: string
  ranked: ArchetypeScore[]
  top3: ArchetypeScore[]
}

/**
 * A higher weight makes a gap on that axis cost more. `LARGEST_DISTANCE` is computed from the same
 * weights, so fits stay between 0 and 1 when a weight changes, as long as none is negative and at
 * least one is above zero.
 */
const AXIS_WEIGHTS: Readonly<BrandSliders> = {
  traditionInnovation: 1,
  playfulSerious: 1,
  approachableExclusive: 1,
  calmBold: 1,
  communityIndividual: 1,
  groundedVisionary: 1,
}
const SOFTMAX_SHARPNESS = 2.5
/**
 * The distance between two opposite corners of the slider space. With six weights of 1 it is the
 * square root of 60000, about 244.9.
 */
const LARGEST_DISTANCE = Math.sqrt(
  BRAND_AXES.reduce((sum, { key }) => sum + AXIS_WEIGHTS[key] * 100 * 100, 0),
)

/** Ranks the archetypes by their distance from the sliders, softened into shares of one blend. */
export function scoreArchetypes(sliders: unknown): ArchetypeScoring {
  const position = normalizeSliders(sliders)
  const fits = BRAND_ARCHETYPES.map((row) => archetypeFit(position, row))
  const best = Math.max(...fits)
  // Subtracting the best fit leaves the shares unchanged and makes the strongest pull exactly 1,
  // so the total can't be zero while there are archetypes. The exponent is 25 times the gap: an
  // archetype 0.1 behind the best pulls about 0.08 as hard, one 0.02 behind about 0.61.
  const pulls = fits.map((fit) => Math.exp((fit - best) * SOFTMAX_SHARPNESS * 10))
  const total = pulls.reduce((sum, pull) => sum + pull, 0) || 1
  const ranked = BRAND_ARCHETYPES.map(({ key, name, desire }, index) => {
    const weight = (pulls[index] ?? 0) / total
    const fit = Math.round((fits[index] ?? 0) * 1000) / 1000
    return { key, name, desire, weight, percent: Math.round(weight * 100), fit }
  }).toSorted((a, b) => b.weight - a.weight)
  return { primary: ranked[0]?.key ?? 'innocent', ranked, top3: ranked.slice(0, 3) }
}

/** Only real numbers count: a text, null or a boolean leaves its axis neutral. */
export function normalizeSliders(input: unknown): BrandSliders {
  const sliders = { ...NEUTRAL_SLIDERS }
  if (!isRecord(input)) return sliders
  for (const { key } of BRAND_AXES) {
    const value = input[key]
    // Out of range numbers are pulled to the nearest end, so 130 becomes 100 and -5 becomes 0. NaN
    // and the infinities become 50 instead, because clamping would let NaN through and spoil every
    // fit.
    if (typeof value === 'number') sliders[key] = Number.isFinite(value) ? clampPercent(value) : NEUTRAL
  }
  return sliders
}

/**
 * Expects normalised sliders. A vector that is too short counts as neutral on the axes it lacks,
 * and surplus numbers are ignored.
 */
function archetypeFit(sliders: BrandSliders, { vector }: BrandArchetype): number {
  const squared = BRAND_AXES.reduce((sum, { key }, index) => {
    // The sign vanishes in the square, so only the size of a gap counts: 50 against 100 adds 2500,
    // just as 50 against 0 would.
    const apart = sliders[key] - (vector[index] ?? NEUTRAL)
    return sum + AXIS_WEIGHTS[key] * apart * apart
  }, 0)
  return 1 - Math.sqrt(squared) / LARGEST_DISTANCE
}

export const TYPOGRAPHY_STYLES = [
  {
    value: 'classic',
    label: 'Classic',
    hint: 'Elegant serif, timeless authority',
    sampleFont: 'Playfair Display',
    sampleFallback: 'serif',
  },
  {
    value: 'modern',
    label: 'Modern',
    hint: 'Clean, neutral sans, contemporary and functional',
    sampleFont: 'Poppins',
    sampleFallback: 'sans-serif',
  },
  {
    value: 'expressive',
    label: 'Expressive',
    hint: 'Distinctive display, high personality',
    sampleFont: 'Abril Fatface',
    sampleFallback: 'serif',
  },
] as const

export type TypographyStyle = (typeof TYPOGRAPHY_STYLES)[number]['value']

export const IMAGERY_STYLES = [
  { value: 'photographic', icon: 'i-ph-camera' },
  { value: 'mixed', icon: 'i-ph-images' },
  { value: 'illustrated', icon: 'i-ph-pencil-line' },
] as const

export type ImageryStyle = (typeof IMAGERY_STYLES)[number]['value']

export const DEFAULT_IMAGERY_STYLE: ImageryStyle = 'photographic'
export const DEFAULT_ILLUSTRATION_LEVEL = 0

/** How far a brand's imagery is drawn: 0 is photography only, 100 illustration-led. */
export function illustrationLevelForImageryStyle(style: unknown): number {
  if (style === 'illustrated') return 100
  return style === 'mixed' ? 30 : 0
}

export function imageryStyleForIllustrationLevel(level: unknown): ImageryStyle {
  const normal = normalizeIllustrationLevel(level)
  // The level is already a whole number here, so 5.4 is still photographic while 5.5 rounds to 6
  // and is mixed. Likewise 74.5 rounds to 75 and is illustrated.
  if (normal <= 5) return 'photographic'
  return normal >= 75 ? 'illustrated' : 'mixed'
}

export function normalizeIllustrationLevel(raw: unknown, fallback = DEFAULT_ILLUSTRATION_LEVEL): number {
  // Blank text, null and booleans are refused before the conversion, because `Number` would turn
  // them into 0 or 1 and the fallback would never apply.
  const readable = typeof raw === 'number' || (typeof raw === 'string' && raw.trim() !== '')
  const value = readable ? Number(raw) : Number.NaN
  // The fallback is rounded and clamped as well, but it must be a finite number itself.
  return clampPercent(Math.round(Number.isFinite(value) ? value : fallback))
}

/**
 * NaN passes through unchanged, so callers check for finite values first.
 */
function clampPercent(value: number): number {
  return Math.min(100, Math.max(0, value))
}

/**
 * Must stay a function declaration: the table above calls it while the module loads, which works
 * only because declarations are hoisted.
 */
function archetype(
  backendId: number,
  key: string,
  name: string,
  desire: ArchetypeDesire,
  tagline: string,
  traits: string,
  vector: readonly number[],
): BrandArchetype {
  return { key, name, desire, backendId, tagline, traits, vector }
}
