/*
 * Keeps texts made for a brand in the database: its essence, the copy and state of its brandbook,
 * and the pages edited by hand. The two caches store a hash beside the text and compare nothing
 * themselves, so a caller has to check the hash before using the text.
 */
import { statement } from '#main/core/database/database.ts'
import { writeBrandRow } from './brand-columns.ts'

/** A text that a model wrote, with the hash of what it was written from. */
export interface CachedEssence {
  essence: string | null
  hash: string | null
}

/**
 * Null means that there is no such brand; one without an essence gives a record with null fields.
 */
export function readBrandEssenceCache(id: string): CachedEssence | null {
  const row = statement('SELECT style_essence, style_essence_hash FROM brands WHERE id = ?').get(id)
  return row ? { essence: asText(row['style_essence']), hash: asText(row['style_essence_hash']) } : null
}

/**
 * Text and hash go in one write, so neither can be paired with an older other half.
 */
export function writeBrandEssenceCache(id: string, essence: string, hash: string): void {
  writeBrandRow(id, { style_essence: essence, style_essence_hash: hash })
}

export interface CachedBrandbookCopy {
  copy: string | null
  hash: string | null
}

export function readBrandbookCopyCache(id: string): CachedBrandbookCopy | null {
  const row = statement('SELECT brandbook_copy, brandbook_copy_hash FROM brands WHERE id = ?').get(id)
  return row ? { copy: asText(row['brandbook_copy']), hash: asText(row['brandbook_copy_hash']) } : null
}

export function writeBrandbookCopyCache(id: string, copy: string, hash: string): void {
  writeBrandRow(id, { brandbook_copy: copy, brandbook_copy_hash: hash })
}

/** JSON text; only the brandbook knows its insides. */
export function readBrandbookState(id: string): string | null {
  // A missing brand and an empty state both come out as null.
  const row = statement('SELECT brandbook_state FROM brands WHERE id = ?').get(id)
  return asText(row?.['brandbook_state'])
}

export function writeBrandbookState(id: string, state: string | null): void {
  writeBrandRow(id, { brandbook_state: state })
}

/** A page that the user edited. */
export function writeBrandbookPage(brandId: string, pageId: string, html: string): void {
  // The conflict clause needs brand and page to be unique together. A second edit of a page then
  // overwrites the first.
  statement(
    `INSERT INTO brand_brandbook_pages (brand_id, page_id, html, updated_at) VALUES (?, ?, ?, ?)
     ON CONFLICT (brand_id, page_id) DO UPDATE SET html = excluded.html, updated_at = excluded.updated_at`,
  ).run(brandId, pageId, html, Date.now())
}

/** The edited pages by their id. */
export function readBrandbookPages(brandId: string): Record<string, string> {
  const rows = statement('SELECT page_id, html FROM brand_brandbook_pages WHERE brand_id = ?').all(brandId)
  return Object.fromEntries(rows.map((row) => [String(row['page_id']), String(row['html'])]))
}

function asText(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}
