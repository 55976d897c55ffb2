import type { DriveStatus, DriveStatusEvent } from '#bridge/drive-status.ts'
import { broadcast } from '#main/core/broadcast.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { isConnecting } from './account-changes.ts'
import { getAccountSummary } from './drive-account.ts'
import { driveFolderUrl, isDriveConfigured } from './google-client.ts'
import { folderName, rootFolderId } from './known-folders.ts'
import { countUploads } from './upload-queue.ts'

const COALESCE_MS = 250

/** All that the interface knows of the drive. */
export function getDriveStatus(): DriveStatus {
  const configured = isDriveConfigured()
  // A build without a client can do nothing with an account that another one has left, and shows none.
  const account = configured ? getAccountSummary() : null
  const folderId = account && rootFolderId(account.accountSub)
  return {
    configured,
    state: isConnecting() ? 'connecting' : (account?.state ?? 'disconnected'),
    email: account?.email ?? null,
    folderName: folderName(),
    folderUrl: folderId ? driveFolderUrl(folderId) : null,
    counts: countUploads(),
  }
}

let pending: NodeJS.Timeout | undefined

/** What happened to one file is told at once. Everything else may wait for more of its kind. */
export function broadcastDriveStatus(event?: DriveStatusEvent): void {
  if (event) return send(event)
  pending ??= setTimeout(() => {
    pending = undefined
    send()
  }, COALESCE_MS).unref()
}

function send(event?: DriveStatusEvent): void {
  try {
    const errors = broadcast('gdrive:status-changed', { ...getDriveStatus(), ...(event && { event }) })
    if (errors.length > 0) captureHandled(errors[0], 'gdrive-broadcast')
  } catch (error) {
    captureHandled(error, 'gdrive-broadcast')
  }
}
