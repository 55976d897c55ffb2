import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { requireMediaDrive } from '#main/media/media-drive.ts'
import { getMediaDirectory, resolveMediaFilePath } from '#main/media/media-folder.ts'
import { mimeTypeForExtension } from '#main/media/media-names.ts'
import { abortedError, DriveError } from './drive-error.ts'
import { aliveInDrive, reserveFileId, stateInDrive } from './drive-files.ts'
import { forgetLostFolder, resolveFolder } from './drive-folders.ts'
import { replaceContent, uploadFile } from './upload-file.ts'
import { clearReservation, storeReservation, storeUploadFolder, type QueuedUpload } from './upload-queue.ts'

/**
 * Brings one file into the drive and answers its id there. The id is reserved and stored before anything is sent: after
 * a lost answer or a sudden end the next attempt finds the file instead of making it again.
 */
export async function uploadRow(row: QueuedUpload, accountSub: string, signal: AbortSignal): Promise<string> {
  let reserved = row.reserved_file_id
  if (reserved && row.reserved_account_sub !== accountSub) {
    clearReservation(row.id)
    reserved = null
  }
  if (reserved && row.changes !== row.sent_changes && (await renew(row, reserved, signal))) return reserved
  const state = reserved && (await stateInDrive(reserved, signal))
  if (reserved && state === 'there') return reserved
  // What was thrown away after it had arrived is wanted again.
  if (state === 'trashed') {
    clearReservation(row.id)
    reserved = null
  }
  const path = await localFile(row.file_name)
  if (!reserved) {
    reserved = await reserveFileId(signal)
    requireWanted(signal)
    storeReservation(row.id, reserved, accountSub)
  }
  const folderId = await resolveFolder(accountSub, row.folder_scope, signal)
  requireWanted(signal)
  storeUploadFolder(row.id, folderId)
  return send(row, { accountSub, path, folderId, fileId: reserved, signal })
}

/** Gives a file that was sent before what has changed in it since. Answers false when it never arrived. */
async function renew(row: QueuedUpload, fileId: string, signal: AbortSignal): Promise<boolean> {
  // What people have deleted there isn't made again because it has changed here.
  if (!(await aliveInDrive(fileId, signal))) return fileId === row.drive_file_id
  const path = await localFile(row.file_name)
  await replaceContent(fileId, path, mimeTypeForFileName(row.file_name), signal)
  return true
}

interface Sending {
  accountSub: string
  path: string
  folderId: string
  fileId: string
  signal: AbortSignal
}

async function send(
  row: QueuedUpload,
  { accountSub, path, folderId, fileId, signal }: Sending,
): Promise<string> {
  const { file_name: name } = row
  try {
    const mimeType = mimeTypeForFileName(name)
    const result = await uploadFile({ path, name, mimeType, folderId, fileId, uploadId: row.id, signal })
    if (result.kind === 'created') return result.id
  } catch (error) {
    requireWanted(signal)
    if (error instanceof DriveError && error.parentMissing) {
      forgetLostFolder({ accountSub, scopeKey: row.folder_scope, id: folderId })
    }
    if (error instanceof DriveError && error.cls === 'permanent' && error.code === 'rejected') {
      clearReservation(row.id)
    }
    // Such is how a disk looks that was pulled out in the middle.
    if (!(error instanceof DriveError) || error.code === 'file_missing') await requireMediaFolder()
    throw error
  }
  if (await aliveInDrive(fileId, signal)) return fileId
  requireWanted(signal)
  clearReservation(row.id)
  throw new DriveError('transient', 'unknown', 'Reserved Drive id was already used.')
}

/** What isn't a picture. */
const DOCUMENT_TYPES: Record<string, string> = { '.pdf': 'application/pdf', '.zip': 'application/zip' }

export function mimeTypeForFileName(fileName: string): string {
  const extension = extname(fileName).toLowerCase()
  return DOCUMENT_TYPES[extension] ?? mimeTypeForExtension(extension)
}

async function localFile(fileName: string): Promise<string> {
  const found = await resolveMediaFilePath(fileName)
  const isFile = found.ok && (await stat(found.fullPath).catch(() => null))?.isFile()
  if (found.ok && isFile) return found.fullPath
  await requireMediaFolder()
  throw new DriveError('permanent', 'file_missing', 'The local file no longer exists.')
}

/** While the disk with the pictures is away, they wait as they do without a network. */
async function requireMediaFolder(): Promise<void> {
  try {
    await requireMediaDrive(getMediaDirectory())
  } catch {
    throw new DriveError('offline', 'network', 'The disk with the media folder is not connected.')
  }
}

/** What nobody wants any more changes nothing in the queue. */
function requireWanted(signal: AbortSignal): void {
  if (signal.aborted) throw abortedError()
}
