/*
 * Works out what a brand still lacks before it can be built, and what is there but thin. The three
 * flags of the interview lie as JSON in `discovery_state`: marking a part rewrites that column,
 * and the completeness check reads it again beside the brand itself. Missing entries hold the
 * build back, while thin ones are only advice.
 */
import { statement } from '#main/core/database/database.ts'
import { type BrandSliders } from '#shared/brands/brand-archetypes.ts'
import { BRAND_MIN_DESCRIPTION_LEN, isDefaultBrandName } from '#shared/brands/brand-text.ts'
import { type Brand, inspirationNeedsReview } from '#shared/brands/brands.ts'
import { parseRecordOrNull } from '#shared/records.ts'
import { writeBrandRow } from './brand-columns.ts'
import { getBrand } from './brand-store.ts'

/** The parts of an assistant's interview that are saved. */
export interface DiscoveryState {
  brief: boolean
  personality: boolean
  direction: boolean
}

export interface BrandCompleteness {
  parts: DiscoveryState
  /** What keeps the brand from being built. */
  missing: string[]
  /** What is there, but would make a better brand with more. */
  thin: string[]
  ready: boolean
}

/** A description up to this length is rather a summary. */
const THIN_DESCRIPTION_LEN = 700
/** How far from the middle a slider still says nothing. */
const NEUTRAL_RANGE = 8

export function getBrandDiscoveryState(id: string): DiscoveryState {
  const row = statement('SELECT discovery_state FROM brands WHERE id = ?').get(id)
  return readDiscoveryState(parseRecordOrNull(row?.['discovery_state']))
}

/**
 * Only a stored `true` counts. A null record, an absent key, 1 or the text "true" all read as not
 * saved, so the result has its three flags whatever the column held.
 */
export function readDiscoveryState(stored: Record<string, unknown> | null): DiscoveryState {
  return {
    brief: stored?.['brief'] === true,
    personality: stored?.['personality'] === true,
    direction: stored?.['direction'] === true,
  }
}

export function markBrandDiscoveryPart(id: string, part: keyof DiscoveryState): DiscoveryState {
  // The flags already set are read back and kept, because the column is written as a whole.
  // Nothing is awaited between reading and writing, so no other call in this process can slip in
  // and lose its flag.
  const state = { ...getBrandDiscoveryState(id), [part]: true }
  writeBrandRow(id, { discovery_state: JSON.stringify(state), updated_at: Date.now() })
  return state
}

/** What an assistant still has to ask its user; null when there is no such brand. */
export function computeBrandCompleteness(id: string): BrandCompleteness | null {
  const brand = getBrand(id)
  if (!brand) return null
  const parts = getBrandDiscoveryState(id)
  const missing = missingParts(brand, parts)
  // Thin entries have no say in `ready`.
  return { parts, missing, thin: thinParts(brand, parts), ready: missing.length === 0 }
}

function missingParts(brand: Brand, parts: DiscoveryState): string[] {
  // Gathered first, so that all gaps of the brief become one entry. With only the industry empty
  // and the brief unsaved, it reads "Brief needs: industry, save the brief."
  const needs = texts(
    isDefaultBrandName(brand.name) && 'a real brand name (not the default "Untitled brand")',
    brand.companyDescription.trim().length < BRAND_MIN_DESCRIPTION_LEN &&
      'a fuller company description (at least 500 characters)',
    !brand.industry.trim() && 'industry',
    !brand.targetAudience.trim() && 'target audience',
    !parts.brief && 'save the brief',
  )
  return texts(
    needs.length > 0 && `Brief needs: ${needs.join(', ')}.`,
    !parts.personality && 'Personality: set the six personality sliders.',
    !parts.direction && 'Direction: set the typography style (and confirm the archetype).',
    inspirationNeedsReview(brand) &&
      'Inspiration: the app has read the reference images as a style, and the user approves it in the app (Brief step, "Next"). You cannot do it for them: tell them to.',
  )
}

function thinParts(brand: Brand, parts: DiscoveryState): string[] {
  const length = brand.companyDescription.trim().length
  // A shorter description is already reported as missing, so the two lists never both complain
  // about its length. From 700 characters on, nothing is said.
  return texts(
    length >= BRAND_MIN_DESCRIPTION_LEN &&
      length < THIN_DESCRIPTION_LEN &&
      `The company description is ${length} characters of the 2000 available, which is a summary rather than a brief. Somebody reading it should be able to understand the business: what they concretely sell, who has the problem it solves, what makes them different from the obvious competitor, how they want to come across and what they refuse to look like, and whatever is specific to them — a story, a phrase they use with customers, something about their industry that annoys them. Save the brief again with the parts the conversation already gave you, and go back for the ones it did not. Leave it only if the user genuinely said this little.`,
    !brand.language?.trim() &&
      'No conversation language was passed, so the app has to guess it from the description.',
    !brand.avoidList.trim() &&
      'Nothing to avoid was captured. Asking what they do NOT want to look like is usually the fastest way to a direction.',
    parts.personality &&
      isNeutral(brand.sliders) &&
      'Every personality slider sits near the middle, which gives the brand no character to express. Commit to a position.',
  )
}

function isNeutral(sliders: BrandSliders): boolean {
  // One slider outside 42 to 58 is enough for a character: 58 is 8 from the middle and still
  // neutral, 59 is not.
  return Object.values(sliders).every((value) => Math.abs(value - 50) <= NEUTRAL_RANGE)
}

function texts(...candidates: (string | false)[]): string[] {
  // A condition that doesn't hold leaves `false` in its place, which is dropped here; the order of
  // the rest stays.
  return candidates.filter((text) => text !== false)
}
