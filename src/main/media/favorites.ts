import { getDatabase } from '#main/core/database/database.ts'

export function migrateFavorites(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS favorites (file_name TEXT PRIMARY KEY NOT NULL, created_at INTEGER NOT NULL);
     CREATE INDEX IF NOT EXISTS idx_favorites_created_at ON favorites (created_at DESC)`,
  )
}

export function isFavorite(fileName: string): boolean {
  return getDatabase().prepare('SELECT 1 FROM favorites WHERE file_name = ?').get(fileName) !== undefined
}

/** Marking again keeps the first time, and with it the order of the favourites. */
export function setFavorite(fileName: string, favorite: boolean): boolean {
  if (favorite) {
    getDatabase()
      .prepare('INSERT OR IGNORE INTO favorites (file_name, created_at) VALUES (?, ?)')
      .run(fileName, Date.now())
  } else {
    removeFavorite(fileName)
  }
  return favorite
}

/** The newest first, also those whose files are away: they may come back. */
export function listFavoriteFileNames(): string[] {
  return getDatabase()
    .prepare('SELECT file_name FROM favorites ORDER BY created_at DESC, rowid DESC')
    .all()
    .map((row) => String(row['file_name']))
}

export function removeFavorite(fileName: string): void {
  getDatabase().prepare('DELETE FROM favorites WHERE file_name = ?').run(fileName)
}
