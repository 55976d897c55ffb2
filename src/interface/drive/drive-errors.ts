/*
 * Turns a failure code of the drive into a translated sentence, by way of a fixed table from codes
 * to message keys. A code outside the table, or none at all, ends in a general text built from the
 * caller's fallback.
 */
import { failureText } from '#interface/base/failure-text.ts'
import { translate, type MessageKey } from '../messages.ts'

/** What the drive's failure codes say to people. */
const DRIVE_ERROR_MESSAGE_KEYS: Record<string, MessageKey> = {
  secure_storage_unavailable: 'settings.integrations.errors.secureStorage',
  connect_in_progress: 'settings.integrations.errors.inProgress',
  no_browser: 'settings.integrations.errors.noBrowser',
  connect_timeout: 'settings.integrations.errors.timeout',
  connect_cancelled: 'settings.integrations.errors.cancelled',
  consent_denied: 'settings.integrations.errors.denied',
  drive_scope_missing: 'settings.integrations.errors.scopeMissing',
  token_exchange_failed: 'settings.integrations.errors.exchange',
  already_connected: 'settings.integrations.errors.alreadyConnected',
  not_connected: 'settings.integrations.errors.notConnected',
  needs_reconnect: 'settings.integrations.errors.needsReconnect',
  invalid_folder_name: 'settings.integrations.errors.folderName',
  revoke_unconfirmed: 'settings.integrations.errors.revoke',
  network: 'settings.integrations.errors.network',
  storage_full: 'settings.integrations.errors.storageFull',
  file_missing: 'settings.integrations.errors.fileMissing',
  rejected: 'settings.integrations.errors.rejected',
  not_configured: 'settings.integrations.errors.notConfigured',
  disconnected: 'settings.integrations.errors.disconnected',
  not_eligible: 'settings.integrations.errors.notEligible',
}

/**
 * A code from the table wins over the fallback, so 'network' gives its own message even when a
 * fallback is passed.
 */
export function driveErrorMessage(code: string | undefined, fallback?: string): string {
  // The record's type promises a key for every string, yet an unlisted code yields undefined, so
  // the check below has to stay.
  const key = code === undefined ? undefined : DRIVE_ERROR_MESSAGE_KEYS[code]
  if (key) return translate(key)
  // Without a fallback, failureText still gets a string, along with the translated message for
  // unknown errors.
  return failureText(fallback ?? '', translate('settings.integrations.errors.unknown'))
}
