import { ref } from 'vue'
import type { TelemetryConsent } from '#bridge/telemetry.ts'
import { optionalBridge } from '../bridge.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '../messages.ts'

/** Null while the user hasn't answered. */
const consent = ref<TelemetryConsent | null>(null)
const loaded = ref(false)
const saving = ref(false)
let revision = 0
let listening = false

/** The user's answer to the question about usage statistics, the same in every window. */
export function useTelemetryConsent() {
  const { notifyError } = useNotify()
  if (!listening) {
    listening = true
    optionalBridge.onTelemetryConsentChanged?.(apply)
  }
  if (!loaded.value) void load()

  async function setConsent(answer: TelemetryConsent): Promise<void> {
    if (saving.value || !optionalBridge.setTelemetryConsent) return
    saving.value = true
    try {
      await optionalBridge.setTelemetryConsent(answer)
      apply(answer)
    } catch (error) {
      notifyError(error, translate('telemetry.saveFailed'))
    } finally {
      saving.value = false
    }
  }

  return { consent, loaded, saving, setConsent }
}

async function load(): Promise<void> {
  if (!optionalBridge.getTelemetryConsent) return
  const revisionBefore = revision
  try {
    const answer = await optionalBridge.getTelemetryConsent()
    // A change that came in meanwhile is newer than this answer.
    if (revision === revisionBefore) apply(answer)
  } catch {
    // Without an answer nobody is asked; the next change tells.
  }
}

function apply(answer: TelemetryConsent | null): void {
  revision += 1
  consent.value = answer
  loaded.value = true
}
