import { getBrand } from '#main/brands/brand-store.ts'
import { validateDriveFolderName } from '#shared/drive/drive-sync.ts'
import { getAccountSummary } from './drive-account.ts'
import { classifyThrown } from './drive-error.ts'
import { aliveInDrive, createFolder } from './drive-files.ts'
import { authSignal } from './google-tokens.ts'
import { folderName, ROOT_SCOPE, storedFolderId, storeFolder } from './known-folders.ts'

const BRAND_SCOPE = 'brand:'

export function brandScope(brandId: string): string {
  return BRAND_SCOPE + brandId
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
  storeFolder({ accountSub, scopeKey, id, name })
  return id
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
