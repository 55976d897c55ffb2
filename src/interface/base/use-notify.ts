import { useToast } from '@nuxt/ui/composables'
import {
  BRAND_MIN_BALANCE_CENTS,
  INSUFFICIENT_BRAND_BALANCE,
  INSUFFICIENT_IMAGE_BALANCE,
  INSUFFICIENT_KEY_LIMIT,
} from '#shared/account/spend-limits.ts'
import { isInvalidKeyError, isKeyLimitError } from '#shared/account/openrouter-errors.ts'
import { optionalBridge } from '../bridge.ts'
import { translate } from '../messages.ts'

/** A notice with an `id` replaces the one on screen that has the same; `actions` are its buttons. */
export type NoticeOptions = Partial<Parameters<ReturnType<typeof useToast>['add']>[0]>

/** Notices at the top right. Call it while a component is set up; its functions work at any time. */
export function useNotify() {
  const toast = useToast()

  /** Also lets the main process look after its state: an error often means that models or balance changed. */
  function notifyError(cause: unknown, title?: string, options?: NoticeOptions): void {
    optionalBridge.refreshAfterError?.().catch(() => {})
    toast.add({
      title: title ?? translate('common.error'),
      description: failureText(cause),
      icon: 'i-ph-warning-circle',
      color: 'error',
      ...options,
      // The way out of a failure is no danger itself.
      actions: options?.actions?.map((action) => ({ color: 'neutral', variant: 'outline', ...action })),
    })
  }

  function notifySuccess(title: string, description?: string, options?: NoticeOptions): void {
    toast.add({ title, description, icon: 'i-ph-check-circle', color: 'success', ...options })
  }

  return { notifyError, notifySuccess }
}

/** What a failure says to the user: its own sentence, where it has one that people understand. */
export function failureText(cause: unknown): string {
  const message = cause instanceof Error ? cause.message : String(cause)
  // All that a request says when nothing answered it.
  if (message === 'fetch failed') return translate('errors.noConnection')
  // The decoder's own words.
  if (message.endsWith('unsupported image format')) return translate('upload.unreadable')
  if (isInvalidKeyError(message)) return translate('imageDetail.failureExplanationInvalidKey')
  if (isKeyLimitError(message) || message === INSUFFICIENT_KEY_LIMIT) {
    return translate('generation.guard.key_limit')
  }
  if (message === INSUFFICIENT_BRAND_BALANCE) {
    return translate('brands.errors.lowBalance', { min: BRAND_MIN_BALANCE_CENTS })
  }
  if (message === INSUFFICIENT_IMAGE_BALANCE) return translate('brands.errors.lowBalanceImage')
  return message
}
