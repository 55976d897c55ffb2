/*
 * Keeps the tags of media files in one database table, a row per file name, stamped with the tags'
 * version. Reads ask for the current version, so raising it hides older rows until they are
 * written again. The table must be created before anything else here runs.
 */
import { getDatabase } from '#main/core/database/database.ts'
import {
  isMediaColor,
  isMediaMedium,
  isMediaSubject,
  MEDIA_TAGS_VERSION,
  type MediaTags,
} from '#shared/media/media-tags.ts'
import { parseListOrNull } from '#shared/records.ts'

export function migrateMediaTags(): void {
  // Can run repeatedly, but leaves an existing table as it is: a new column needs its own
  // statement.
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS media_tags (
       file_name TEXT PRIMARY KEY NOT NULL,
       version INTEGER NOT NULL,
       colors TEXT NOT NULL,
       subjects TEXT,
       medium TEXT,
       updated_at INTEGER NOT NULL
     )`,
  )
}

/** By file name. Rows of another version count as absent. */
export function readMediaTags(): Map<string, MediaTags> {
  // A library has far more files than different lists of tags: each list is parsed once.
  const readColors = remembering((json) => parseListOrNull(json)?.filter(isMediaColor) ?? [])
  // Null means no answer yet, an empty list an answer without known subjects, so the two must stay
  // apart.
  const readSubjects = remembering((json) => parseListOrNull(json)?.filter(isMediaSubject) ?? null)
  const rows = getDatabase()
    .prepare('SELECT file_name, colors, subjects, medium FROM media_tags WHERE version = ?')
    .all(MEDIA_TAGS_VERSION)
  return new Map(
    rows.map(({ file_name: fileName, colors, subjects, medium }) => [
      String(fileName),
      {
        colors: readColors(colors),
        subjects: readSubjects(subjects),
        medium: isMediaMedium(medium) ? medium : null,
      },
    ]),
  )
}

/**
 * Rows with equal JSON share one result, so changing one row's list would change the others.
 */
function remembering<T>(read: (json: unknown) => T): (json: unknown) => T {
  const known = new Map<unknown, T>()
  return (json) => {
    // Asks `has`, since null is a result worth remembering too.
    if (!known.has(json)) known.set(json, read(json))
    return known.get(json) as T
  }
}

/** Colours alone don't count: the model has not answered yet. */
export function hasMediaTags(fileName: string): boolean {
  const row = getDatabase()
    .prepare('SELECT subjects FROM media_tags WHERE file_name = ? AND version = ?')
    .get(fileName, MEDIA_TAGS_VERSION)
  return parseListOrNull(row?.['subjects']) !== null
}

/**
 * Replaces the whole row: null subjects wipe earlier ones, and are stored as NULL, not as JSON
 * text.
 */
export function writeMediaTags(fileName: string, tags: MediaTags): void {
  getDatabase()
    .prepare(
      `INSERT OR REPLACE INTO media_tags (file_name, version, colors, subjects, medium, updated_at)
       VALUES (?, ?, ?, ?, ?, ?)`,
    )
    .run(
      fileName,
      MEDIA_TAGS_VERSION,
      JSON.stringify(tags.colors),
      tags.subjects && JSON.stringify(tags.subjects),
      tags.medium,
      Date.now(),
    )
}

/**
 * Removes the row whatever its version.
 */
export function deleteMediaTags(fileName: string): void {
  getDatabase().prepare('DELETE FROM media_tags WHERE file_name = ?').run(fileName)
}
