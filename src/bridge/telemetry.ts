import { asIs, nothing, request, subscription } from './members.ts'

export const telemetryMembers = {
  getTelemetryConsent: request<[], unknown>('telemetry:get-consent', nothing),
  setTelemetryConsent: request<[consent: string], unknown>('telemetry:set-consent', asIs),
  onTelemetryConsentChanged: subscription('telemetry:consent-changed'),
}
