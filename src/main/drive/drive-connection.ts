/*
 * Carries out what people ask of the Drive connection: connect, disconnect, rename the folder,
 * retry failed uploads. Each operation changes the stored state first, then starts, stops or wakes
 * the upload worker as needed, and broadcasts the new status. Expected failures come back as codes
 * instead of being thrown.
 */
import type { DriveStatus } from '#bridge/drive-status.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { inTransaction } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { DRIVE_SETTING_FOLDER_NAME, validateDriveFolderName } from '#shared/drive/drive-sync.ts'
import { isDisconnecting, whileDisconnecting } from './account-changes.ts'
import { deleteAccountRow, getAccountSummary, readRefreshToken } from './drive-account.ts'
import { DriveError, fail } from './drive-error.ts'
import { renameFolder } from './drive-files.ts'
import { ensureRootFolder, forgetLostFolder } from './drive-folders.ts'
import { broadcastDriveStatus, getDriveStatus } from './drive-status.ts'
import { authSignal, bumpAuthEpoch, clearAccessToken, revokeToken } from './google-tokens.ts'
import { ROOT_SCOPE, rootFolderId } from './known-folders.ts'
import { isDeletedPicture } from './sendable-files.ts'
import { connectAccount } from './sign-in.ts'
import {
  failOpenUploads,
  forgetEndedUpload,
  restartChangedUploads,
  restartFailedUploads,
  uploadsWithoutFile,
} from './upload-queue.ts'
import {
  endOfflinePause,
  enterNeedsReconnect,
  startDriveWorker,
  stopDriveWorker,
  wakeDriveWorker,
} from './upload-worker.ts'

type StatusAnswer = IpcResult<{ status: DriveStatus }>

export async function connectDrive(titles: unknown): Promise<StatusAnswer> {
  if (isDisconnecting()) return fail('connect_in_progress')
  // An account in the state "needs_reconnect" passes, so signing in again takes this same way.
  if (getAccountSummary()?.state === 'connected') return fail('already_connected')
  broadcastDriveStatus()
  // Broadcasts after a failed or cancelled sign-in too, so that the interface doesn't keep showing
  // the state from before.
  const result = await connectAccount(titles).finally(() => broadcastDriveStatus())
  if (!result.ok) return fail(result.code)
  endOfflinePause()
  await ensureRootFolder()
  restartChangedUploads()
  startDriveWorker()
  broadcastDriveStatus()
  return { ok: true, status: getDriveStatus() }
}

/** Complete on this computer, also when Google can't be reached. Only `revokeConfirmed` tells. */
export async function disconnectDrive(): Promise<{ status: DriveStatus; revokeConfirmed: boolean }> {
  try {
    const revokeConfirmed = await whileDisconnecting(async () => {
      bumpAuthEpoch()
      stopDriveWorker()
      // Read before the row is deleted, because revoking below still needs it.
      const refreshToken = await readRefreshToken()
      // In one transaction, so that no open uploads are left behind for an account that is gone.
      inTransaction(() => {
        deleteAccountRow()
        failOpenUploads()
      })
      clearAccessToken()
      // Comes last because it depends on the network: by now the local part is done. Without a
      // readable token the answer is false.
      return refreshToken !== null && (await revokeToken(refreshToken))
    })
    return { status: getDriveStatus(), revokeConfirmed }
  } finally {
    broadcastDriveStatus()
  }
}

export async function setDriveFolderName(raw: unknown): Promise<StatusAnswer> {
  const checked = validateDriveFolderName(raw)
  if (!checked.ok) return fail('invalid_folder_name')
  const account = getAccountSummary()
  if (account?.state === 'needs_reconnect') return fail('needs_reconnect')
  // Without an account or a known folder there is nothing to rename, and the name is merely stored
  // for later.
  const folderId = account && rootFolderId(account.accountSub)
  if (folderId) {
    try {
      const outcome = await renameFolder(folderId, checked.name, authSignal())
      // The next upload makes one with the new name.
      if (outcome === 'missing') {
        forgetLostFolder({ accountSub: account.accountSub, scopeKey: ROOT_SCOPE, id: folderId })
      }
    } catch (error) {
      if (!(error instanceof DriveError)) return fail('unknown')
      if (error.cls === 'auth') enterNeedsReconnect()
      return fail(error.code)
    }
  }
  // Reached only when the rename went through, the folder was missing or there was none. After an
  // error the old name stays in the settings.
  setSetting(DRIVE_SETTING_FOLDER_NAME, checked.name)
  broadcastDriveStatus()
  return { ok: true, status: getDriveStatus() }
}

export function retryFailedDriveUploads(): number {
  // What people have deleted would fail each time, and count as not synced for ever.
  const deleted = uploadsWithoutFile().filter(({ fileName }) => isDeletedPicture(fileName))
  for (const { id } of deleted) forgetEndedUpload(id)
  const requeued = restartFailedUploads()
  // Forgetting deleted pictures changes the status as well, but only requeued uploads give the
  // worker something to do. The returned number leaves the forgotten ones out.
  if (deleted.length + requeued > 0) broadcastDriveStatus()
  if (requeued > 0) wakeDriveWorker()
  return requeued
}
