/*
 * Turns the untyped parts of a brand snapshot into typed values: patterns, mood images, image
 * prompts, the pattern selection, the assessment and times. Unusable input is dropped or replaced
 * by a default. readSnapshotPatterns has to run before the images and the selection are read,
 * because it gives each accepted pattern a new id and returns the map from old ids to new ones.
 * The other two need that map to point at the imported patterns.
 */
import { randomUUID } from 'node:crypto'
import type { BrandColor } from '#shared/brands/brand-colors.ts'
import { isDepartmentCode } from '#shared/brands/brand-departments.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import { PATTERN_VERDICTS, type PatternAssessment } from '#shared/brands/patterns/pattern-proposals.ts'
import {
  type BrandPattern,
  PATTERN_GENERATOR_VERSION,
  PATTERN_USES,
  patternAllowedHexes,
  sanitizeEditedRecipe,
} from '#shared/brands/patterns/pattern-recipes.ts'
import { PATTERN_SELECTION_MAX } from '#shared/brands/patterns/pattern-selection.ts'
import { failureSentence } from '#shared/failures.ts'
import { isRecord, oneOf, trimmedText } from '#shared/records.ts'

const PATTERN_ENTRIES_READ = 60
/** A board grows with each order. Packs hold no more files than this. */
const MOOD_IMAGES_MAX = 2000
const IMAGE_PROMPTS_MAX = 10

type NewPattern = Omit<BrandPattern, 'createdAt'>

/** The new id of each imported pattern, by the one that it had. */
type NewIds = ReadonlyMap<string, string>

export function readSnapshotPatterns(
  value: unknown,
  brandId: string,
  palette: readonly BrandColor[],
): { patterns: NewPattern[]; newIds: NewIds } {
  const allowed = patternAllowedHexes(palette)
  const newIds = new Map<string, string>()
  const patterns: NewPattern[] = []
  for (const entry of records(value, PATTERN_ENTRIES_READ)) {
    const oldId = trimmedText(entry['id'])
    const recipe = sanitizeEditedRecipe(entry['recipe'], allowed, 1)
    // Without a usable id or recipe the entry is left out. Of entries with the same id the first
    // usable one wins; one with a bad recipe doesn't reserve its id, as the map is filled only
    // below.
    if (!oldId || !recipe || newIds.has(oldId)) continue
    const id = randomUUID()
    newIds.set(oldId, id)
    const { generatorVersion } = entry
    patterns.push({
      id,
      brandId,
      parentId: trimmedText(entry['parentId']),
      source: entry['source'] === 'edit' ? 'edit' : 'ai',
      name: text(entry['name']).slice(0, 60) || 'Pattern',
      why: text(entry['why']).slice(0, 240),
      use: oneOf(entry['use'], PATTERN_USES, 'print'),
      recipe,
      generatorVersion: Number.isSafeInteger(generatorVersion)
        ? Number(generatorVersion)
        : PATTERN_GENERATOR_VERSION,
    })
  }
  // A second pass, because a pattern may stand before its parent in the list, when the parent has
  // no new id yet. A parent that was left out becomes null.
  const withParents = patterns.map((pattern) => ({
    ...pattern,
    parentId: newIds.get(pattern.parentId ?? '') ?? null,
  }))
  return { patterns: withParents, newIds }
}

export function readSnapshotImages(value: unknown, newPatternIds: NewIds): MoodImage[] {
  const images = new Map<string, MoodImage>()
  for (const entry of records(value)) {
    const image = readImage(entry, newPatternIds)
    // The first image with an id wins. The limit applies after this, so duplicates don't count
    // towards it.
    if (!images.has(image.id)) images.set(image.id, image)
  }
  return [...images.values()].slice(0, MOOD_IMAGES_MAX)
}

function readImage(entry: Record<string, unknown>, newPatternIds: NewIds): MoodImage {
  const fileName = trimmedText(entry['fileName'])
  const kind = (['clean', 'applied', 'identity'] as const).find((known) => known === entry['kind'])
  const { department, slot } = entry
  const given = (name: keyof MoodImage) => {
    const value = trimmedText(entry[name])
    return value ? { [name]: value } : {}
  }
  // The status follows from the file name alone, whatever the entry claims. Flags count only when
  // they are exactly true, and a slot only as a whole number above zero: 3 is kept, while 0, 2.5
  // and '3' are dropped.
  return {
    id: trimmedText(entry['id']) ?? randomUUID(),
    model: text(entry['model']),
    modelLabel: text(entry['modelLabel']),
    title: text(entry['title']),
    prompt: text(entry['prompt']),
    status: fileName ? 'completed' : 'failed',
    fileName,
    error: fileName ? null : (trimmedText(entry['error']) ?? failureSentence('errors.pack.pictureAbsent')),
    ...(kind && { kind }),
    ...given('aspect'),
    ...(entry['useLogo'] === true && { useLogo: true }),
    ...(entry['hero'] === true && { hero: true }),
    ...(entry['disliked'] === true && { disliked: true }),
    ...given('productFileName'),
    ...(isDepartmentCode(department) && { department }),
    ...given('type'),
    ...(Number.isInteger(slot) && Number(slot) > 0 && { slot: Number(slot) }),
    ...(entry['purpose'] === 'pattern' && {
      purpose: 'pattern',
      ...newPatternId(entry['patternId'], newPatternIds),
      ...given('objectId'),
      ...given('patternReferenceFileName'),
    }),
  }
}

/**
 * An image whose pattern wasn't imported loses the link rather than keep the old id. A blank id
 * never matches, as the map holds none.
 */
function newPatternId(value: unknown, newIds: NewIds): Pick<MoodImage, 'patternId'> {
  const patternId = newIds.get(text(value))
  return patternId ? { patternId } : {}
}

export function readSnapshotPrompts(value: unknown): NonNullable<Brand['imagePrompts']> {
  return records(value)
    .map((entry) => ({ title: text(entry['title']), prompt: text(entry['prompt']) }))
    .filter(({ prompt }) => prompt !== '')
    .slice(0, IMAGE_PROMPTS_MAX)
}

/** Null when the user had not chosen yet. */
export function readSnapshotSelection(value: unknown, newIds: NewIds): string[] | null {
  if (!Array.isArray(value)) return null
  // Ids without an imported pattern fall out before the cut, and the order stays. If none is left
  // the result is an empty list, which differs from null.
  return value.flatMap((oldId) => newIds.get(String(oldId)) ?? []).slice(0, PATTERN_SELECTION_MAX)
}

export function readSnapshotAssessment(value: unknown, now: number): PatternAssessment | null {
  if (!isRecord(value)) return null
  const verdict = PATTERN_VERDICTS.find((known) => known === value['verdict'])
  if (!verdict) return null
  return {
    verdict,
    reason: text(value['reason']).slice(0, 300),
    createdAt: readSnapshotTime(value['createdAt'], now),
  }
}

/** Beyond it no date exists, and the database can't give the number back. */
const LATEST_TIME = 8.64e15

export function readSnapshotTime(value: unknown, now: number): number {
  // Number would turn null and '' into 0, a date in 1970, so both become NaN. NaN fails the
  // comparison below and gives now, as does 9e15; '1700000000000' is accepted.
  const time = value == null || value === '' ? Number.NaN : Number(value)
  return Math.abs(time) <= LATEST_TIME ? time : now
}

function records(value: unknown, entriesRead?: number): Record<string, unknown>[] {
  // The cut comes before the filter: with a limit of 60, ten entries that aren't records among the
  // first 60 leave 50. Without a limit, slice reads the whole list.
  return (Array.isArray(value) ? value.slice(0, entriesRead) : []).filter(isRecord)
}

function text(value: unknown): string {
  return trimmedText(value) ?? ''
}
