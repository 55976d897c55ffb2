import { fetchWithTimeout, type TimedRequest } from '#main/core/fetch-with-timeout.ts'
import { serviceOrigin } from '#main/core/origins.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, parseRecordOrNull, textOrEmpty } from '#shared/records.ts'
import { classifyThrown, DriveError } from './drive-error.ts'
import { forceRefresh, getAccessToken } from './google-tokens.ts'

/** Both lie on the same origin, the only one that hears of an upload. */
export function driveApi(path: string): string {
  return `${serviceOrigin('googleApi')}/drive/v3${path}`
}

export function driveUpload(query: string): string {
  return `${serviceOrigin('googleApi')}/upload/drive/v3/files${query}`
}

/** Answers with any status but 401: a token that was refused is replaced once. */
export async function driveFetch(address: string, options: TimedRequest = {}): Promise<Response> {
  const refused = await getAccessToken()
  const first = await sendWithToken(address, options, refused)
  if (first.status !== 401) return first
  await dropAnswer(first)
  const second = await sendWithToken(address, options, await forceRefresh(refused))
  if (second.status !== 401) return second
  await dropAnswer(second)
  throw new DriveError('auth', 'needs_reconnect', 'Google no longer accepts the stored access.')
}

function sendWithToken(address: string, options: TimedRequest, token: string): Promise<Response> {
  const headers = { ...(options.headers as Record<string, string>), authorization: `Bearer ${token}` }
  return sendToDrive(address, { ...options, headers })
}

/** A request that gets no answer at all fails with its reason. */
export async function sendToDrive(address: string, options: TimedRequest): Promise<Response> {
  try {
    // The drive never sends elsewhere. With a 308 it asks for more.
    return await fetchWithTimeout(address, { ...options, redirect: 'manual' })
  } catch (error) {
    throw classifyThrown(error, options.signal)
  }
}

/** Read to its end, its connection can take the next request. */
export async function dropAnswer(response: Response): Promise<void> {
  await response.arrayBuffer().catch(() => {})
}

/** The answer's JSON. Without a readable one it is an error of its own. */
export async function readDriveAnswer(
  response: Response,
  signal?: AbortSignal | null,
): Promise<Record<string, unknown>> {
  const text = await response.text().catch((error: unknown) => {
    throw classifyThrown(error, signal)
  })
  const answer = parseRecordOrNull(text)
  if (!answer) throw failure('errors.unreadableAnswer', { label: 'Google Drive', status: response.status })
  return answer
}

const AUTH_REASONS = ['insufficientPermissions', 'authError']
const RATE_REASONS = ['userRateLimitExceeded', 'rateLimitExceeded', 'dailyLimitExceeded', 'quotaExceeded']

/** What a refusal means. `context` names the request in the log. */
export async function errorFromResponse(response: Response, context: string): Promise<DriveError> {
  const { status } = response
  const reason = await refusalReason(response)
  console.error('[gdrive]', context, status, reason)
  if (status === 403 && reason === 'storageQuotaExceeded') {
    return new DriveError('permanent', 'storage_full', 'Google Drive storage is full.')
  }
  if (status === 403 && AUTH_REASONS.includes(reason)) {
    return new DriveError('auth', 'needs_reconnect', 'Drive access was removed.')
  }
  const isBusy = status === 429 || status === 408 || status >= 500
  if (isBusy || (status === 403 && RATE_REASONS.includes(reason))) {
    return new DriveError('transient', 'unknown', `Drive is busy (${status}).`)
  }
  return new DriveError('permanent', 'rejected', `Drive rejected the request (${status}).`)
}

/** For new files, which are refused as not found when their folder is gone. */
export async function uploadErrorFromResponse(response: Response, context: string): Promise<DriveError> {
  if (response.status !== 404) return errorFromResponse(response, context)
  await dropAnswer(response)
  console.error('[gdrive]', context, 404, 'parent missing')
  return new DriveError('transient', 'rejected', 'Drive folder no longer exists.', true)
}

async function refusalReason(response: Response): Promise<string> {
  const answer = parseRecordOrNull(await response.text().catch(() => ''))
  const error = isRecord(answer?.['error']) ? answer['error'] : {}
  const [first]: unknown[] = Array.isArray(error['errors']) ? error['errors'] : []
  return textOrEmpty(isRecord(first) && first['reason']) || textOrEmpty(error['status'])
}
