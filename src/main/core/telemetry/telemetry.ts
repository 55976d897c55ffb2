/*
 * Holds the application's one telemetry queue and decides when it is flushed. `startTelemetry`
 * creates it and starts a chain of timers; before that and after `stopTelemetry`, tracking calls
 * do nothing. Consent lives in the settings and is passed on to the queue when it changes, and
 * `sendUsage` signs and posts what the queue hands over.
 */
import type { TelemetryConsent } from '#bridge/telemetry.ts'
import { appVersion } from '#desktop/app.ts'
import { requestAdmin, signDeviceRequest } from '#main/core/maker/admin-requests.ts'
import { getDeviceId } from '#main/core/maker/device-identity.ts'
import { adminApiOrigin } from '#main/core/origins.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import type { TelemetryDimensions, TelemetryEvent } from './telemetry-events.ts'
import { RETRY_INTERVAL_MS, TelemetryQueue } from './telemetry-queue.ts'

const CONSENT_SETTING = 'telemetry.consent'
const FIRST_FLUSH_MS = 2 * 60_000
const FLUSH_JITTER_MS = 2 * 60_000

let queue: TelemetryQueue | null = null
let timer: NodeJS.Timeout | undefined

/** Without the maker's service nobody would ever hear of it: nothing is counted. */
export function startTelemetry(): void {
  if (queue || !adminApiOrigin()) return
  queue = new TelemetryQueue({ consent: getTelemetryConsent(), send: sendUsage })
  queue.active()
  scheduleFlush(FIRST_FLUSH_MS)
}

/** At quit: what was counted is kept for the next run. */
export function stopTelemetry(): void {
  clearTimeout(timer)
  queue?.stop()
  queue = null
}

/** Null while the user hasn't been asked. */
export function getTelemetryConsent(): TelemetryConsent | null {
  const stored = getSetting(CONSENT_SETTING)
  // A stored value that isn't a known decision counts as not asked.
  return isConsent(stored) ? stored : null
}

export function setTelemetryConsent(consent: unknown): void {
  if (!isConsent(consent)) throw new Error('Invalid telemetry consent.')
  setSetting(CONSENT_SETTING, consent)
  queue?.setConsent(consent)
  // Comes after the consent is set, so that a grant counts today at once. After a denial it does
  // nothing.
  queue?.active()
}

/** Counts that something was done, never what it was done with. Does nothing without the user's consent. */
export function trackTelemetry(event: TelemetryEvent, dimensions: TelemetryDimensions = {}, n = 1): void {
  queue?.track(event, dimensions, n)
}

export function trackTelemetryActive(): void {
  queue?.active()
}

async function sendUsage(payload: string, signal: AbortSignal): Promise<Response> {
  const deviceId = await getDeviceId()
  // Checked again because consent or the signal may have changed while the device id was awaited.
  if (signal.aborted || getTelemetryConsent() !== 'granted') throw new Error('Telemetry consent revoked.')
  return requestAdmin('/api/device/telemetry', {
    headers: { 'x-app-version': appVersion() },
    content: { deviceId, ...signDeviceRequest(deviceId, payload), payload },
    signal,
  })
}

function scheduleFlush(delay: number): void {
  timer = setTimeout(() => {
    queue?.flush().catch((error: unknown) => console.error('[telemetry] flush failed:', error))
    // Spreads the flushes over 13 to 17 minutes. The next one is scheduled without waiting for
    // this one, so a failed flush doesn't break the chain.
    scheduleFlush(RETRY_INTERVAL_MS + (Math.random() * 2 - 1) * FLUSH_JITTER_MS)
  }, delay)
  // A waiting flush must not keep the process running.
  timer.unref()
}

function isConsent(value: unknown): value is TelemetryConsent {
  return value === 'granted' || value === 'denied'
}
