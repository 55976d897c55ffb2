/*
 * Connects the telemetry consent functions to the bridge, and announces each stored decision.
 */
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { telemetryMembers } from '#bridge/telemetry.ts'
import { broadcast } from '../broadcast.ts'
import { getTelemetryConsent, setTelemetryConsent } from './telemetry.ts'

export function registerTelemetryIpc(handle: Handle): void {
  registerHandlers(handle, telemetryMembers, {
    getTelemetryConsent,
    setTelemetryConsent: (consent) => {
      setTelemetryConsent(consent)
      // Read back from the settings, so that what is broadcast is what was really stored.
      const stored = getTelemetryConsent()
      if (stored) broadcast('telemetry:consent-changed', stored)
    },
  })
}
