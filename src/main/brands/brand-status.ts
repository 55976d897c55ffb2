import { broadcast } from '#main/core/broadcast.ts'
import { statement } from '#main/core/database/database.ts'
import { requestErrorRecovery } from '#main/core/error-recovery.ts'
import { type BrandColor, normalizePreferredColors } from '#shared/brands/brand-colors.ts'
import { type IllustrationSystem, normalizeIllustrationSystem } from '#shared/brands/brand-fields.ts'
import type { FontSet } from '#shared/brands/brand-fonts.ts'
import {
  BRAND_SUMMARY_MAX_CHARS,
  compactBrandText,
  type CreativePlatform,
  normalizeCreativePlatform,
} from '#shared/brands/brand-text.ts'
import {
  type Brand,
  type BrandBuildState,
  type BrandStatus,
  BUSY_STATUSES,
  type MoodImage,
} from '#shared/brands/brands.ts'
import { parseRecordOrNull } from '#shared/records.ts'
import { parseMoodImages, toJson, writeBrandRow } from './brand-columns.ts'

const ALL_IMAGES_FAILED = 'All moodboard images failed to generate.'

let silent = false

/** For the repair at the start: no window shall hear of brands that an earlier run left busy. */
export function withoutBrandSettledBroadcast<T>(work: () => T): T {
  silent = true
  try {
    return work()
  } finally {
    silent = false
  }
}

/** Windows are told when work on the brand has ended, and only then. */
export function setBrandStatus(id: string, status: BrandStatus, error: string | null = null): void {
  if (status === 'error') requestErrorRecovery()
  const row = statement('SELECT name, status FROM brands WHERE id = ?').get(id)
  if (!row) return
  const at = Date.now()
  writeBrandRow(id, { status, generation_error: error, updated_at: at })
  const wasBusy = BUSY_STATUSES.some((busy) => busy === row['status'])
  if (!silent && wasBusy && (status === 'done' || status === 'error')) {
    broadcast('brand:settled', { id, name: String(row['name']), status, error, at })
  }
}

/** Once no picture of the board is being drawn any more, the board decides how the brand ends. */
export function finalizeBrandStatus(id: string): void {
  const row = statement('SELECT mood_images FROM brands WHERE id = ?').get(id)
  if (!row) return
  const board = parseMoodImages(row['mood_images'])
  if (board.some((image) => image.status === 'processing')) return
  const failed = board.length > 0 && board.every((image) => image.status === 'failed')
  if (failed) setBrandStatus(id, 'error', ALL_IMAGES_FAILED)
  else setBrandStatus(id, 'done')
}

export interface GuidedIdentity {
  language: string | null
  colors: BrandColor[]
  brandContext: string | null
  description: string
  brandSummary: string
  fonts: FontSet[]
}

/** A new identity is ready for the user's review; what was made from an earlier one goes. */
export function setBrandGuidedIdentityResult(
  id: string,
  identity: GuidedIdentity,
  buildState: BrandBuildState,
): void {
  writeBrandRow(id, {
    language: identity.language,
    colors: JSON.stringify(identity.colors),
    brand_context: identity.brandContext,
    description: compactBrandText(identity.description) || null,
    brand_summary: compactBrandText(identity.brandSummary, BRAND_SUMMARY_MAX_CHARS) || null,
    fonts: JSON.stringify(identity.fonts),
    build_state: JSON.stringify(buildState),
    status: 'draft',
    creative_platform: null,
    illustration_system: null,
    generation_error: null,
    updated_at: Date.now(),
  })
}

/** The user stops a guided build. A brand that has no board yet goes back to its brief. */
export function stopBrandBuild(id: string, preferredColors: unknown): void {
  const row = statement('SELECT mood_images FROM brands WHERE id = ?').get(id)
  if (!row) return
  const hasBoard = parseMoodImages(row['mood_images']).length > 0
  writeBrandRow(id, {
    preferred_colors: JSON.stringify(normalizePreferredColors(preferredColors)),
    build_state: null,
    generation_error: null,
    status: hasBoard ? 'done' : 'draft',
    ...(!hasBoard && { colors: null, fonts: null, brand_summary: null }),
    updated_at: Date.now(),
  })
}

export interface MoodboardResult {
  moodImages: MoodImage[]
  imagePrompts: NonNullable<Brand['imagePrompts']>
  illustrationSystem?: IllustrationSystem | null
  creativePlatform: CreativePlatform | null
}

/** The board is planned; its pictures are drawn from now on. */
export function setBrandMoodboardResult(id: string, board: MoodboardResult): void {
  const row = statement('SELECT build_state FROM brands WHERE id = ?').get(id)
  const buildState = parseRecordOrNull(row?.['build_state'])
  writeBrandRow(id, {
    mood_images: JSON.stringify(board.moodImages),
    image_prompts: JSON.stringify(board.imagePrompts),
    illustration_system: toJson(normalizeIllustrationSystem(board.illustrationSystem)),
    creative_platform: toJson(normalizeCreativePlatform(board.creativePlatform)),
    ...(buildState && { build_state: JSON.stringify({ ...buildState, moodboardPlanned: true }) }),
    status: 'images_pending',
    generation_error: null,
    updated_at: Date.now(),
  })
}
