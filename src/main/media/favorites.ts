import { addMissingColumns, getDatabase, inTransaction } from '#main/core/database/database.ts'
import { getMediaDirectory } from './media-folder.ts'

export function migrateFavorites(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS favorites (file_name TEXT PRIMARY KEY NOT NULL, created_at INTEGER NOT NULL);
     CREATE INDEX IF NOT EXISTS idx_favorites_created_at ON favorites (created_at DESC)`,
  )
  // The folder that the file was last seen in: a favourite is only given up when its file left that one.
  addMissingColumns('favorites', { media_directory: 'TEXT' })
}

export function isFavorite(fileName: string): boolean {
  return getDatabase().prepare('SELECT 1 FROM favorites WHERE file_name = ?').get(fileName) !== undefined
}

/** Marking again keeps the first time, and with it the order of the favourites. */
export function setFavorite(fileName: string, favorite: boolean): boolean {
  if (favorite) {
    getDatabase()
      .prepare('INSERT OR IGNORE INTO favorites (file_name, created_at, media_directory) VALUES (?, ?, ?)')
      .run(fileName, Date.now(), getMediaDirectory())
  } else {
    removeFavorite(fileName)
  }
  return favorite
}

/** The newest favourite first. */
export function listFavoriteFileNames(): string[] {
  return getDatabase()
    .prepare('SELECT file_name FROM favorites ORDER BY created_at DESC, rowid DESC')
    .all()
    .map((row) => String(row['file_name']))
}

export function removeFavorite(fileName: string): void {
  getDatabase().prepare('DELETE FROM favorites WHERE file_name = ?').run(fileName)
}

/**
 * Forgets the favourites whose files are gone from the folder that was looked into. Those marked in another one are
 * kept: after a change of folder their files may still be on the way.
 */
export function pruneFavorites(folder: string, isPresent: (fileName: string) => boolean): void {
  const favorites = getDatabase().prepare('SELECT file_name, media_directory FROM favorites').all()
  const follow = getDatabase().prepare('UPDATE favorites SET media_directory = ? WHERE file_name = ?')
  inTransaction(() => {
    for (const row of favorites) {
      const fileName = String(row['file_name'])
      const isHere = row['media_directory'] === folder
      if (isPresent(fileName)) {
        if (!isHere) follow.run(folder, fileName)
      } else if (isHere) {
        removeFavorite(fileName)
      }
    }
  })
}
