/*
 * Declares the calls that connect the drive, steer its uploads and ask how single files stand.
 * Calls that change the connection or the folder answer the new status, and `onDriveStatus`
 * delivers later changes unasked.
 */
import type { DriveItemStatus, DriveStatus, DriveUploadStatus } from './drive-status.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request, subscription } from './members.ts'

/** Titles of the page on which the browser lands after the sign-in. */
export interface DriveConnectTitles {
  /**
   * The titles are optional one by one, but `connectDrive` still needs the object, if only an
   * empty one.
   */
  successTitle?: string
  failureTitle?: string
  scopeMissingTitle?: string
}

type StatusAnswer = IpcResult<{ status: DriveStatus }>

/**
 * `disconnectDrive` can succeed with `revokeConfirmed` false, so `ok` alone doesn't say that the
 * access was revoked. The status that `syncDriveFile` and `verifyDriveFile` answer may be null,
 * which is a valid answer and not a failure.
 */
export const gdriveMembers = {
  getDriveStatus: request<[], StatusAnswer>('gdrive:status', nothing),
  connectDrive: request<[titles: DriveConnectTitles], StatusAnswer>('gdrive:connect', asIs),
  cancelDriveConnect: request<[], IpcResult>('gdrive:cancel-connect', nothing),
  disconnectDrive: request<[], IpcResult<{ status: DriveStatus; revokeConfirmed: boolean }>>(
    'gdrive:disconnect',
    nothing,
  ),
  setDriveFolderName: request<[name: string], StatusAnswer>('gdrive:set-folder-name', asIs),
  retryFailedDriveUploads: request<[], IpcResult<{ requeued: number }>>('gdrive:retry-failed', nothing),
  getDriveItemStatuses: request<
    [fileNames: string[]],
    IpcResult<{ statuses: Record<string, DriveItemStatus> }>
  >('gdrive:item-statuses', asIs),
  syncDriveFile: request<[fileName: string], IpcResult<{ status: DriveUploadStatus }>>(
    'gdrive:sync-file',
    asIs,
  ),
  /** Looks whether an uploaded file is still on the drive. */
  verifyDriveFile: request<[fileName: string], IpcResult<{ status: DriveUploadStatus }>>(
    'gdrive:verify-file',
    asIs,
  ),
  onDriveStatus: subscription('gdrive:status-changed'),
}
