import { statement } from '#main/core/database/database.ts'

/** Which changes of older data have been made, and settings that only posts know. */
export function readSocialMeta(key: string): string | null {
  const row = statement('SELECT value FROM social_meta WHERE key = ?').get(key)
  return typeof row?.['value'] === 'string' ? row['value'] : null
}

export function writeSocialMeta(key: string, value: string): void {
  statement('INSERT OR REPLACE INTO social_meta (key, value) VALUES (?, ?)').run(key, value)
}
