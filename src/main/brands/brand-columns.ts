import type { SQLInputValue, SQLOutputValue } from 'node:sqlite'
import { getDatabase, statement } from '#main/core/database/database.ts'
import type { MoodImage } from '#shared/brands/brands.ts'
import { isRecord, parseListOrNull } from '#shared/records.ts'

export type Row = Record<string, SQLOutputValue>

export function readBrandRow(id: string): Row | null {
  return statement('SELECT * FROM brands WHERE id = ?').get(id) ?? null
}

/** By column. The names come from the code of this folder, never from outside. */
export type BrandColumns = Record<string, SQLInputValue>

export function insertBrandRow(columns: BrandColumns): void {
  const names = Object.keys(columns)
  getDatabase()
    .prepare(`INSERT INTO brands (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`)
    .run(...Object.values(columns))
}

/** An id that no brand has changes nothing. */
export function writeBrandRow(id: string, columns: BrandColumns): void {
  const assignments = Object.keys(columns).map((name) => `${name} = ?`)
  getDatabase()
    .prepare(`UPDATE brands SET ${assignments.join(', ')} WHERE id = ?`)
    .run(...Object.values(columns), id)
}

/** Null stays NULL. */
export function toJson(value: unknown): string | null {
  return value == null ? null : JSON.stringify(value)
}

/** Whatever else a list may hold is no picture, and must not keep the studio from starting. */
export function parseMoodImages(column: unknown): MoodImage[] {
  return (parseListOrNull(column) ?? []).filter(isRecord) as unknown as MoodImage[]
}
