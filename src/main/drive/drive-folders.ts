import { getBrand } from '#main/brands/brand-store.ts'
import { statement } from '#main/core/database/database.ts'
import { getSetting } from '#main/core/database/settings.ts'
import {
  DRIVE_DEFAULT_FOLDER_NAME,
  DRIVE_SETTING_FOLDER_NAME,
  validateDriveFolderName,
} from '#shared/drive/drive-sync.ts'
import { getAccountSummary } from './drive-account.ts'
import { classifyThrown } from './drive-error.ts'
import { aliveInDrive, createFolder } from './drive-files.ts'
import { authSignal } from './google-tokens.ts'

/** The application's own folder. All others lie in it. */
export const ROOT_SCOPE = 'root'
const BRAND_SCOPE = 'brand:'

export function brandScope(brandId: string): string {
  return BRAND_SCOPE + brandId
}

/** What people call the application's folder. */
export function folderName(): string {
  const chosen = validateDriveFolderName(getSetting(DRIVE_SETTING_FOLDER_NAME))
  return chosen.ok ? chosen.name : DRIVE_DEFAULT_FOLDER_NAME
}

export function rootFolderId(accountSub: string): string | null {
  return storedFolderId(accountSub, ROOT_SCOPE)
}

export function forgetFolder(accountSub: string, scopeKey: string): void {
  statement('DELETE FROM drive_folders WHERE account_sub = ? AND scope_key = ?').run(accountSub, scopeKey)
}

const resolving = new Map<string, Promise<string>>()

/** The folder's id. One that is missing, or was thrown away, is made: once, however many files want it. */
export function resolveFolder(accountSub: string, scopeKey: string, signal?: AbortSignal): Promise<string> {
  const key = `${accountSub} ${scopeKey}`
  const underWay = resolving.get(key)
  if (underWay) return underWay
  const resolution = findOrCreateFolder(accountSub, scopeKey, signal).finally(() => resolving.delete(key))
  resolving.set(key, resolution)
  return resolution
}

async function findOrCreateFolder(
  accountSub: string,
  scopeKey: string,
  signal?: AbortSignal,
): Promise<string> {
  const known = storedFolderId(accountSub, scopeKey)
  if (known && (await aliveInDrive(known, signal))) return known
  const isRoot = scopeKey === ROOT_SCOPE
  const parentId = isRoot ? null : await resolveFolder(accountSub, ROOT_SCOPE, signal)
  const name = isRoot ? folderName() : brandFolderName(scopeKey.slice(BRAND_SCOPE.length))
  const id = await createFolder(name, parentId, scopeKey, signal)
  statement(
    `INSERT OR REPLACE INTO drive_folders (account_sub, scope_key, drive_folder_id, name, created_at)
     VALUES (?, ?, ?, ?, ?)`,
  ).run(accountSub, scopeKey, id, name, Date.now())
  return id
}

function storedFolderId(accountSub: string, scopeKey: string): string | null {
  const row = statement(
    'SELECT drive_folder_id FROM drive_folders WHERE account_sub = ? AND scope_key = ?',
  ).get(accountSub, scopeKey)
  return typeof row?.['drive_folder_id'] === 'string' ? row['drive_folder_id'] : null
}

function brandFolderName(brandId: string): string {
  const checked = validateDriveFolderName(getBrand(brandId)?.name.replaceAll(/[/\\]/g, ' '))
  return checked.ok ? checked.name : brandId
}

/** Right after the sign-in, so that people can open their folder at once. The first upload makes up for a failure. */
export async function ensureRootFolder(): Promise<void> {
  const account = getAccountSummary()
  if (!account) return
  const signal = authSignal()
  try {
    await resolveFolder(account.accountSub, ROOT_SCOPE, signal)
  } catch (error) {
    console.error('[gdrive] root folder not ready yet', classifyThrown(error, signal).code)
  }
}
