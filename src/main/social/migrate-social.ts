/*
 * Brings the tables for social posts up to date and converts older data, in an order that matters.
 * Tables come first, then the custom formats, then the changes to stored posts. `once` keeps a
 * marker in `social_meta` for each one-time change, whereas the tables and the cut-off runs are
 * seen to at each call.
 */
import { addMissingColumns, getDatabase, inTransaction } from '#main/core/database/database.ts'
import { failOrphanedSocialRuns } from './interrupted-runs.ts'
import { convertRadiusUnit, copyLegacyPosts, nestFoldersInBrands } from './older-versions.ts'
import { loadCustomFormats } from './social-formats.ts'
import { readSocialMeta, writeSocialMeta } from './social-meta.ts'

/** Runs after the migration of the brands. */
export function migrateSocial(): void {
  createTables()
  // Before any layout is read: one in a format that nobody knows would be dropped.
  loadCustomFormats()
  once('radius-unit', 'shorter-side', convertRadiusUnit)
  // Without a marker, because any exit can cut off work.
  failOrphanedSocialRuns()
  once('folders-in-brands', String(Date.now()), nestFoldersInBrands)
  once('brand-posts-copied', String(Date.now()), copyLegacyPosts)
}

/**
 * Can be repeated: what exists is left as it is.
 */
function createTables(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS social_folders (
       id TEXT PRIMARY KEY NOT NULL,
       name TEXT NOT NULL,
       brand_id TEXT,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE TABLE IF NOT EXISTS social_creations (
       id TEXT PRIMARY KEY NOT NULL,
       folder_id TEXT NOT NULL,
       brand_id TEXT,
       name TEXT NOT NULL DEFAULT '',
       formats TEXT NOT NULL DEFAULT '[]',
       layouts TEXT NOT NULL DEFAULT '{}',
       approved INTEGER NOT NULL DEFAULT 0,
       look TEXT,
       run TEXT,
       reply TEXT,
       source_post_id TEXT,
       created_at INTEGER NOT NULL,
       updated_at INTEGER NOT NULL
     );
     CREATE INDEX IF NOT EXISTS idx_social_creations_folder ON social_creations (folder_id, created_at DESC);
     CREATE TABLE IF NOT EXISTS social_meta (
       key TEXT PRIMARY KEY NOT NULL,
       value TEXT
     );
     CREATE TABLE IF NOT EXISTS social_formats (
       id TEXT PRIMARY KEY NOT NULL,
       name TEXT NOT NULL,
       width INTEGER NOT NULL,
       height INTEGER NOT NULL,
       deleted INTEGER NOT NULL DEFAULT 0,
       created_at INTEGER NOT NULL
     )`,
  )
  // `CREATE TABLE IF NOT EXISTS` doesn't alter a table that is already there. A new column
  // therefore has to be named here to reach existing databases; `wanted` and `pictures` are named
  // only here.
  addMissingColumns('social_creations', { source_post_id: 'TEXT', wanted: 'TEXT', pictures: 'TEXT' })
}

/** For a change of older data that each database needs one time. */
function once(key: string, marker: string, change: () => void): void {
  // Only the presence of a marker counts, not its value. A changed key would make the conversion
  // run again on data that has already been converted.
  if (readSocialMeta(key) !== null) return
  // The change and its marker belong in one transaction: if the change fails, no marker is written
  // and the next start tries again.
  inTransaction(() => {
    change()
    writeSocialMeta(key, marker)
  })
}
