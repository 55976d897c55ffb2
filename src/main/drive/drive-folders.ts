import { getBrand } from '#main/brands/brand-store.ts'
import { validateDriveFolderName } from '#shared/drive/drive-sync.ts'
import { getAccountSummary } from './drive-account.ts'
import { classifyThrown, DriveError } from './drive-error.ts'
import { aliveInDrive, createFolder, reserveFileId, stateInDrive } from './drive-files.ts'
import { broadcastDriveStatus } from './drive-status.ts'
import { authSignal } from './google-tokens.ts'
import {
  folderName,
  forgetFolder,
  type KnownFolder,
  ROOT_SCOPE,
  storedFolder,
  storedFolders,
  storeFolder,
} from './known-folders.ts'
import { forgetUploadsIn } from './upload-queue.ts'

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
  const known = storedFolder(accountSub, scopeKey)
  const state = known && (await stateInDrive(known.id, signal))
  if (known && state === 'there') {
    if (!known.isMade) storeFolder({ ...known, isMade: true })
    return known.id
  }
  if (known?.isMade) await forgetLostFolders(accountSub, signal)
  const isRoot = scopeKey === ROOT_SCOPE
  const parentId = isRoot ? null : await resolveFolder(accountSub, ROOT_SCOPE, signal)
  const name = isRoot ? folderName() : brandFolderName(scopeKey.slice(BRAND_SCOPE.length))
  const isReserved = known?.isMade === false && state === 'missing'
  const id = isReserved ? known.id : await reserveFileId(signal)
  const folder = { accountSub, scopeKey, id, name }
  // Stored before it is made: after a lost answer the next attempt finds it instead of making a second one.
  storeFolder({ ...folder, isMade: false })
  try {
    await createFolder({ id, name, parentId, scopeKey }, signal)
  } catch (error) {
    if (error instanceof DriveError && error.cls === 'permanent') forgetFolder(accountSub, scopeKey)
    throw error
  }
  storeFolder({ ...folder, isMade: true })
  return id
}

/** What lay in a folder that was deleted or thrown away is no longer in the drive, and can be sent again. */
export async function forgetLostFolders(accountSub: string, signal?: AbortSignal): Promise<void> {
  for (const folder of storedFolders(accountSub)) {
    if (folder.isMade && !(await aliveInDrive(folder.id, signal))) forgetLostFolder(folder)
  }
}

export function forgetLostFolder({ accountSub, scopeKey, id }: Omit<KnownFolder, 'name' | 'isMade'>): void {
  // Another one may have been made in its place meanwhile.
  if (storedFolder(accountSub, scopeKey)?.id === id) forgetFolder(accountSub, scopeKey)
  if (forgetUploadsIn(id) > 0) broadcastDriveStatus({ type: 'forgotten' })
}

const LOOK_AGAIN_MS = 10_000
let lookedAt = 0

/** People may have been in their drive since the folders were last seen there. Nobody waits for the answer. */
export function lookAfterFolders(): void {
  const account = getAccountSummary()
  // The clock may have been set back.
  if (account?.state !== 'connected' || Math.abs(Date.now() - lookedAt) < LOOK_AGAIN_MS) return
  lookedAt = Date.now()
  // A drive that can't be asked takes nothing back.
  forgetLostFolders(account.accountSub, authSignal()).catch(() => {})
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
