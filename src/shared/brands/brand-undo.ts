import type { Brand } from './brands.ts'

/**
 * What one step can replace on a brand. The style of its pictures follows their level; a logo brings back its idea and
 * its versions by itself.
 */
const FIELDS = [
  'sliders',
  'archetype',
  'typographyStyle',
  'illustrationLevel',
  'imageryNote',
  'illustrationSystem',
  'colors',
  'preferredColors',
  'fonts',
  'preferredFonts',
  'brandSummary',
  'description',
  'creativePlatform',
  'avoidList',
  'logoFileName',
  'logoSvgFileName',
] as const satisfies (keyof Brand)[]
/** They are changed one by one. */
const IN_PARTS: readonly string[] = ['sliders', 'colors']

type Fields = Partial<Pick<Brand, (typeof FIELDS)[number]>>
type Built = Partial<Pick<Brand, 'buildState'>>

/** The fields that a step has changed, as they were and as it left them. */
export interface BrandChange {
  before: Fields
  after: Fields
  /** The one that had made the brand; null where none has. */
  build: number | null
}

export function changeBetween(before: Fields, after: Fields & Built): BrandChange {
  const changed = FIELDS.filter((field) => !isSame(before[field], after[field]))
  const pick = (fields: Fields) => Object.fromEntries(changed.map((field) => [field, fields[field]]))
  return { before: pick(before), after: pick(after), build: buildOf(after) }
}

/** A brand that is built anew has nothing left of what was done to it before, even where it looks the same. */
export function isOfSameBuild({ build }: BrandChange, brand: Built): boolean {
  return build === buildOf(brand)
}

/** Another logo or a missing picture can be made for a brand that was never built here: these are no builds. */
function buildOf({ buildState }: Built): number | null {
  if (!buildState) return null
  const { paletteProposals, retryStage, startedAt } = buildState
  return paletteProposals.length > 0 || retryStage === 'identity_generating' ? startedAt : null
}

/** What the brand gets back when the step is undone: whatever somebody has changed since stays. */
export function fieldsToUndo(change: BrandChange, brand: Fields & Built): Fields {
  return isOfSameBuild(change, brand) ? fieldsBefore(change, brand) : {}
}

function fieldsBefore({ before, after }: BrandChange, brand: Fields): Fields {
  const undone = FIELDS.filter((field) => field in after).map(
    (field) => [field, undo(brand[field], before[field], after[field], IN_PARTS.includes(field))] as const,
  )
  return Object.fromEntries(undone.filter(([field, value]) => !isSame(value, brand[field])))
}

/** A later step, as if the undone one had never been: it leads back to what was there before both. */
export function withoutStep({ before, after, build }: BrandChange, undone: BrandChange): BrandChange {
  return {
    before: { ...before, ...fieldsBefore(undone, before) },
    after: { ...after, ...fieldsBefore(undone, after) },
    build,
  }
}

function undo(now: unknown, before: unknown, after: unknown, inParts = false): unknown {
  if (isSame(now, after)) return before
  const [parts = [], old = [], left = []] = [now, before, after].map((value) => Object.entries(value ?? {}))
  if (!inParts || parts.length !== old.length || parts.length !== left.length) return now
  const undone = parts.map(([key, part], index) => [key, undo(part, old[index]?.[1], left[index]?.[1])])
  return Object.assign(Array.isArray(now) ? [] : {}, Object.fromEntries(undone))
}

function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}
