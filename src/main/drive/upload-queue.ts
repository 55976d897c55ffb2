import { randomUUID } from 'node:crypto'
import type { DriveStatus, DriveUploadStatus } from '#bridge/drive-status.ts'
import { statement } from '#main/core/database/database.ts'
import type { DriveCategory } from '#shared/drive/drive-sync.ts'
import { DRIVE_BACKOFF_MAX_MS } from './drive-limits.ts'

/** A row of `drive_uploads`: what the uploads themselves need of it. */
export interface QueuedUpload {
  id: string
  file_name: string
  folder_scope: string
  reserved_file_id: string | null
  reserved_account_sub: string | null
  /** The id that the file got in the drive once it was there. */
  drive_file_id: string | null
  attempts: number
  changes: number
  sent_changes: number
}

export interface NewUpload {
  generationId: string
  fileName: string
  category: DriveCategory
  folderScope: string
}

/** Answers false for a file that is in the queue already, whatever became of it. */
export function insertUpload({ generationId, fileName, category, folderScope }: NewUpload): boolean {
  const now = Date.now()
  const { changes } = statement(
    `INSERT OR IGNORE INTO drive_uploads
       (id, source, generated_image_id, file_name, category, folder_scope, status, attempts,
        next_attempt_at, created_at, updated_at)
     VALUES (?, 'media', ?, ?, ?, ?, 'pending', 0, ?, ?, ?)`,
  ).run(randomUUID(), generationId, fileName, category, folderScope, now, now, now)
  return changes > 0
}

/** The next file that is due. From then on it belongs to the caller alone. */
export function claimNext(now: number): QueuedUpload | null {
  const row = statement(
    `UPDATE drive_uploads SET status = 'uploading', updated_at = ? WHERE status = 'pending' AND id = (
       SELECT id FROM drive_uploads WHERE status = 'pending' AND next_attempt_at <= ?
       ORDER BY next_attempt_at, created_at LIMIT 1
     ) RETURNING *`,
  ).get(now, now)
  return (row as unknown as QueuedUpload | undefined) ?? null
}

/** When the next waiting file is due; null when none is waiting. */
export function nextDueAt(): number | null {
  const row = statement(
    `SELECT MIN(next_attempt_at) AS due FROM drive_uploads WHERE status = 'pending'`,
  ).get()
  return typeof row?.['due'] === 'number' ? row['due'] : null
}

/** `sentChanges` is what `changes` was before the file was read. One that has changed on its way waits again. */
export function markUploadDone(id: string, driveFileId: string, sentChanges = 0): void {
  statement(
    `UPDATE drive_uploads SET status = IIF(changes = ?, 'done', 'pending'), drive_file_id = ?, sent_changes = ?,
       last_error = NULL, updated_at = ? WHERE id = ?`,
  ).run(sentChanges, driveFileId, sentChanges, Date.now(), id)
}

export function noteChangedFile(fileName: string): void {
  statement(`UPDATE drive_uploads SET changes = changes + 1 WHERE source = 'media' AND file_name = ?`).run(
    fileName,
  )
}

/** It waits again, as if nothing had been tried. */
export function putUploadBack(id: string): void {
  const now = Date.now()
  statement(
    `UPDATE drive_uploads SET status = 'pending', next_attempt_at = ?, updated_at = ? WHERE id = ?`,
  ).run(now, now, id)
}

export interface FailedAttempt {
  attempts: number
  code: string
  /** When to try again; null gives it up. */
  retryAt: number | null
}

export function noteFailedAttempt(id: string, { attempts, code, retryAt }: FailedAttempt): void {
  statement(
    `UPDATE drive_uploads SET status = ?, attempts = ?, last_error = ?,
       next_attempt_at = COALESCE(?, next_attempt_at), updated_at = ? WHERE id = ?`,
  ).run(retryAt === null ? 'failed' : 'pending', attempts, code, retryAt, Date.now(), id)
}

export function storeReservation(id: string, fileId: string, accountSub: string): void {
  statement(
    `UPDATE drive_uploads SET reserved_file_id = ?, reserved_account_sub = ?, updated_at = ? WHERE id = ?`,
  ).run(fileId, accountSub, Date.now(), id)
}

export function clearReservation(id: string): void {
  statement(
    `UPDATE drive_uploads SET reserved_file_id = NULL, reserved_account_sub = NULL, folder_id = NULL, updated_at = ?
     WHERE id = ?`,
  ).run(Date.now(), id)
}

export function storeUploadFolder(id: string, folderId: string): void {
  statement('UPDATE drive_uploads SET folder_id = ?, updated_at = ? WHERE id = ?').run(
    folderId,
    Date.now(),
    id,
  )
}

/** No wait is longer. What is due later was put off while the clock was wrong. */
const LONGEST_WAIT_MS = 1.2 * DRIVE_BACKOFF_MAX_MS

export function endImpossibleWaits(): void {
  const now = Date.now()
  statement(
    `UPDATE drive_uploads SET next_attempt_at = ?, updated_at = ? WHERE status = 'pending' AND next_attempt_at > ?`,
  ).run(now, now, now + LONGEST_WAIT_MS)
}

/** What the last run or the last sign-in left under way. */
export function requeueInterruptedDriveUploads(): number {
  endImpossibleWaits()
  const now = Date.now()
  const { changes } = statement(
    `UPDATE drive_uploads SET status = 'pending', next_attempt_at = ?, updated_at = ? WHERE status = 'uploading'`,
  ).run(now, now)
  return Number(changes)
}

/** With a new account, or none, nothing that still waits is sent by itself. */
export function failOpenUploads(): void {
  statement(
    `UPDATE drive_uploads SET status = 'failed', last_error = 'disconnected', updated_at = ?
     WHERE status IN ('pending', 'uploading')`,
  ).run(Date.now())
}

const BEGIN_ANEW = `SET status = 'pending', attempts = 0, last_error = NULL, next_attempt_at = ?, updated_at = ?`

export function restartFailedUploads(): number {
  const now = Date.now()
  const { changes } = statement(`UPDATE drive_uploads ${BEGIN_ANEW} WHERE status = 'failed'`).run(now, now)
  return Number(changes)
}

/** What lies in the drive of this account as it was before it changed here. Answers the names. */
export function restartChangedUploads(): string[] {
  const now = Date.now()
  const rows = statement(
    `UPDATE drive_uploads ${BEGIN_ANEW} WHERE status = 'done' AND changes <> sent_changes
       AND reserved_account_sub = (SELECT account_sub FROM drive_account) RETURNING file_name`,
  ).all(now, now)
  return rows.map((row) => String(row['file_name']))
}

export function restartEndedUpload(id: string): void {
  const now = Date.now()
  statement(`UPDATE drive_uploads ${BEGIN_ANEW} WHERE id = ? AND status IN ('failed', 'done')`).run(
    now,
    now,
    id,
  )
}

/** Null for what went to the drive of an earlier account: in this one's the file isn't. */
const STATUS_HERE = `CASE WHEN status = 'done' AND reserved_account_sub <> (SELECT account_sub FROM drive_account)
  THEN NULL ELSE status END AS status`

export interface UploadState {
  id: string
  status: DriveUploadStatus
  driveFileId: string | null
}

export function findUpload(fileName: string): UploadState | null {
  const row = statement(
    `SELECT id, ${STATUS_HERE}, drive_file_id FROM drive_uploads WHERE source = 'media' AND file_name = ?`,
  ).get(fileName)
  if (!row) return null
  const { id, status, drive_file_id: driveFileId } = row
  return {
    id: String(id),
    status: status as DriveUploadStatus,
    driveFileId: typeof driveFileId === 'string' ? driveFileId : null,
  }
}

/** Where those of the files stand that are in the queue. */
export function uploadStatuses(fileNames: readonly string[]): Map<string, DriveUploadStatus> {
  const rows = statement(
    `SELECT file_name, ${STATUS_HERE} FROM drive_uploads
     WHERE source = 'media' AND file_name IN (SELECT value FROM json_each(?))`,
  ).all(JSON.stringify(fileNames))
  return new Map(rows.map((row) => [String(row['file_name']), row['status'] as DriveUploadStatus]))
}

/** The file can be sent anew afterwards. */
export function forgetEndedUpload(id: string): void {
  statement(`DELETE FROM drive_uploads WHERE id = ? AND status IN ('failed', 'done')`).run(id)
}

/** The files can be sent anew afterwards. Answers how many there were. */
export function forgetUploadsIn(folderId: string): number {
  const { changes } = statement(`DELETE FROM drive_uploads WHERE folder_id = ? AND status = 'done'`).run(
    folderId,
  )
  return Number(changes)
}

/** Those whose file was gone when their turn came. */
export function uploadsWithoutFile(): { id: string; fileName: string }[] {
  return statement(
    `SELECT id, file_name FROM drive_uploads WHERE status = 'failed' AND last_error = 'file_missing'`,
  )
    .all()
    .map((row) => ({ id: String(row['id']), fileName: String(row['file_name']) }))
}

export function countUploads(): DriveStatus['counts'] {
  const counts = { pending: 0, uploading: 0, failed: 0, done: 0 }
  for (const row of statement('SELECT status, COUNT(*) AS count FROM drive_uploads GROUP BY status').all()) {
    const status = String(row['status'])
    if (Object.hasOwn(counts, status)) counts[status as keyof typeof counts] = Number(row['count'])
  }
  return counts
}
