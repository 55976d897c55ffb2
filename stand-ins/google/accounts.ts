/*
 * Plays the OAuth sign-in of a desktop application with its state held in memory. The consent page
 * leads to consent, which sends the browser back with a code; token exchanges that code, or later
 * a refresh token, for an access token; and holderOf tells the drive who is calling. The maps
 * inside createAccounts are shared by these steps, and each call of createAccounts starts with
 * empty ones. Both revoke and endAccess clear a person's tokens, after which a new consent is
 * needed.
 */
import { createHash, randomBytes } from 'node:crypto'
import type { Answer, ReceivedRequest } from '../stand-in.ts'
import { consentPage } from './pages.ts'
import type { GoogleAccount } from './records.ts'

/**
 * The token route refuses a request unless both values match, so the application has to be
 * configured with them.
 */
export const CLIENT = { id: 'stand-in.apps.googleusercontent.com', secret: 'GOCSPX-stand-in' }

const DRIVE_SCOPE = 'https://www.googleapis.com/auth/drive.file'
/** Google turns a sign-in without these away. */
const LOOPBACK_REDIRECT = /^http:\/\/127\.0\.0\.1:\d+\/?$/

interface Grant {
  account: GoogleAccount
  /**
   * Scopes separated by spaces, already without those that the person refused.
   */
  scope: string
}

interface PendingCode extends Grant {
  /**
   * Kept to be compared with the token request, which must repeat it exactly.
   */
  redirectUri: string
  /**
   * The SHA-256 of a secret that the application keeps until it exchanges the code.
   */
  challenge: string
  withRefreshToken: boolean
}

/** What people choose on the consent page. Without a choice they allow everything. */
export interface Consent {
  account?: GoogleAccount
  refuse?: boolean
  /** Drive has a box of its own, which people can leave empty. */
  withoutDrive?: boolean
}

export interface GoogleAccounts {
  /** The pages and calls of signing in, by their routes. */
  routes: Record<string, (request: ReceivedRequest) => Answer>
  /** Whose access token the request brings, and whether it opens the drive. */
  holderOf: (request: ReceivedRequest) => (GoogleAccount & { hasDrive: boolean }) | null
  /** The person takes the application's access away: all its tokens are worthless from then on. */
  endAccess: (account: GoogleAccount) => void
  /** Access tokens end after this time, the first ones too. */
  setTokenLife: (seconds: number) => void
}

/** Consent, tokens and their end, as Google handles them for desktop applications. */
export function createAccounts(people: readonly GoogleAccount[]): GoogleAccounts {
  const codes = new Map<string, PendingCode>()
  const refreshTokens = new Map<string, Grant>()
  // Holds when a token was made, not when it ends, so a new token life also applies to tokens
  // already given out.
  const accessTokens = new Map<string, Grant & { madeAt: number }>()
  // People who have allowed access before. Their next sign-in brings no refresh token unless the
  // request asks for consent again.
  const known = new Set<string>()
  let tokenLifeSeconds = 3599

  function consent({ query }: ReceivedRequest): Answer {
    const redirectUri = query.get('redirect_uri') ?? ''
    // An unknown or missing account falls back to the first person.
    const account = people.find(({ sub }) => sub === query.get('account')) ?? people[0]
    if (!account || !LOOPBACK_REDIRECT.test(redirectUri))
      return { status: 400, body: 'redirect_uri_mismatch' }
    const back = new URL(redirectUri)
    // Goes back unchanged, after a refusal too, so that the application can match the answer to
    // its request.
    back.searchParams.set('state', query.get('state') ?? '')
    if (query.has('refuse')) {
      back.searchParams.set('error', 'access_denied')
    } else {
      const asked = (query.get('scope') ?? '').split(' ')
      // Only the Drive scope depends on its box; the others pass as they were asked for.
      const scope = asked.filter((one) => one !== DRIVE_SCOPE || query.has('drive')).join(' ')
      const code = `4/${randomText()}`
      codes.set(code, {
        account,
        scope,
        redirectUri,
        challenge: query.get('code_challenge') ?? '',
        withRefreshToken: query.get('prompt') === 'consent' || !known.has(account.sub),
      })
      // Has to come after the code is stored. Otherwise a person signing in for the first time
      // would already count as known and get no refresh token.
      known.add(account.sub)
      back.searchParams.set('code', code)
      back.searchParams.set('scope', scope)
    }
    return { status: 302, headers: { location: back.href } }
  }

  function token({ body }: ReceivedRequest): Answer {
    const form = new URLSearchParams(Buffer.from(body).toString())
    if (form.get('client_id') !== CLIENT.id || form.get('client_secret') !== CLIENT.secret) {
      return refusal(401, 'invalid_client', 'The OAuth client was not found.')
    }
    if (form.get('grant_type') === 'refresh_token') {
      // The refresh token stays valid and isn't sent again; the answer holds just a new access
      // token.
      const grant = refreshTokens.get(form.get('refresh_token') ?? '')
      return grant
        ? { body: newAccess(grant) }
        : refusal(400, 'invalid_grant', 'Token has been expired or revoked.')
    }
    const given = codes.get(form.get('code') ?? '')
    // Removed before the checks, so a code works once and a failed attempt uses it up as well.
    codes.delete(form.get('code') ?? '')
    const verifier = form.get('code_verifier') ?? ''
    // The hash of the verifier must equal the challenge from the consent step. For an unknown code
    // there is no challenge, and the comparison is false.
    const isProven = createHash('sha256').update(verifier).digest('base64url') === given?.challenge
    if (!given || !isProven || form.get('redirect_uri') !== given.redirectUri) {
      return refusal(400, 'invalid_grant', 'Malformed auth code.')
    }
    const refreshToken = `1//${randomText()}`
    // Stored and sent under the same condition, so a token that isn't handed out isn't kept
    // either.
    if (given.withRefreshToken) refreshTokens.set(refreshToken, given)
    return {
      body: {
        ...newAccess(given),
        ...(given.withRefreshToken && { refresh_token: refreshToken }),
        id_token: identityToken(given.account),
      },
    }
  }

  function newAccess(grant: Grant) {
    const accessToken = `ya29.${randomText()}`
    accessTokens.set(accessToken, { ...grant, madeAt: Date.now() })
    return {
      access_token: accessToken,
      expires_in: tokenLifeSeconds,
      scope: grant.scope,
      token_type: 'Bearer',
    }
  }

  /** Ending one token ends all that this account has given to the application. */
  function revoke({ body }: ReceivedRequest): Answer {
    const revoked = new URLSearchParams(Buffer.from(body).toString()).get('token') ?? ''
    // Either kind of token will do, since both lead to the account.
    const grant = refreshTokens.get(revoked) ?? accessTokens.get(revoked)
    if (!grant) return refusal(400, 'invalid_token', 'Token expired or revoked')
    endAccess(grant.account)
    return { body: {} }
  }

  function endAccess({ sub }: GoogleAccount): void {
    for (const tokens of [refreshTokens, accessTokens]) {
      // A Map may lose entries while it is being walked through, so no copy is needed.
      for (const [name, { account }] of tokens) if (account.sub === sub) tokens.delete(name)
    }
    // Makes the next consent count as a first one, which brings a refresh token again.
    known.delete(sub)
  }

  return {
    routes: {
      'GET /o/oauth2/v2/auth': ({ query }) => consentPage(people, query),
      'GET /consent': consent,
      'POST /token': token,
      'POST /revoke': revoke,
    },
    holderOf: ({ headers }) => {
      const grant = accessTokens.get(headers['authorization']?.replace('Bearer ', '') ?? '')
      // With the first setting a token holds for 3599 seconds, the last millisecond included. A
      // missing header finds no grant and ends here too.
      if (!grant || Date.now() > grant.madeAt + tokenLifeSeconds * 1000) return null
      return { ...grant.account, hasDrive: grant.scope.split(' ').includes(DRIVE_SCOPE) }
    },
    endAccess,
    setTokenLife: (seconds) => {
      tokenLifeSeconds = seconds
    },
  }
}

function refusal(status: number, error: string, description: string): Answer {
  return { status, body: { error, error_description: description } }
}

function identityToken({ sub, email }: GoogleAccount): string {
  const part = (content: object) => Buffer.from(JSON.stringify(content)).toString('base64url')
  // Shaped like a JWT, with header and claims as base64url JSON; the third part is a fixed word,
  // not a computed signature.
  return [part({ alg: 'RS256' }), part({ sub, email, email_verified: true }), 'signature'].join('.')
}

function randomText(): string {
  // 24 bytes give 32 characters that need no escaping in an address.
  return randomBytes(24).toString('base64url')
}
