/*
 * Reads and sets the telemetry consent and lets the page listen for changes. Null can be read but
 * not set, so an answer can't be withdrawn to unanswered here.
 */
import { asIs, nothing, request, subscription } from './members.ts'

export type TelemetryConsent = 'granted' | 'denied'

export const telemetryMembers = {
  /** Null while the user hasn't answered. */
  getTelemetryConsent: request<[], TelemetryConsent | null>('telemetry:get-consent', nothing),
  setTelemetryConsent: request<[consent: TelemetryConsent], void>('telemetry:set-consent', asIs),
  onTelemetryConsentChanged: subscription('telemetry:consent-changed'),
}
