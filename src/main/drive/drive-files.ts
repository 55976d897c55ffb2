import { textOrEmpty } from '#shared/records.ts'
import { DriveError } from './drive-error.ts'
import { driveApi, driveFetch, dropAnswer, errorFromResponse, readDriveAnswer } from './drive-requests.ts'

const FOLDER_MIME = 'application/vnd.google-apps.folder'
const JSON_TYPE = { 'content-type': 'application/json' }

export interface NewFolder {
  /** Reserved before: see `reserveFileId`. */
  id: string
  name: string
  parentId: string | null
  /** Tells the application's own folders apart, whatever people call them. */
  scopeKey: string
}

export async function createFolder(
  { id, name, parentId, scopeKey }: NewFolder,
  signal?: AbortSignal,
): Promise<void> {
  const response = await driveFetch(driveApi('/files?fields=id'), {
    method: 'POST',
    headers: JSON_TYPE,
    body: JSON.stringify({
      id,
      name,
      mimeType: FOLDER_MIME,
      ...(parentId && { parents: [parentId] }),
      appProperties: { corvaneFolder: scopeKey },
    }),
    signal,
  })
  // The id is taken by this very folder, whose answer got lost.
  if (response.ok || response.status === 409) return dropAnswer(response)
  const error = await errorFromResponse(response, 'folder create')
  throw error.cls === 'permanent' ? new DriveError('permanent', 'rejected', error.message) : error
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
  return (await stateInDrive(id, signal)) === 'there'
}

/** What was thrown away, by itself or with its folder, is seen by nobody, but its id is taken. */
export async function stateInDrive(
  id: string,
  signal?: AbortSignal,
): Promise<'there' | 'trashed' | 'missing'> {
  const response = await driveFetch(driveApi(`/files/${encodeURIComponent(id)}?fields=id,trashed`), {
    signal,
  })
  if (response.ok) return (await readDriveAnswer(response, signal))['trashed'] === true ? 'trashed' : 'there'
  if (response.status !== 404) throw await errorFromResponse(response, 'alive check')
  await dropAnswer(response)
  return 'missing'
}

/** An id for one new file or folder. The drive takes it only once, so that nothing can arrive twice. */
export async function reserveFileId(signal?: AbortSignal): Promise<string> {
  const response = await driveFetch(driveApi('/files/generateIds?count=1&space=drive&type=files'), { signal })
  if (!response.ok) throw await errorFromResponse(response, 'reserve id')
  const { ids } = await readDriveAnswer(response, signal)
  const id = textOrEmpty(Array.isArray(ids) && ids[0])
  if (!id) throw new DriveError('transient', 'unknown', 'Drive returned no file id.')
  return id
}
