import { fetchWithTimeout } from '#main/core/fetch-with-timeout.ts'
import { serviceOrigin } from '#main/core/origins.ts'
import { parseRecordOrNull } from '#shared/records.ts'
import { readRefreshToken } from './drive-account.ts'
import { classifyThrown, DriveError } from './drive-error.ts'
import { googleClient } from './google-client.ts'

/** Used no longer than until shortly before its end: the request still has to arrive. */
const EXPIRY_MARGIN_MS = 60_000
const DEFAULT_LIFE_SECONDS = 3600

/** Answers to a refresh by which Google says that people have to sign in again. */
const FINAL_REFUSALS = ['invalid_grant', 'invalid_client', 'unauthorized_client']

/**
 * Raised by every sign-in and every disconnect. What belongs to an earlier one, a token or the outcome of an upload,
 * counts for nothing.
 */
let epoch = 0
let epochEnd = new AbortController()
let access: { token: string; expiresAt: number } | null = null
let refreshing: Promise<string> | null = null

export function getAuthEpoch(): number {
  return epoch
}

/** Aborted as soon as another account takes over, or none does: no request may go on with the next one's token. */
export function authSignal(): AbortSignal {
  return epochEnd.signal
}

export function bumpAuthEpoch(): number {
  clearAccessToken()
  epochEnd.abort()
  epochEnd = new AbortController()
  epoch += 1
  return epoch
}

export function clearAccessToken(): void {
  access = null
  refreshing = null
}

/** Access tokens live in memory only. */
export function keepAccessToken(token: string, lifeSeconds: unknown): void {
  const seconds = typeof lifeSeconds === 'number' ? lifeSeconds : DEFAULT_LIFE_SECONDS
  access = { token, expiresAt: Date.now() + seconds * 1000 }
}

export async function getAccessToken(): Promise<string> {
  if (access && access.expiresAt > Date.now() + EXPIRY_MARGIN_MS) return access.token
  return startRefresh()
}

/** For a token that the drive has refused, unless another request has replaced it meanwhile. */
export async function forceRefresh(refused: string | null = access?.token ?? null): Promise<string> {
  if (access?.token === refused) access = null
  return getAccessToken()
}

/** Whoever needs a token while one is on its way gets the same. */
function startRefresh(): Promise<string> {
  if (refreshing) return refreshing
  const refresh = refreshAccessToken(epoch).finally(() => {
    if (refreshing === refresh) refreshing = null
  })
  refreshing = refresh
  return refresh
}

async function refreshAccessToken(startedIn: number): Promise<string> {
  const refreshToken = await readRefreshToken()
  if (!refreshToken) throw new DriveError('auth', 'needs_reconnect', 'No usable refresh token.')
  const { ok, status, answer } = await requestToken({
    grant_type: 'refresh_token',
    refresh_token: refreshToken,
  }).catch((error: unknown) => {
    throw classifyThrown(error)
  })
  const token = answer['access_token']
  if (!ok || typeof token !== 'string') {
    console.error('[gdrive] token refresh failed', status, answer['error'])
    if (FINAL_REFUSALS.includes(String(answer['error']))) {
      throw new DriveError('auth', 'needs_reconnect', 'Google no longer accepts the stored access.')
    }
    throw new DriveError('transient', 'unknown', `Token refresh failed (${status}).`)
  }
  if (startedIn === epoch) keepAccessToken(token, answer['expires_in'])
  return token
}

/** The application's own id and secret go along with every request for tokens. */
export async function requestToken(fields: Record<string, string>, signal?: AbortSignal) {
  const { id = '', secret = '' } = googleClient() ?? {}
  const response = await postForm(
    tokenAddress('/token'),
    { ...fields, client_id: id, client_secret: secret },
    signal,
  )
  const { ok, status } = response
  return { ok, status, answer: await readAnswer(response) }
}

/** Answers whether the token is worthless for sure. */
export async function revokeToken(token: string): Promise<boolean> {
  try {
    const response = await postForm(tokenAddress('/revoke'), { token })
    const { error } = await readAnswer(response)
    return response.ok || (response.status === 400 && error === 'invalid_token')
  } catch {
    return false
  }
}

function tokenAddress(path: string): string {
  return serviceOrigin('googleTokens') + path
}

export function postForm(
  address: string,
  fields: Record<string, string>,
  signal?: AbortSignal,
): Promise<Response> {
  return fetchWithTimeout(address, {
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded', accept: 'application/json' },
    body: new URLSearchParams(fields).toString(),
    signal,
  })
}

/** A gateway may answer with a page: then nothing is known but the status. */
async function readAnswer(response: Response): Promise<Record<string, unknown>> {
  return parseRecordOrNull(await response.text()) ?? {}
}
