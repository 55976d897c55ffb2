import type { DriveItemStatus, DriveUploadStatus } from '#bridge/drive-status.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { finishedImageFiles } from '#main/generation/finished-images.ts'
import { DRIVE_STATUS_BATCH_MAX, driveCategoryForFileName } from '#shared/drive/drive-sync.ts'
import { isDisconnecting } from './account-changes.ts'
import { getAccountSummary } from './drive-account.ts'
import { fail } from './drive-error.ts'
import { aliveInDrive } from './drive-files.ts'
import { lookAfterFolders } from './drive-folders.ts'
import { broadcastDriveStatus } from './drive-status.ts'
import { authSignal } from './google-tokens.ts'
import { announceQueued, queueGeneratedFile, withDrawing } from './queue-files.ts'
import { eligibleRef, isMediaFile, isPlainBasename, recordedName } from './sendable-files.ts'
import {
  endImpossibleWaits,
  findUpload,
  forgetEndedUpload,
  restartEndedUpload,
  uploadStatuses,
} from './upload-queue.ts'
import { wakeDriveWorker } from './upload-worker.ts'

type StatusAnswer = IpcResult<{ status: DriveUploadStatus }>

/** Sends a file that people have picked, whatever is switched off for new ones. */
export function syncDriveFile(fileName: unknown): StatusAnswer {
  if (!isPlainBasename(fileName)) return fail('not_eligible')
  if (isDisconnecting() || !getAccountSummary()) return fail('not_connected')
  endImpossibleWaits()
  const known = findUpload(fileName)
  if (known?.status && known.status !== 'failed') {
    if (known.status === 'pending') wakeDriveWorker()
    return { ok: true, status: known.status }
  }
  if (!known) {
    const category = driveCategoryForFileName(fileName)
    const image = eligibleRef(fileName)
    if (!category || !image || !isMediaFile(fileName)) return fail('not_eligible')
    announceQueued(queueGeneratedFile(image, fileName, category))
  }
  announceQueued(withDrawing(fileName).filter(sendAgain))
  wakeDriveWorker()
  broadcastDriveStatus()
  return { ok: true, status: 'pending' }
}

/** For what has failed, or lies in the drive of an earlier account. Answers whether it was so. */
function sendAgain(fileName: string): boolean {
  const upload = findUpload(fileName)
  const isEnded = upload !== null && (upload.status === null || upload.status === 'failed')
  if (isEnded) restartEndedUpload(upload.id)
  return isEnded
}

/** Looks whether a file that was sent is still there. One that is gone can be sent again. */
export async function verifyDriveFile(fileName: unknown): Promise<StatusAnswer> {
  if (!isPlainBasename(fileName)) return fail('not_eligible')
  if (isDisconnecting() || getAccountSummary()?.state !== 'connected') return fail('not_connected')
  const upload = findUpload(fileName)
  if (!upload) return { ok: true, status: null }
  const { id, status, driveFileId } = upload
  if (status !== 'done' || !driveFileId) return { ok: true, status }
  // A drive that can't be asked takes nothing back.
  const isThere = await aliveInDrive(driveFileId, authSignal()).catch(() => true)
  if (isThere) return { ok: true, status }
  forgetEndedUpload(id)
  broadcastDriveStatus()
  // It may have gone with its folder.
  lookAfterFolders()
  return { ok: true, status: null }
}

/** Where each file stands. Those that are neither in the queue nor of a kind that can be sent are left out. */
export function getDriveItemStatuses(fileNames: unknown): Record<string, DriveItemStatus> {
  if (!Array.isArray(fileNames) || !getAccountSummary()) return {}
  const names = [...new Set(fileNames.filter(isPlainBasename))].slice(0, DRIVE_STATUS_BATCH_MAX)
  const queued = uploadStatuses(names)
  const others = names.filter((name) => !queued.has(name) && driveCategoryForFileName(name))
  const finished = finishedImageFiles(others.map(recordedName))
  const eligible = others.filter((name) => finished.has(recordedName(name)))
  return Object.fromEntries([
    ...[...queued].map(([name, status]) => [name, { status, eligible: true }] as const),
    ...eligible.map((name) => [name, { status: null, eligible: true }] as const),
  ])
}
