import { isRecord, parseJsonOrNull } from '#shared/records.ts'
import { getDatabase } from './database/database.ts'

export interface BrandFiles {
  brandId: string
  /** References, logo and board images. */
  fileNames: string[]
}

/** The media files that each brand calls its own. The brands' table is only read here; it may not exist yet. */
export function readBrandFiles(): BrandFiles[] {
  const database = getDatabase()
  const table = database.prepare("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = 'brands'").get()
  if (!table) return []
  return database
    .prepare('SELECT id, reference_file_names, mood_images, logo_file_name, logo_svg_file_name FROM brands')
    .all()
    .map((row) => ({
      brandId: String(row['id']),
      fileNames: [
        ...fileNamesInList(row['reference_file_names']),
        ...fileNamesInList(row['mood_images']),
        row['logo_file_name'],
        row['logo_svg_file_name'],
      ].filter((name): name is string => typeof name === 'string' && name !== ''),
    }))
}

/** A list holds names, or records with a `fileName`. */
function fileNamesInList(text: unknown): unknown[] {
  const list = parseJsonOrNull(text)
  return Array.isArray(list) ? list.map((entry) => (isRecord(entry) ? entry['fileName'] : entry)) : []
}
