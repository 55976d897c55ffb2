/*
 * Connects a Google account by the authorization code flow with PKCE and saves what it grants.
 * `connectAccount` lets one attempt run at a time and hands it to `signIn`, which listens on a
 * loopback port, opens the consent page and waits for the browser to return with a code.
 * `exchangeCode` turns that code into tokens, checks them and only then stores the account. The
 * browser's tab is answered last, so its title tells how the whole attempt ended. Expected
 * failures come back as codes instead of being thrown.
 */
import { createHash, randomBytes } from 'node:crypto'
import { isSecretStorageAvailable } from '#desktop/secrets.ts'
import { openOwnAddress } from '#desktop/shell.ts'
import { serviceOrigin } from '#main/core/origins.ts'
import { isRecord, parseRecordOrNull, textOrEmpty, textStart, trimmedText } from '#shared/records.ts'
import { onlyAttempt } from './account-changes.ts'
import { saveAccount } from './drive-account.ts'
import { classifyThrown } from './drive-error.ts'
import { DRIVE_PAGE_TITLE_MAX } from './drive-limits.ts'
import { DRIVE_FILE_SCOPE, googleClient, REQUESTED_SCOPES } from './google-client.ts'
import { bumpAuthEpoch, keepAccessToken, requestToken, revokeToken } from './google-tokens.ts'
import { startLoopbackServer, type LoopbackServer } from './loopback-server.ts'

export type ConnectResult = { ok: true; sub: string; email: string } | { ok: false; code: string }

interface PageTitles {
  successTitle: string
  failureTitle: string
  scopeMissingTitle: string
}

/**
 * Has people choose a Google account in their own browser and keeps what it grants. `payload` holds the titles of the
 * page on which the browser ends.
 */
export async function connectAccount(payload: unknown): Promise<ConnectResult> {
  if (!googleClient()) return failed('not_configured')
  const result = await onlyAttempt<ConnectResult>(async (signal) => {
    if (!(await isSecretStorageAvailable())) return failed('secure_storage_unavailable')
    return signIn(readTitles(payload), signal)
  })
  // The callback always ends in a result, so an empty one means that `onlyAttempt` didn't run it.
  return result ?? failed('connect_in_progress')
}

function readTitles(payload: unknown): PageTitles {
  const given = isRecord(payload) ? payload : {}
  const clipTitle = (title: unknown, fallback: string) =>
    textStart(trimmedText(title) ?? fallback, DRIVE_PAGE_TITLE_MAX)
  // Worked out first because it is also the fallback for `scopeMissingTitle`.
  const failureTitle = clipTitle(given['failureTitle'], 'Google Drive was not connected')
  return {
    successTitle: clipTitle(given['successTitle'], 'Google Drive connected'),
    failureTitle,
    scopeMissingTitle: clipTitle(given['scopeMissingTitle'], failureTitle),
  }
}

async function signIn(titles: PageTitles, signal: AbortSignal): Promise<ConnectResult> {
  // The verifier stays here until the exchange and only its hash goes into the address; `state`
  // travels openly and must come back unchanged.
  const verifier = randomText()
  const state = randomText()
  let server: LoopbackServer
  try {
    server = await startLoopbackServer({ state, ...titles })
  } catch (error) {
    console.error('[gdrive] cannot listen for the browser', error)
    return failed('unknown')
  }
  // A signal that was aborted while the server started fires no further event, so that case is
  // handled directly.
  if (signal.aborted) server.cancel()
  else signal.addEventListener('abort', server.cancel)
  const openBrowser = async () => {
    if (!signal.aborted) await openOwnAddress(consentAddress(server.redirectUri, state, verifier))
  }
  // `failureOf` settles only when the browser can't be opened; otherwise the server alone decides.
  const outcome = await Promise.race([server.outcome, failureOf(openBrowser)])
  if (!outcome.ok) {
    // Needed when the browser didn't open: the server would otherwise listen until its time limit.
    // After an outcome of its own this does nothing.
    server.cancel()
    return outcome
  }
  const result = await exchangeCode({ code: outcome.code, verifier, redirectUri: server.redirectUri }, signal)
  // With `undefined`, `answerTab` picks the success or failure title itself.
  const title = !result.ok && result.code === 'drive_scope_missing' ? titles.scopeMissingTitle : undefined
  server.answerTab(result.ok, title)
  return result
}

/** Some systems answer only once the browser is closed again. So nothing but a failure is waited for. */
async function failureOf(openBrowser: () => Promise<void>): Promise<{ ok: false; code: string }> {
  try {
    await openBrowser()
  } catch {
    // The system's own words may repeat the address.
    console.error('[gdrive] cannot open the browser')
    return failed('no_browser')
  }
  // Never settles, which leaves the race to the server's outcome.
  return new Promise(() => {})
}

function consentAddress(redirectUri: string, state: string, verifier: string): string {
  const address = new URL('/o/oauth2/v2/auth', serviceOrigin('googleSignIn'))
  address.search = new URLSearchParams({
    client_id: googleClient()?.id ?? '',
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: REQUESTED_SCOPES,
    state,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    access_type: 'offline',
    // Without it only the very first consent brings a token that lasts.
    prompt: 'consent',
  }).toString()
  return address.href
}

interface ConsentCode {
  code: string
  verifier: string
  redirectUri: string
}

async function exchangeCode(consent: ConsentCode, signal: AbortSignal): Promise<ConnectResult> {
  const fields = {
    grant_type: 'authorization_code',
    code: consent.code,
    code_verifier: consent.verifier,
    redirect_uri: consent.redirectUri,
  }
  let exchange: Awaited<ReturnType<typeof requestToken>>
  try {
    exchange = await requestToken(fields, signal)
  } catch (error) {
    const { cls } = classifyThrown(error, signal)
    if (cls === 'aborted') return failed('connect_cancelled')
    return failed(cls === 'offline' ? 'network' : 'token_exchange_failed')
  }
  const { ok, status, answer } = exchange
  const accessToken = textOrEmpty(answer['access_token'])
  const refreshToken = textOrEmpty(answer['refresh_token'])
  const identity = decodeIdToken(answer['id_token'])
  // A missing refresh token counts as a failure too, even if the access token is there: the saved
  // account is built on it.
  if (!ok || !accessToken || !refreshToken || !identity) {
    console.error('[gdrive] code exchange failed', status, answer['error'])
    if (accessToken) void revokeToken(accessToken)
    return failed('token_exchange_failed')
  }
  const scope = textOrEmpty(answer['scope'])
  // Compares whole entries of the space-separated list, so a longer scope that merely contains
  // this one doesn't count. People can refuse single permissions on the consent page.
  if (!scope.split(/\s+/).includes(DRIVE_FILE_SCOPE)) {
    void revokeToken(refreshToken)
    return failed('drive_scope_missing')
  }
  try {
    await saveAccount({ ...identity, refreshToken, scope })
  } catch (error) {
    console.error('[gdrive] cannot keep the account', error)
    void revokeToken(refreshToken)
    return failed('secure_storage_unavailable')
  }
  // Comes after saving, so a failed save returns before the token state is touched.
  bumpAuthEpoch()
  keepAccessToken(accessToken, answer['expires_in'])
  return { ok: true, ...identity }
}

/** Who has signed in. The token came straight from Google, so its signature tells nothing new. */
export function decodeIdToken(idToken: unknown): { sub: string; email: string } | null {
  // An ID token has three parts joined by dots, and the middle one holds the claims: `a.b.c` gives
  // `b`. Without a `sub` there is no identity, while a missing email becomes empty text.
  const content = textOrEmpty(idToken).split('.')[1] ?? ''
  const identity = parseRecordOrNull(Buffer.from(content, 'base64url').toString('utf8'))
  const sub = textOrEmpty(identity?.['sub'])
  return sub ? { sub, email: textOrEmpty(identity?.['email']) } : null
}

/** 43 characters that nobody can guess. */
function randomText(): string {
  // 32 bytes are 256 bits; at 6 bits a character that makes 43 without padding, the shortest
  // verifier that PKCE allows.
  return randomBytes(32).toString('base64url')
}

function failed<Code extends string>(code: Code): { ok: false; code: Code } {
  return { ok: false, code }
}
