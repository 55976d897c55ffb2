import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { isDisconnecting } from './account-changes.ts'
import { getAccountSummary, setAccountState } from './drive-account.ts'
import { DriveError } from './drive-error.ts'
import {
  DRIVE_BACKOFF_BASE_MS,
  DRIVE_BACKOFF_MAX_MS,
  DRIVE_CONCURRENCY,
  DRIVE_MAX_ATTEMPTS,
  DRIVE_OFFLINE_RECHECK_MAX_MS,
} from './drive-limits.ts'
import { broadcastDriveStatus } from './drive-status.ts'
import { isDriveConfigured } from './google-client.ts'
import { getAuthEpoch } from './google-tokens.ts'
import { isDeletedPicture } from './sendable-files.ts'
import {
  claimNext,
  forgetEndedUpload,
  markUploadDone,
  nextDueAt,
  noteFailedAttempt,
  putUploadBack,
  requeueInterruptedDriveUploads,
  type QueuedUpload,
} from './upload-queue.ts'
import { uploadRow } from './upload-row.ts'

let running = false
let timer: NodeJS.Timeout | undefined
const inFlight = new Map<string, AbortController>()

/** While nothing gets through, one file at a time tries whether it does again. */
let offlineUntil = 0
let offlineProbes = 0

export function startDriveWorker(): void {
  running = true
  scheduleTick(0)
}

/** Nothing that is under way changes anything any more. */
export function stopDriveWorker(): void {
  running = false
  clearTimeout(timer)
  timer = undefined
  abortUploads()
  endOfflinePause()
}

/** There is something new to send. */
export function wakeDriveWorker(): void {
  if (!running) {
    if (getAccountSummary()?.state === 'connected') startDriveWorker()
  } else if (!timer || inFlight.size < DRIVE_CONCURRENCY) scheduleTick(0)
}

export function startDriveSyncOnLaunch(): void {
  try {
    if (isDriveConfigured() && getAccountSummary()?.state === 'connected') startDriveWorker()
  } catch (error) {
    captureHandled(error, 'gdrive-start')
  }
}

/** Google no longer lets the studio in. Everything waits until people have signed in again. */
export function enterNeedsReconnect(): void {
  const isNews = setAccountState('needs_reconnect')
  abortUploads()
  requeueInterruptedDriveUploads()
  broadcastDriveStatus(isNews ? { type: 'needs_reconnect' } : undefined)
}

export function endOfflinePause(): void {
  offlineUntil = 0
  offlineProbes = 0
}

function abortUploads(): void {
  for (const upload of inFlight.values()) upload.abort()
  inFlight.clear()
}

function scheduleTick(delay: number): void {
  if (!running) return
  clearTimeout(timer)
  timer = setTimeout(
    () => {
      timer = undefined
      try {
        tick()
      } catch (error) {
        captureHandled(error, 'gdrive-worker')
        // Such as a database that is busy for too long.
        scheduleTick(DRIVE_BACKOFF_BASE_MS)
      }
    },
    // After a change of the clock a file can be due in years, for which a timer would fire at once, again and again.
    Math.min(Math.max(0, delay), DRIVE_BACKOFF_MAX_MS),
  ).unref()
}

function tick(): void {
  const account = getAccountSummary()
  if (!running || isDisconnecting() || !isDriveConfigured() || account?.state !== 'connected') return
  const now = Date.now()
  if (offlineUntil > now) return scheduleTick(offlineUntil - now)
  const most = offlineProbes > 0 ? 1 : DRIVE_CONCURRENCY
  while (inFlight.size < most) {
    const row = claimNext(Date.now())
    if (!row) break
    void runUpload(row, account.accountSub)
  }
  // Every upload that ends looks for the next one.
  const due = inFlight.size === 0 ? nextDueAt() : null
  if (due !== null) scheduleTick(due - Date.now())
}

async function runUpload(row: QueuedUpload, accountSub: string): Promise<void> {
  const epoch = getAuthEpoch()
  const own = new AbortController()
  inFlight.set(row.id, own)
  const isStale = () => own.signal.aborted || epoch !== getAuthEpoch()
  try {
    const outcome = await uploadRow(row, accountSub, own.signal).catch((error: unknown) => {
      if (error instanceof DriveError) return error
      if (!isStale()) captureHandled(error, 'gdrive-upload')
      return new DriveError('transient', 'unknown', 'Unexpected upload error.')
    })
    if (isStale()) return
    if (outcome instanceof DriveError) settleFailure(row, outcome)
    else settleSuccess(row, outcome)
  } catch (error) {
    // The database refused: the next start takes the file up again.
    captureHandled(error, 'gdrive-upload')
  } finally {
    if (inFlight.get(row.id) === own) inFlight.delete(row.id)
    scheduleTick(0)
  }
}

function settleSuccess(row: QueuedUpload, driveFileId: string): void {
  endOfflinePause()
  markUploadDone(row.id, driveFileId, row.changes)
  broadcastDriveStatus({ type: 'item', fileName: row.file_name, status: 'done' })
}

function settleFailure(row: QueuedUpload, { cls, code }: DriveError): void {
  const { id, file_name: fileName } = row
  const waits = () => broadcastDriveStatus({ type: 'item', fileName, status: 'pending' })
  if (cls === 'offline') {
    putUploadBack(id)
    offlineUntil = Date.now() + driveOfflineDelayMs(offlineProbes)
    offlineProbes += 1
    return waits()
  }
  // It wasn't this upload that was stopped, but another one whose folder it was waiting for.
  if (cls === 'aborted') return putUploadBack(id)
  endOfflinePause()
  if (cls === 'auth') {
    putUploadBack(id)
    return enterNeedsReconnect()
  }
  const attempts = row.attempts + 1
  if (cls === 'transient' && attempts < DRIVE_MAX_ATTEMPTS) {
    noteFailedAttempt(id, { attempts, code, retryAt: Date.now() + driveBackoffMs(attempts) })
    return waits()
  }
  noteFailedAttempt(id, { attempts, code, retryAt: null })
  if (code === 'file_missing' && isDeletedPicture(fileName)) {
    // Nobody misses it in the drive.
    forgetEndedUpload(id)
    return broadcastDriveStatus()
  }
  broadcastDriveStatus({ type: 'failed', fileName, code })
}

/** Twice as long after each failure, and never quite the same for two files. */
export function driveBackoffMs(attempts: number): number {
  const doublings = Math.max(1, Math.trunc(attempts)) - 1
  const base = Math.min(DRIVE_BACKOFF_BASE_MS * 2 ** doublings, DRIVE_BACKOFF_MAX_MS)
  return Math.round(base * (0.8 + Math.random() * 0.4))
}

export function driveOfflineDelayMs(probes: number): number {
  const doublings = Math.max(0, Math.trunc(probes))
  return Math.min(DRIVE_BACKOFF_BASE_MS * 2 ** doublings, DRIVE_OFFLINE_RECHECK_MAX_MS)
}
