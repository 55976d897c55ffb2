import { statement } from '#main/core/database/database.ts'
import { type BrandColor, normalizePreferredColors } from '#shared/brands/brand-colors.ts'
import { type IllustrationSystem, normalizeIllustrationSystem } from '#shared/brands/brand-fields.ts'
import type { FontSet } from '#shared/brands/brand-fonts.ts'
import {
  BRAND_SUMMARY_MAX_CHARS,
  compactBrandText,
  type CreativePlatform,
  normalizeCreativePlatform,
} from '#shared/brands/brand-text.ts'
import type { Brand, BrandBuildState, MoodImage } from '#shared/brands/brands.ts'
import { parseRecordOrNull } from '#shared/records.ts'
import { giveBackBrand, isBuiltAnew, putBoardAside } from './before-build.ts'
import { parseMoodImages, toJson, writeBrandRow } from './brand-columns.ts'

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

/** The build waits for the user: nothing runs on the brand any more. */
export function setBrandReview(id: string, buildState: BrandBuildState): void {
  writeBrandRow(id, {
    build_state: JSON.stringify(buildState),
    status: 'draft',
    generation_error: null,
    updated_at: Date.now(),
  })
}

/**
 * The user stops a guided build. A brand that was finished before is that brand again, one that has no board yet goes
 * back to its brief.
 */
export function stopBrandBuild(id: string, preferredColors: unknown): void {
  const row = statement('SELECT mood_images FROM brands WHERE id = ?').get(id)
  if (!row) return
  const board = parseMoodImages(row['mood_images'])
  const isFinished = isBuiltAnew(id) || board.length > 0
  // More pictures for the old board can have been ordered while the build waited for the user.
  const isDrawing = board.some((image) => image.status === 'processing')
  writeBrandRow(id, {
    preferred_colors: JSON.stringify(normalizePreferredColors(preferredColors)),
    build_state: null,
    generation_error: null,
    status: isDrawing ? 'images_pending' : isFinished ? 'done' : 'draft',
    ...(!isFinished && { colors: null, fonts: null, brand_summary: null }),
  })
  giveBackBrand(id)
}

export interface MoodboardResult {
  moodImages: MoodImage[]
  imagePrompts: NonNullable<Brand['imagePrompts']>
  illustrationSystem?: IllustrationSystem | null
  creativePlatform: CreativePlatform | null
}

/** The board is planned; its pictures are drawn from now on. */
export function setBrandMoodboardResult(id: string, board: MoodboardResult): void {
  const row = statement('SELECT build_state, mood_images FROM brands WHERE id = ?').get(id)
  const buildState = parseRecordOrNull(row?.['build_state'])
  // One that is being redone still has its earlier picture.
  const hadPictures = parseMoodImages(row?.['mood_images']).some(
    ({ status, earlier }) => status === 'completed' || earlier,
  )
  const isReplaced = hadPictures && isBuiltAnew(id)
  if (isReplaced) putBoardAside(id)
  writeBrandRow(id, {
    mood_images: JSON.stringify(board.moodImages),
    image_prompts: JSON.stringify(board.imagePrompts),
    illustration_system: toJson(normalizeIllustrationSystem(board.illustrationSystem)),
    creative_platform: toJson(normalizeCreativePlatform(board.creativePlatform)),
    ...(buildState && { build_state: JSON.stringify({ ...buildState, moodboardPlanned: true }) }),
    ...(!isReplaced && { before_build: null }),
    status: 'images_pending',
    generation_error: null,
    updated_at: Date.now(),
  })
}
