/*
 * Creates, reads, changes and deletes brands. Reading goes from the row through mapBrand, and both
 * creating and updating end by reading the brand back, so callers get the stored state and not
 * their own input. Changes that touch more than one place run in a transaction.
 */
import { randomUUID } from 'node:crypto'
import type { BrandBrief, BrandPatch } from '#bridge/brands.ts'
import { broadcast } from '#main/core/broadcast.ts'
import { getDatabase, inTransaction, statement } from '#main/core/database/database.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failureSentence } from '#shared/failures.ts'
import { keepNewLanguage } from './before-build.ts'
import { insertBrandRow, readBrandRow, readBrandRows, writeBrandRow } from './brand-columns.ts'
import { briefColumns, patchColumns, type Unchecked } from './brand-input.ts'
import { allBrandPatterns } from './brand-patterns.ts'
import { mapBrand } from './brand-record.ts'
import { deleteSocialForBrand } from './social-deletion.ts'

/** The most recently changed first. */
export function listBrands(): Brand[] {
  // All patterns are read in one query and grouped by brand, which spares a query for each brand
  // in the list.
  const patterns = Map.groupBy(allBrandPatterns(), (pattern) => pattern.brandId)
  // The empty list matters: given undefined, mapBrand would query the patterns of that brand
  // again.
  return readBrandRows().map((row) => mapBrand(row, patterns.get(String(row['id'])) ?? []))
}

export function getBrand(id: string): Brand | null {
  const row = readBrandRow(id)
  return row ? mapBrand(row) : null
}

export const BRAND_NOT_FOUND = failureSentence('errors.missing.brand')

/**
 * For callers that can't go on without the brand; getBrand leaves a missing one to the caller as
 * null.
 */
export function requireBrand(id: string): Brand {
  const brand = getBrand(id)
  if (!brand) throw new Error(BRAND_NOT_FOUND)
  return brand
}

export function createBrand(brief: Unchecked<BrandBrief>): Brand {
  const id = randomUUID()
  const now = Date.now()
  insertBrandRow({ id, ...briefColumns(brief), status: 'draft', created_at: now, updated_at: now })
  const brand = getBrand(id)
  if (!brand) throw new Error('Failed to create brand.')
  return brand
}

/** Null when there is no such brand. A list of pictures is written as it is given. */
export function updateBrand(id: string, patch: Unchecked<BrandPatch>): Brand | null {
  const row = readBrandRow(id)
  if (!row) return null
  // The patch and the follow-up for a new language are stored together or not at all. A language
  // of null still counts as a change, since only undefined means that it wasn't sent.
  inTransaction(() => {
    writeBrandRow(id, patchColumns(row, patch, Date.now()))
    if (patch.language !== undefined) keepNewLanguage(id)
  })
  return getBrand(id)
}

/** Everything that belongs to the brand alone. Its media files stay, and so do the analyses of its photos. */
export function deleteBrand(id: string): boolean {
  // False when no brand row was there to delete, and then no window is told.
  const isDeleted = inTransaction(() => {
    for (const table of TABLES_OF_ONE_BRAND) {
      // A table name can't be bound as a parameter, so it goes into the text. The names come from
      // the constant list below, and only the id is a bound value.
      getDatabase().prepare(`DELETE FROM ${table} WHERE brand_id = ?`).run(id)
    }
    deleteSocialForBrand(id)
    return statement('DELETE FROM brands WHERE id = ?').run(id).changes > 0
  })
  // Its posts and folders may be on screen.
  if (isDeleted) broadcast('social:changed', id)
  return isDeleted
}

/**
 * Each table listed here needs a brand_id column, because the deletion filters by it.
 */
const TABLES_OF_ONE_BRAND = [
  'brand_social_runs',
  'brand_social_refine_runs',
  'brand_social_template_versions',
  'brand_social_templates',
  'brand_brandbook_pages',
  'brand_patterns',
]
