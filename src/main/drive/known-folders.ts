import { statement } from '#main/core/database/database.ts'
import { getSetting } from '#main/core/database/settings.ts'
import {
  DRIVE_DEFAULT_FOLDER_NAME,
  DRIVE_SETTING_FOLDER_NAME,
  validateDriveFolderName,
} from '#shared/drive/drive-sync.ts'

/** The application's own folder. All others lie in it. */
export const ROOT_SCOPE = 'root'

/** What people call the application's folder. */
export function folderName(): string {
  const chosen = validateDriveFolderName(getSetting(DRIVE_SETTING_FOLDER_NAME))
  return chosen.ok ? chosen.name : DRIVE_DEFAULT_FOLDER_NAME
}

export function rootFolderId(accountSub: string): string | null {
  return storedFolderId(accountSub, ROOT_SCOPE)
}

export function storedFolderId(accountSub: string, scopeKey: string): string | null {
  const row = statement(
    'SELECT drive_folder_id FROM drive_folders WHERE account_sub = ? AND scope_key = ?',
  ).get(accountSub, scopeKey)
  return typeof row?.['drive_folder_id'] === 'string' ? row['drive_folder_id'] : null
}

export interface KnownFolder {
  accountSub: string
  scopeKey: string
  id: string
  name: string
}

export function storeFolder({ accountSub, scopeKey, id, name }: KnownFolder): void {
  statement(
    `INSERT OR REPLACE INTO drive_folders (account_sub, scope_key, drive_folder_id, name, created_at)
     VALUES (?, ?, ?, ?, ?)`,
  ).run(accountSub, scopeKey, id, name, Date.now())
}

export function forgetFolder(accountSub: string, scopeKey: string): void {
  statement('DELETE FROM drive_folders WHERE account_sub = ? AND scope_key = ?').run(accountSub, scopeKey)
}
