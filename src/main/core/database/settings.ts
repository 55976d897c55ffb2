import { getDatabase, statement } from './database.ts'

export function migrateAppSettings(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS app_settings (
       key TEXT PRIMARY KEY,
       value TEXT NOT NULL,
       updated_at INTEGER NOT NULL
     )`,
  )
}

/** The value exactly as written, or null when the key was never written. */
export function getSetting(key: string): string | null {
  const row = statement('SELECT value FROM app_settings WHERE key = ?').get(key)
  return typeof row?.['value'] === 'string' ? row['value'] : null
}

/** A value is cleared by writing the empty text. */
export function setSetting(key: string, value: string): void {
  statement(
    `INSERT INTO app_settings (key, value, updated_at) VALUES (?, ?, ?)
       ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
  ).run(key, value, Date.now())
}
