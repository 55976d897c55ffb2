/*
 * Remembers which drive folder stands for which account and scope, and supplies the root folder's
 * name. Nothing here asks the drive, so a row may outlive its folder, and callers have to check.
 * While a folder is being made its row is stored twice, first with the reserved id and then as
 * made.
 */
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
  // Checked at each read, so a stored name that fails validation gives way to the default.
  const chosen = validateDriveFolderName(getSetting(DRIVE_SETTING_FOLDER_NAME))
  return chosen.ok ? chosen.name : DRIVE_DEFAULT_FOLDER_NAME
}

export function rootFolderId(accountSub: string): string | null {
  const root = storedFolder(accountSub, ROOT_SCOPE)
  // A folder whose id is only reserved counts as none, so the status offers no link to it.
  return root?.isMade ? root.id : null
}

export interface KnownFolder {
  accountSub: string
  scopeKey: string
  id: string
  name: string
  /** False while only its id is reserved: it may be there all the same, when the answer got lost. */
  isMade: boolean
}

export function storedFolder(accountSub: string, scopeKey: string): KnownFolder | null {
  return storedFolders(accountSub).find((folder) => folder.scopeKey === scopeKey) ?? null
}

export function storedFolders(accountSub: string): KnownFolder[] {
  return statement('SELECT * FROM drive_folders WHERE account_sub = ?')
    .all(accountSub)
    .map((row) => ({
      accountSub,
      scopeKey: String(row['scope_key']),
      id: String(row['drive_folder_id']),
      name: String(row['name']),
      isMade: row['is_made'] === 1,
    }))
}

/**
 * Replaces the row with the same account and scope, so storing a reserved folder again as made
 * leaves one row. `created_at` is renewed each time as well.
 */
export function storeFolder({ accountSub, scopeKey, id, name, isMade }: KnownFolder): void {
  statement(
    `INSERT OR REPLACE INTO drive_folders (account_sub, scope_key, drive_folder_id, name, created_at, is_made)
     VALUES (?, ?, ?, ?, ?, ?)`,
  ).run(accountSub, scopeKey, id, name, Date.now(), isMade ? 1 : 0)
}

/**
 * Only the row goes; the folder in the drive and the uploads are left as they are.
 */
export function forgetFolder(accountSub: string, scopeKey: string): void {
  statement('DELETE FROM drive_folders WHERE account_sub = ? AND scope_key = ?').run(accountSub, scopeKey)
}
