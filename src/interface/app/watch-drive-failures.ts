/*
 * Listens to drive status events and turns two of them into error notices that can lead the user
 * to the library or the settings. A module-wide flag keeps a second call from adding another
 * listener: it gets a stop function that does nothing, so only the first caller can end the watch.
 */
import { useRouter } from 'vue-router'
import { optionalBridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { screenExists } from '../routes.ts'
import { driveErrorMessage } from '#interface/drive/drive-errors.ts'
import { useNotify } from '#interface/base/use-notify.ts'

/** The user caused these; the file's icon says enough. */
const SILENT_CODES = ['file_missing', 'disconnected']

let active = false

/** Tells of uploads that failed and of an account that needs a new sign-in. Answers how to stop it. */
export function watchDriveFailures(): () => void {
  const { notifyError } = useNotify()
  const router = useRouter()
  if (active) return () => {}
  active = true

  const unsubscribe = optionalBridge.onDriveStatus?.(({ event }) => {
    // A status may carry no event; then neither branch tells anything.
    if (event?.type === 'failed' && !SILENT_CODES.includes(event.code)) {
      // Offered only if the library screen exists; otherwise the notice comes without a button.
      const openLibrary = {
        label: translate('settings.integrations.toast.openLibrary'),
        onClick: () => void router.push('/library'),
      }
      notifyError(event.code, translate('settings.integrations.toast.failedTitle'), {
        id: 'gdrive-failed',
        description: driveErrorMessage(event.code),
        actions: screenExists('library') ? [openLibrary] : [],
      })
    }
    if (event?.type === 'needs_reconnect') {
      const reconnect = {
        label: translate('settings.integrations.reconnect'),
        onClick: () => void router.push('/settings?tab=integrations'),
      }
      notifyError(
        translate('settings.integrations.toast.reconnectBody'),
        translate('settings.integrations.toast.reconnectTitle'),
        { id: 'gdrive-reconnect', actions: [reconnect] },
      )
    }
  })

  return () => {
    unsubscribe?.()
    // Without this reset, a later call would never listen again.
    active = false
  }
}
