import { randomUUID } from 'node:crypto'
import type { SQLOutputValue } from 'node:sqlite'
import { inTransaction, statement } from '#main/core/database/database.ts'
import type { SocialFolder } from '#shared/social/social-posts.ts'

/** What the column of a post holds that lies directly under its brand. */
export const NO_FOLDER = ''

/** The newest first. */
export function listSocialFolders(): SocialFolder[] {
  return statement('SELECT * FROM social_folders ORDER BY created_at DESC, rowid DESC').all().map(mapFolder)
}

export function getSocialFolder(id: string): SocialFolder | null {
  const row = statement('SELECT * FROM social_folders WHERE id = ?').get(id)
  return row ? mapFolder(row) : null
}

export function createSocialFolder(name: string, brandId: string | null): SocialFolder {
  const now = Date.now()
  const folder = { id: randomUUID(), name, brandId, createdAt: now, updatedAt: now }
  statement(
    'INSERT INTO social_folders (id, name, brand_id, created_at, updated_at) VALUES (?, ?, ?, ?, ?)',
  ).run(folder.id, name, brandId, now, now)
  return folder
}

/** Null when there is no such folder. */
export function renameSocialFolder(id: string, name: string): SocialFolder | null {
  statement('UPDATE social_folders SET name = ?, updated_at = ? WHERE id = ?').run(name, Date.now(), id)
  return getSocialFolder(id)
}

/** Its posts stay, directly under their brand. */
export function deleteSocialFolder(id: string): boolean {
  return inTransaction(() => {
    statement('UPDATE social_creations SET folder_id = ? WHERE folder_id = ?').run(NO_FOLDER, id)
    return statement('DELETE FROM social_folders WHERE id = ?').run(id).changes > 0
  })
}

/** The caller has made sure that the folder is one of the posts' brand. */
export function moveSocialCreations(ids: readonly string[], folderId: string | null): void {
  inTransaction(() => {
    const move = statement('UPDATE social_creations SET folder_id = ? WHERE id = ?')
    for (const id of ids) move.run(folderId ?? NO_FOLDER, id)
  })
}

function mapFolder(row: Record<string, SQLOutputValue>): SocialFolder {
  return {
    id: String(row['id']),
    name: String(row['name']),
    brandId: row['brand_id'] === null ? null : String(row['brand_id']),
    createdAt: Number(row['created_at']),
    updatedAt: Number(row['updated_at']),
  }
}
