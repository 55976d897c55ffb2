/*
 * Picks the icon for a kind of failure; the `Record` type demands an entry for each category, and
 * null or undefined gets the warning circle.
 */
import type { ErrorCategory } from '#shared/account/openrouter-errors.ts'

const FAILURE_ICONS: Record<ErrorCategory, string> = {
  no_key: 'i-ph-key',
  no_credits: 'i-ph-coin',
  model_unavailable: 'i-ph-plug',
  timeout: 'i-ph-hourglass',
  content_rejected: 'i-ph-prohibit',
  provider_error: 'i-ph-cloud-slash',
  write_error: 'i-ph-hard-drives',
  offline: 'i-ph-wifi-slash',
}

export function failureIcon(category: ErrorCategory | null | undefined): string {
  return category ? FAILURE_ICONS[category] : 'i-ph-warning-circle'
}
