import { open, readFile, stat, type FileHandle } from 'node:fs/promises'
import { serviceOrigin } from '#main/core/origins.ts'
import { parseRecordOrNull, textOrEmpty } from '#shared/records.ts'
import { DriveError } from './drive-error.ts'
import {
  DRIVE_CHUNK_BYTES,
  DRIVE_MIN_BYTES_PER_SECOND,
  DRIVE_RESUMABLE_THRESHOLD_BYTES,
} from './drive-limits.ts'
import {
  driveFetch,
  driveUpload,
  dropAnswer,
  errorFromResponse,
  readDriveAnswer,
  sendToDrive,
  uploadErrorFromResponse,
} from './drive-requests.ts'

export interface UploadRequest {
  path: string
  name: string
  mimeType: string
  folderId: string
  /** Reserved before: see `reserveFileId`. */
  fileId: string
  /** Noted with the file, so that one of ours can be told from others. */
  uploadId: string
  signal: AbortSignal
}

/** `conflict`: the reserved id is taken, most likely by this very file, whose answer got lost. */
export type UploadResult = { kind: 'created'; id: string } | { kind: 'conflict' }

const LONGEST_SESSIONS = 2

export async function uploadFile(request: UploadRequest): Promise<UploadResult> {
  const { size } = await stat(request.path)
  return size > DRIVE_RESUMABLE_THRESHOLD_BYTES ? resumableUpload(request, size) : multipartUpload(request)
}

export async function multipartUpload(request: UploadRequest): Promise<UploadResult> {
  const content = await readFile(request.path)
  const boundary = `corvane-${Math.random().toString(36).slice(2)}${Date.now().toString(36)}`
  const body = Buffer.concat([
    Buffer.from(
      [
        `--${boundary}`,
        'Content-Type: application/json; charset=UTF-8',
        '',
        describeFile(request),
        `--${boundary}`,
        `Content-Type: ${request.mimeType}`,
        '',
        '',
      ].join('\r\n'),
    ),
    content,
    Buffer.from(`\r\n--${boundary}--\r\n`),
  ])
  const response = await driveFetch(driveUpload('?uploadType=multipart&fields=id'), {
    method: 'POST',
    headers: { 'content-type': `multipart/related; boundary=${boundary}` },
    body,
    signal: request.signal,
    timeoutMs: driveRequestTimeoutMs(content.length),
  })
  if (response.ok) {
    const { id } = await readDriveAnswer(response, request.signal)
    return { kind: 'created', id: textOrEmpty(id) || request.fileId }
  }
  if (response.status !== 409) throw await uploadErrorFromResponse(response, 'upload')
  await dropAnswer(response)
  return { kind: 'conflict' }
}

/** The file keeps its id, its name and its place. In one piece: only drawings change after they were sent. */
export async function replaceContent(
  fileId: string,
  path: string,
  mimeType: string,
  signal: AbortSignal,
): Promise<void> {
  const content = await readFile(path)
  const response = await driveFetch(
    driveUpload(`/${encodeURIComponent(fileId)}?uploadType=media&fields=id`),
    {
      method: 'PATCH',
      headers: { 'content-type': mimeType },
      body: content,
      signal,
      timeoutMs: driveRequestTimeoutMs(content.length),
    },
  )
  if (!response.ok) throw await errorFromResponse(response, 'content update')
  await dropAnswer(response)
}

/** Piece by piece: whatever the file's size, no more than one of them is in memory. */
export async function resumableUpload(request: UploadRequest, size: number): Promise<UploadResult> {
  const file = await open(request.path)
  try {
    for (let session = 0; session < LONGEST_SESSIONS; session += 1) {
      const address = await startSession(request, size)
      if (address === 'conflict') return { kind: 'conflict' }
      const result = await sendPieces(request, file, size, address)
      if (result) return result
    }
  } finally {
    await file.close()
  }
  throw new DriveError('transient', 'unknown', 'Upload session expired twice.')
}

/** The session's address is as secret as a token. `conflict`: the reserved id is taken. */
export async function startSession(request: UploadRequest, size: number): Promise<string> {
  const response = await driveFetch(driveUpload('?uploadType=resumable&fields=id'), {
    method: 'POST',
    headers: {
      'content-type': 'application/json; charset=UTF-8',
      'x-upload-content-type': request.mimeType,
      'x-upload-content-length': String(size),
    },
    body: describeFile(request),
    signal: request.signal,
  })
  if (response.status !== 409 && !response.ok)
    throw await uploadErrorFromResponse(response, 'resumable start')
  await dropAnswer(response)
  if (response.status === 409) return 'conflict'
  const address = response.headers.get('location')
  if (!address?.startsWith(`${serviceOrigin('googleApi')}/`)) {
    throw new DriveError('transient', 'unknown', 'Drive returned an unexpected upload location.')
  }
  return address
}

/** Null when the session has expired meanwhile. */
async function sendPieces(
  request: UploadRequest,
  file: FileHandle,
  size: number,
  address: string,
): Promise<UploadResult | null> {
  const mostRequests = Math.ceil(size / DRIVE_CHUNK_BYTES) + 2
  let offset = 0
  for (let sent = 0; sent < mostRequests; sent += 1) {
    const piece = await readPiece(file, offset, Math.min(DRIVE_CHUNK_BYTES, size - offset))
    const response = await sendToDrive(address, {
      method: 'PUT',
      headers: { 'content-range': contentRange(offset, piece.length, size) },
      body: piece,
      signal: request.signal,
      timeoutMs: driveRequestTimeoutMs(piece.length),
    })
    const { status } = response
    if (status === 200 || status === 201) {
      // The last piece has arrived: the file is there, even when the answer can't be read.
      const answer = parseRecordOrNull(await response.text().catch(() => ''))
      return { kind: 'created', id: textOrEmpty(answer?.['id']) || request.fileId }
    }
    if (![308, 404, 409, 410].includes(status)) throw await errorFromResponse(response, 'resumable chunk')
    await dropAnswer(response)
    if (status === 409) return { kind: 'conflict' }
    if (status !== 308) return null
    const arrived = arrivedBytes(response)
    if (arrived <= offset) throw new DriveError('transient', 'unknown', 'Upload made no progress.')
    offset = arrived
  }
  throw new DriveError('transient', 'unknown', 'Upload exceeded its request budget.')
}

/** An empty piece asks where the upload stands: all has arrived, but the drive hasn't said that the file is there. */
function contentRange(offset: number, length: number, size: number): string {
  return length > 0 ? `bytes ${offset}-${offset + length - 1}/${size}` : `bytes */${size}`
}

/** The drive may have taken less than it was sent. */
function arrivedBytes(response: Response): number {
  const last = /bytes=0-(\d+)/.exec(response.headers.get('range') ?? '')?.[1]
  return last === undefined ? 0 : Number(last) + 1
}

async function readPiece(file: FileHandle, offset: number, length: number): Promise<Buffer<ArrayBuffer>> {
  const piece = Buffer.allocUnsafeSlow(length)
  let filled = 0
  while (filled < length) {
    const { bytesRead } = await file.read(piece, filled, length - filled, offset + filled)
    if (bytesRead === 0) {
      throw new DriveError('permanent', 'file_missing', 'The local file changed during upload.')
    }
    filled += bytesRead
  }
  return piece
}

/** The order of the keys is part of what was agreed with the drive's first files. */
function describeFile({ fileId, name, folderId, uploadId }: UploadRequest): string {
  return JSON.stringify({ id: fileId, name, parents: [folderId], appProperties: { corvaneId: uploadId } })
}

/** Grows with what is sent, so that a slow line isn't taken for a broken one. */
export function driveRequestTimeoutMs(bytes: number): number {
  return 30_000 + Math.ceil((Math.max(0, bytes) / DRIVE_MIN_BYTES_PER_SECOND) * 1000)
}
