/*
 * Carries the exchanges with the maker's service, all of them through requestAdmin, which adds the
 * origin, the JSON headers and the time limit. The functions that read return null or an empty
 * list when no origin is known, while those that send fail. Answers are treated as unknown data:
 * each field is checked or converted before it leaves. Feedback is also signed with a secret from
 * the package settings, over the device identifier and the exact text sent.
 */
import { createHmac, randomUUID } from 'node:crypto'
import type { AdminMessage } from '#bridge/admin-messages.ts'
import type { AppVersionInfo } from '#bridge/app-versions.ts'
import { FEEDBACK_MAX_LENGTH } from '#bridge/feedback.ts'
import type { ContactCallSource } from '#bridge/onboarding.ts'
import { appVersion } from '#desktop/app.ts'
import { isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'
import { getDeviceId } from './device-identity.ts'
import { fetchWithTimeout, parseJsonResponseBody } from '../fetch-with-timeout.ts'
import { adminApiOrigin } from '../origins.ts'
import { packageSetting } from '../package-settings.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import { failure } from '#shared/failures.ts'

const REQUEST_TIMEOUT_MS = 15_000

/** The maker's latest message, or null when there is nothing to show. */
export async function fetchLatestAdminMessage(): Promise<AdminMessage | null> {
  // Checked here because requestAdmin throws without an origin, and having no service to ask is a
  // normal state for reading.
  if (!adminApiOrigin()) return null
  const response = await requestAdmin('/api/messages/latest', {
    headers: {
      'x-client-id': getOrCreateClientId(),
      'x-device-id': await getDeviceId(),
      'x-app-version': appVersion(),
    },
  })
  if (!response.ok) throw new Error(`Messages request failed (${response.status}).`)
  const answer = await parseJsonResponseBody(response, 'admin messages')
  if (!isRecord(answer) || answer['success'] !== true) throw new Error('Unexpected messages response.')
  // A successful answer without a message object becomes an empty record, so its content is
  // undefined and the result is null, not an error.
  const message = isRecord(answer['message']) ? answer['message'] : {}
  const { id, content, createdAt, version } = message
  if (!trimmedText(content)) return null
  return {
    id: sentId(id),
    content: textOrEmpty(content),
    createdAt: sentTime(createdAt),
    version: nonBlankText(version),
  }
}

/** The newest versions first, as the service lists them. */
export async function fetchAppVersions(limit = 5): Promise<AppVersionInfo[]> {
  if (!adminApiOrigin()) return []
  const response = await requestAdmin(`/api/app-versions?page=1&limit=${limit}`)
  if (!response.ok) throw failure('errors.maker.versions', { status: response.status })
  const answer = await parseJsonResponseBody(response, 'app versions')
  if (!isRecord(answer) || answer['success'] !== true || !Array.isArray(answer['versions'])) {
    throw failure('errors.maker.versionsUnexpected')
  }
  // Entries that aren't records or have no version text are dropped one by one, so a malformed
  // entry doesn't cost the whole list. The order received is kept.
  return answer['versions'].filter(isRecord).flatMap((entry) => {
    const version = nonBlankText(entry['version'])
    if (!version) return []
    return {
      id: sentId(entry['id']),
      version,
      downloadUrl: nonBlankText(entry['downloadUrl']),
      changelog: nonBlankText(entry['changelog']),
      createdAt: sentTime(entry['createdAt']),
    }
  })
}

export async function sendFeedback(text: string): Promise<void> {
  // Trimming comes before cutting, so leading blanks don't use up the allowed length. Longer text
  // is shortened without an error, and text of blanks alone is refused below.
  const content = text.trim().slice(0, FEEDBACK_MAX_LENGTH)
  if (!content) throw failure('errors.maker.feedbackEmpty')
  const deviceId = await getDeviceId()
  // The signature must cover the same string that is sent, so both use the trimmed and shortened
  // content. Spreading the result puts timestamp and signature beside it in the body.
  const response = await requestAdmin('/api/device/ideas', {
    headers: { 'x-app-version': appVersion() },
    content: { deviceId, ...signDeviceRequest(deviceId, content), content },
  })
  if (!response.ok) throw failure('errors.maker.feedback', { status: response.status })
}

/** Asks the maker to call back. The interface has checked the address's form. */
export async function requestOnboardingCall(address: string, from: ContactCallSource): Promise<void> {
  const email = address.trim()
  if (!email) throw failure('errors.maker.emailEmpty')
  const response = await requestAdmin('/api/signups', {
    content: { email, offer: 'CONSULTATION', groupSize: 'SOLO', source: `app/${from}` },
  })
  if (!response.ok) throw failure('errors.maker.request', { status: response.status })
}

/** Proves to the service that the content comes from an installation of this application. */
export function signDeviceRequest(
  deviceId: string,
  payload: string,
): { timestamp: number; signature: string } {
  const secret = packageSetting('VELLUMTIDE_HEARTBEAT_SECRET')
  // Thrown before requestAdmin is called, so unsigned feedback is never sent.
  if (!secret) throw failure('errors.maker.unsigned')
  const timestamp = Date.now()
  // The order and the dots are part of what is signed: device A, time 5 and payload hi give
  // A.5.hi. The timestamp is returned with the signature because nobody could recompute it
  // otherwise.
  const signature = createHmac('sha256', secret).update(`${deviceId}.${timestamp}.${payload}`).digest('hex')
  return { timestamp, signature }
}

export interface AdminRequest {
  headers?: Record<string, string>
  /** Sent as JSON, with POST. */
  content?: object
  signal?: AbortSignal
  timeoutMs?: number
}

/**
 * The presence of content decides between POST with a JSON body and GET without one. The caller's
 * headers are spread last, so they win over the defaults of the same spelling. Callers check
 * response.ok themselves, as each has its own error for a refused request.
 */
export async function requestAdmin(path: string, request: AdminRequest = {}): Promise<Response> {
  const { headers, content, signal, timeoutMs = REQUEST_TIMEOUT_MS } = request
  const origin = adminApiOrigin()
  if (!origin) throw failure('errors.maker.none')
  return fetchWithTimeout(`${origin}${path}`, {
    method: content ? 'POST' : 'GET',
    headers: {
      accept: 'application/json',
      ...(content ? { 'content-type': 'application/json' } : {}),
      ...headers,
    },
    body: content ? JSON.stringify(content) : null,
    signal,
    timeoutMs,
  })
}

/** The service numbers some of its records. */
function sentId(value: unknown): string | number {
  return typeof value === 'number' ? value : textOrEmpty(value)
}

/**
 * Passes a time on in the form it came, text or number, without parsing it; anything else becomes
 * null.
 */
function sentTime(value: unknown): string | number | null {
  return typeof value === 'string' || typeof value === 'number' ? value : null
}

function nonBlankText(value: unknown): string | null {
  return trimmedText(value) && textOrEmpty(value)
}

/** Tells installations apart for messages; not tied to the computer. */
function getOrCreateClientId(): string {
  const stored = getSetting('admin.clientId')
  // A stored value of blanks counts as missing and is replaced. Otherwise the identifier stays the
  // same from run to run.
  if (stored?.trim()) return stored
  const clientId = randomUUID()
  setSetting('admin.clientId', clientId)
  return clientId
}
