/** What kind of business a brand is, as far as its pictures go. */
export const BRAND_WORLD_KEYS = [
  'packaged_product',
  'worn_product',
  'object_product',
  'food_drink',
  'place',
  'people_service',
  'field_service',
  'digital_product',
  'personal_brand',
  'culture_community',
  'industrial_trade',
] as const

export const HOW_USED = [
  'worn',
  'held',
  'consumed',
  'used_in_space',
  'on_screen',
  'experienced_in_place',
  'none',
] as const

/** In rising presence: levels are compared by this order. */
export const PEOPLE_LEVEL = ['none', 'hands', 'supporting', 'hero'] as const

export const IDENTITY_CARRIER = [
  'type',
  'packaging',
  'motif',
  'environment',
  'character',
  'photography',
] as const

export const REALISM = ['documentary', 'editorial', 'studio'] as const
export const VISUAL_WORLD = ['figurative', 'abstract', 'mixed'] as const

/** The desks of the image board. The order is the last tie-break of every ordering; Q is the wild card. */
export const DEPARTMENT_CODES = [
  'A',
  'B',
  'C',
  'D',
  'E',
  'F',
  'G',
  'H',
  'I',
  'J',
  'K',
  'L',
  'M',
  'N',
  'O',
  'P',
  'R',
  'Q',
] as const

/** The departments by what they make. */
export const DESK = {
  wordmark: 'A',
  packaging: 'B',
  pattern: 'C',
  signage: 'D',
  print: 'E',
  digital: 'F',
  merchandise: 'G',
  illustration: 'H',
  packshot: 'I',
  worn: 'J',
  inUse: 'K',
  people: 'L',
  place: 'M',
  craft: 'N',
  material: 'O',
  overlay: 'P',
  abstract: 'R',
  wildCard: 'Q',
} as const satisfies Record<string, DepartmentCode>

export type BrandWorldKey = (typeof BRAND_WORLD_KEYS)[number]
export type DepartmentCode = (typeof DEPARTMENT_CODES)[number]
export type HowUsed = (typeof HOW_USED)[number]
export type PeopleLevel = (typeof PEOPLE_LEVEL)[number]
export type IdentityCarrier = (typeof IDENTITY_CARRIER)[number]
export type Realism = (typeof REALISM)[number]
export type VisualWorld = (typeof VISUAL_WORLD)[number]

/** The value of each question when its answer is missing or unusable. */
export const AXIS_DEFAULTS = {
  world: 'people_service',
  howUsed: 'none',
  peopleLevel: 'supporting',
  identityCarrier: 'type',
  realism: 'editorial',
  visualWorld: 'figurative',
} as const satisfies Partial<BrandClassification>

/** The reading of a brand. It is kept inside its board plan, so the names are a stored format. */
export interface BrandClassification {
  world: BrandWorldKey
  /** A second world that blends in. */
  secondaryWorld: BrandWorldKey | null
  worldProbabilities: Partial<Record<BrandWorldKey, number>>
  /** How a customer meets the main offer. */
  howUsed: HowUsed
  peopleLevel: PeopleLevel
  peopleConfidence: number
  identityCarrier: IdentityCarrier
  realism: Realism
  visualWorld: VisualWorld
  showsChildren: boolean
  typeHeroAllowed: boolean
  isPersonalBrand: boolean
  localFlavour: boolean
  hasDigitalTouchpoint: boolean
  showsAnimals: boolean
  productIsPackaging: boolean
  /** Of each product photo whose question was answered, by file name. */
  productUsage: Partial<Record<string, HowUsed>>
  /** Relevance from 0 to 3. */
  departmentScores: Partial<Record<DepartmentCode, number>>
  /** The questions whose answer was missing or unusable. */
  defaulted: string[]
  patternObjects?: string[]
}

/** What the planner knows about a brand besides its classification. */
export interface PlanFacts {
  medium: 'photographic' | 'hybrid' | 'illustration-led'
  hasLogo: boolean
  /** A slot's `product` counts these from 1. */
  products: { fileName: string }[]
  /** The brand has decided about patterns itself, so the planner adds none. */
  ownPatterns: boolean
}

/** A user's written wish for more pictures, as the planner reads it. */
export interface BoardRequest {
  text: string
  /** Relevance from 0 to 3; missing means not asked. */
  scores: Partial<Record<DepartmentCode, number>>
  wantsLogo: boolean
}

export type BoardSlotKind = 'identity' | 'applied' | 'clean' | 'product'

export interface BoardSlot {
  /** From 1, in board order. */
  slot: number
  department: DepartmentCode
  kind: BoardSlotKind
  aspect: string
  hero: boolean
  useLogoAllowed: boolean
  /** 0, or the number of the product photo that the picture shows. */
  product: number
  people: 'none' | 'hands' | 'full'
  textRisk: boolean
  /** Cautions for whoever makes the picture. */
  flags: string[]
}

export interface BoardPlan {
  version: 1
  /** `fallback` when it was planned without a classification. */
  source: 'tobrin' | 'fallback'
  purpose: 'build' | 'more' | 'request'
  request: string | null
  decidedAt: number
  classification: BrandClassification | null
  slots: BoardSlot[]
  /** The record of the decision calls behind the plan. */
  decision: string | null
  wantsLogo: boolean
  briefKey?: string
  patternObjects?: string[]
}
