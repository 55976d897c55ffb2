import { textOrEmpty } from '#shared/records.ts'
import { DriveError } from './drive-error.ts'
import { driveApi, driveFetch, dropAnswer, errorFromResponse, readDriveAnswer } from './drive-requests.ts'

const FOLDER_MIME = 'application/vnd.google-apps.folder'
const JSON_TYPE = { 'content-type': 'application/json' }

/** `scopeKey` tells the application's own folders apart, whatever people call them. Answers the folder's id. */
export async function createFolder(
  name: string,
  parentId: string | null,
  scopeKey: string,
  signal?: AbortSignal,
): Promise<string> {
  const response = await driveFetch(driveApi('/files?fields=id'), {
    method: 'POST',
    headers: JSON_TYPE,
    body: JSON.stringify({
      name,
      mimeType: FOLDER_MIME,
      ...(parentId && { parents: [parentId] }),
      appProperties: { corvaneFolder: scopeKey },
    }),
    signal,
  })
  if (!response.ok) {
    const error = await errorFromResponse(response, 'folder create')
    throw error.cls === 'permanent' ? new DriveError('permanent', 'rejected', error.message) : error
  }
  const id = textOrEmpty((await readDriveAnswer(response, signal))['id'])
  if (!id) throw new DriveError('transient', 'unknown', 'Drive returned no folder id.')
  return id
}

export async function renameFolder(
  folderId: string,
  name: string,
  signal?: AbortSignal,
): Promise<'ok' | 'missing'> {
  const response = await driveFetch(driveApi(`/files/${encodeURIComponent(folderId)}?fields=id`), {
    method: 'PATCH',
    headers: JSON_TYPE,
    body: JSON.stringify({ name }),
    signal,
  })
  if (response.status !== 404 && !response.ok) throw await errorFromResponse(response, 'folder rename')
  await dropAnswer(response)
  return response.ok ? 'ok' : 'missing'
}

/** Neither deleted nor thrown away. */
export async function aliveInDrive(id: string, signal?: AbortSignal): Promise<boolean> {
  const response = await lookUp(id, 'alive check', signal)
  return response !== null && (await readDriveAnswer(response, signal))['trashed'] !== true
}

/** Also true for what was thrown away: its id is taken all the same. */
export async function fileExists(id: string, signal?: AbortSignal): Promise<boolean> {
  const response = await lookUp(id, 'dedup check', signal)
  if (response) await dropAnswer(response)
  return response !== null
}

async function lookUp(id: string, context: string, signal?: AbortSignal): Promise<Response | null> {
  const response = await driveFetch(driveApi(`/files/${encodeURIComponent(id)}?fields=id,trashed`), {
    signal,
  })
  if (response.ok) return response
  if (response.status !== 404) throw await errorFromResponse(response, context)
  await dropAnswer(response)
  return null
}

/** An id for one new file. The drive takes it only once, so that a file can't arrive twice. */
export async function reserveFileId(signal: AbortSignal): Promise<string> {
  const response = await driveFetch(driveApi('/files/generateIds?count=1&space=drive&type=files'), { signal })
  if (!response.ok) throw await errorFromResponse(response, 'reserve id')
  const { ids } = await readDriveAnswer(response, signal)
  const id = textOrEmpty(Array.isArray(ids) && ids[0])
  if (!id) throw new DriveError('transient', 'unknown', 'Drive returned no file id.')
  return id
}
