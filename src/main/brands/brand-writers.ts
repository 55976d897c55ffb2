/*
 * Writes single parts of a brand to its row, after cleaning those that come in as unknown values.
 * The functions that return columns write nothing themselves, so their result can also go into a
 * larger write, as the import of a snapshot does with the logo variants. Most setters here also
 * renew updated_at; the board plan and the mark for the free post are stored without it.
 */
import {
  normalizeFontsForImport,
  sanitizeBrandLogoVariants,
  sanitizePreferredFonts,
} from '#shared/brands/brand-fields.ts'
import { selectedFontSet } from '#shared/brands/brand-fonts.ts'
import type { BoardPlan } from '#shared/brands/brand-plan.ts'
import type { BrandBuildState, BrandInspiration } from '#shared/brands/brands.ts'
import { type BrandColumns, toJson, writeBrandRow } from './brand-columns.ts'

/**
 * The brand's font sets. With `followOwnPair` the chosen set also becomes the pair that the user wished for in the
 * brief.
 */
export function writeBrandFonts(id: string, value: unknown, followOwnPair = false): void {
  writeBrandRow(id, { ...fontColumns(value, followOwnPair), updated_at: Date.now() })
}

/**
 * Without followOwnPair the spread adds nothing, so preferred_fonts is missing from the result and
 * the stored wish stays untouched. With it, the pair is taken from the normalised sets and not
 * from the raw value.
 */
export function fontColumns(value: unknown, followOwnPair: boolean): BrandColumns {
  const fonts = normalizeFontsForImport(value)
  return {
    fonts: JSON.stringify(fonts),
    ...(followOwnPair && preferredFontColumns(selectedFontSet(fonts))),
  }
}

export function setBrandPreferredFonts(id: string, value: unknown): void {
  writeBrandRow(id, { ...preferredFontColumns(value), updated_at: Date.now() })
}

export function preferredFontColumns(value: unknown): BrandColumns {
  return { preferred_fonts: toJson(sanitizePreferredFonts(value)) }
}

export function setBrandLogoVariants(id: string, value: unknown): void {
  writeBrandRow(id, { ...logoVariantColumns(value), updated_at: Date.now() })
}

export function logoVariantColumns(value: unknown): BrandColumns {
  const variants = sanitizeBrandLogoVariants(value)
  // When no variant survives the cleaning, the column becomes null and not an empty object.
  return { logo_variants: Object.keys(variants).length > 0 ? JSON.stringify(variants) : null }
}

export function setBrandInspiration(id: string, inspiration: BrandInspiration | null): void {
  writeBrandRow(id, { inspiration: toJson(inspiration), updated_at: Date.now() })
}

export function setBrandBuildState(id: string, state: BrandBuildState | null): void {
  writeBrandRow(id, { build_state: toJson(state), updated_at: Date.now() })
}

export function setBrandBoardPlan(id: string, plan: BoardPlan): void {
  writeBrandRow(id, { board_plan: JSON.stringify(plan) })
}

/** The brand had its automatic first post; it gets no second one. */
export function markBrandSocialFreeUsed(id: string): void {
  writeBrandRow(id, { social_free_used: 1 })
}
