/*
 * Takes a brand out as a snapshot that can travel, and builds a new brand from such a snapshot. On
 * the way out, fields that belong to this installation are removed, and the discovery state and
 * the cached style essence are added. On the way in, nothing about the shape is taken for granted:
 * the value is cut to limits, each part is read by its own sanitiser, and the brand gets a new id
 * and a free name. Patterns get new ids too, so the parts that refer to them are translated with
 * the same map.
 */
import { randomUUID } from 'node:crypto'
import { statement } from '#main/core/database/database.ts'
import { sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import {
  normalizeFontsForImport,
  normalizeIllustrationSystem,
  normalizeReferenceNames,
} from '#shared/brands/brand-fields.ts'
import {
  BRAND_SUMMARY_MAX_CHARS,
  compactBrandText,
  normalizeCreativePlatform,
} from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { PATTERN_MODES } from '#shared/brands/patterns/pattern-recipes.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import { readBrandEssenceCache } from './brand-caches.ts'
import { insertBrandRow, toJson } from './brand-columns.ts'
import { type DiscoveryState, getBrandDiscoveryState, readDiscoveryState } from './brand-completeness.ts'
import { briefColumns } from './brand-input.ts'
import { insertBrandPatterns } from './brand-patterns.ts'
import { getBrand } from './brand-store.ts'
import { logoVariantColumns } from './brand-writers.ts'
import { cutToStudioLimits } from './snapshot-limits.ts'
import {
  readSnapshotAssessment,
  readSnapshotImages,
  readSnapshotPatterns,
  readSnapshotPrompts,
  readSnapshotSelection,
  readSnapshotTime,
} from './snapshot-parts.ts'

/** A brand as it travels to another installation. What only means something here stays behind. */
export interface BrandSnapshot extends Omit<
  Brand,
  'id' | 'generationError' | 'failedOrder' | 'buildState' | 'inspiration'
> {
  /**
   * These three aren't part of a Brand. They are read separately and added on export, and the
   * import writes them back to their own columns.
   */
  discoveryState: DiscoveryState
  styleEssence: string | null
  styleEssenceHash: string | null
}

export function getBrandSnapshot(id: string): BrandSnapshot | null {
  const brand = getBrand(id)
  if (!brand) return null
  // The fields pulled out by name stay behind and the rest is copied. A field newly added to Brand
  // therefore travels too, unless it is taken out here and in the type above.
  const { id: _id, generationError: _error, failedOrder: _order, ...settled } = brand
  const { buildState: _build, inspiration: _reading, ...kept } = settled
  const cache = readBrandEssenceCache(id)
  return {
    ...kept,
    // A picture that is being drawn again travels as it was.
    moodImages: kept.moodImages?.map((image) => image.earlier ?? image) ?? null,
    discoveryState: getBrandDiscoveryState(id),
    styleEssence: cache?.essence ?? null,
    styleEssenceHash: cache?.hash ?? null,
  }
}

/**
 * A new brand from a snapshot, which may come from another version. Whatever can't be used is repaired or dropped.
 * The names of its files are trusted. Belongs inside the transaction of the whole import.
 */
export function insertBrandFromSnapshot(
  snapshot: unknown,
  { nameSuffix = '' }: { nameSuffix?: string } = {},
): Brand {
  // Cut before anything is read, so the steps below work on the limited value. Something that
  // isn't a record becomes an empty one and then fails for want of a name.
  const cut = cutToStudioLimits(snapshot)
  const given = isRecord(cut) ? cut : {}
  const name = trimmedText(given['name'])
  if (!name) throw failure('errors.pack.noBrandName')
  const id = randomUUID()
  const colors = sanitizeBrandColors(given['colors'])
  // Has to come before the pictures and the selection, which need newIds to point at the patterns
  // under their new ids.
  const { patterns, newIds } = readSnapshotPatterns(given['patterns'], id, colors)
  const moodImages = readSnapshotImages(given['moodImages'], newIds)
  const description = trimmedText(given['description'])
  const { brandSummary } = given
  // Decides the status only when the snapshot brings none that can be kept. A snapshot marked
  // 'generating' with one usable colour arrives as 'done'; without colours, pictures and
  // description it arrives as 'draft'.
  const hasResult = colors.length > 0 || moodImages.length > 0 || description !== null
  const now = Date.now()
  // The given fields are spread into the brief first, so the free name, the file names and the
  // checked scores replace the raw values. Without a suffix, trim removes the blank that the
  // template leaves behind the name.
  insertBrandRow({
    id,
    ...briefColumns({
      ...given,
      name: uniqueBrandName(`${name} ${nameSuffix}`.trim()),
      productFileNames: productFileNames(given['productShots']),
      archetypeScores: hasOnlyRecords(given['archetypeScores']) ? given['archetypeScores'] : undefined,
    }),
    pattern_mode: PATTERN_MODES.find((mode) => mode === given['patternMode']) ?? null,
    logo_idea: trimmedText(given['logoIdea']),
    logo_summary: trimmedText(given['logoSummary']),
    ...logoVariantColumns(given['logoVariants']),
    language: trimmedText(given['language']),
    illustration_system: toJson(normalizeIllustrationSystem(given['illustrationSystem'])),
    creative_platform: toJson(normalizeCreativePlatform(given['creativePlatform'])),
    colors: JSON.stringify(colors),
    fonts: JSON.stringify(normalizeFontsForImport(given['fonts'])),
    description,
    brand_summary:
      typeof brandSummary === 'string' ? compactBrandText(brandSummary, BRAND_SUMMARY_MAX_CHARS) : null,
    brand_context: trimmedText(given['brandContext']),
    style_essence: trimmedText(given['styleEssence']),
    style_essence_hash: trimmedText(given['styleEssenceHash']),
    mood_images: JSON.stringify(moodImages),
    image_prompts: JSON.stringify(readSnapshotPrompts(given['imagePrompts'])),
    pattern_selection: toJson(readSnapshotSelection(given['patternSelection'], newIds)),
    pattern_assessment: toJson(readSnapshotAssessment(given['patternAssessment'], now)),
    discovery_state: JSON.stringify(
      readDiscoveryState(isRecord(given['discoveryState']) ? given['discoveryState'] : null),
    ),
    status: settledStatus(given['status']) ?? (hasResult ? 'done' : 'draft'),
    created_at: readSnapshotTime(given['createdAt'], now),
    updated_at: now,
  })
  // The patterns carry the new brand's id, so the brand row is written before them.
  insertBrandPatterns(patterns)
  // Read back from the database, so the caller gets the brand as any later reading will show it.
  const brand = getBrand(id)
  if (!brand) throw new Error('Failed to import brand.')
  return brand
}

/** The name itself, or the first free one with a number behind it. */
export function uniqueBrandName(base: string): string {
  const isTaken = (name: string) => statement('SELECT 1 FROM brands WHERE name = ?').get(name) !== undefined
  if (!isTaken(base)) return base
  // Counting starts at 2, as the bare name is the first: with 'Studio' and 'Studio 2' taken, the
  // result is 'Studio 3'. If everything up to 999 is taken, the current time is put behind the
  // name without another lookup.
  for (let number = 2; number <= 999; number++) {
    const name = `${base} ${number}`
    if (!isTaken(name)) return name
  }
  return `${base} ${Date.now()}`
}

/** Nothing is running on a brand that has just arrived. */
function settledStatus(value: unknown): string | null {
  // A busy status such as 'generating' gives null, and the caller then chooses by what the
  // snapshot contains.
  return ['done', 'draft', 'error'].find((status) => status === trimmedText(value)) ?? null
}

/**
 * An empty list passes. A single entry that isn't a record rejects the whole list, instead of
 * being dropped from it.
 */
function hasOnlyRecords(value: unknown): boolean {
  return Array.isArray(value) && value.every(isRecord)
}

function productFileNames(shots: unknown): string[] {
  // A shot that isn't a record leaves false in its place, so the normaliser receives unchecked
  // values and not just texts.
  const names = (Array.isArray(shots) ? shots : []).map((shot) => isRecord(shot) && shot['fileName'])
  return normalizeReferenceNames(names)
}
