/*
 * Sets up and fills the brand tables for tests, through the real stores wherever they allow it.
 * The migrations have to run before a brand is added or a column written. `writeColumn` goes
 * around the store to produce rows that it would not write itself.
 */
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { migrateBrands } from '#main/brands/migrate-brands.ts'
import { getDatabase } from '#main/core/database/database.ts'
import { migrateSocial } from '#main/social/migrate-social.ts'
import type { MoodImage } from '#shared/brands/brands.ts'

export function migrateBrandStores(): void {
  migrateBrands()
  migrateSocial()
}

export function moodImage(id: string, changes: Partial<MoodImage> = {}): MoodImage & { aspect: string } {
  return {
    id,
    model: 'maker/model',
    modelLabel: 'Model',
    title: `Picture ${id}`,
    prompt: 'A quiet table',
    status: 'completed',
    fileName: `${id}.png`,
    error: null,
    aspect: '1:1',
    ...changes,
  }
}

/** For what only older versions or a crash leave in the table. */
export function writeColumn(brandId: string, column: string, value: string | number | null): void {
  // A placeholder can stand for a value but not for a column, so the name goes into the statement
  // as given. An unknown id changes no row and raises no error.
  getDatabase().prepare(`UPDATE brands SET ${column} = ? WHERE id = ?`).run(value, brandId)
}

/** A finished brand, which images can be made for. */
export function addReadyBrand(name: string): string {
  const { id } = createBrand({ name })
  updateBrand(id, { colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }] })
  setBrandStatus(id, 'done')
  return id
}
