import { useToast } from '@nuxt/ui/composables'
import { optionalBridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { failureText } from './failure-text.ts'
import { formatNumber } from './format-number.ts'

export { failureText, keptFailureText } from './failure-text.ts'

/** Long enough to read it, and to decide. */
const RETRY_NOTICE_MS = 20_000

/**
 * By the id of a notice, how often it was dismissed. The next one gets another id: what is dismissed takes a moment to
 * go, and then all of its id with it.
 */
const dismissals = new Map<string | number, number>()

function idNow(id: string | number): string | number {
  const count = dismissals.get(id)
  return count ? `${id}/${count}` : id
}

/** A notice with an `id` replaces the one on screen that has the same; `actions` are its buttons. */
export type NoticeOptions = Partial<Parameters<ReturnType<typeof useToast>['add']>[0]>

/** Notices at the top right. Call it while a component is set up; its functions work at any time. */
export function useNotify() {
  const toast = useToast()

  /**
   * Also lets the main process look after its state: an error often means that models or balance changed. Where `cause`
   * is worded in a way of its own, that is the `description`.
   */
  function notifyError(cause: unknown, title?: string, options?: NoticeOptions): void {
    optionalBridge.refreshAfterError?.().catch(() => {})
    notify({
      title: title ?? translate('common.error'),
      description: failureText(cause),
      icon: 'i-ph-warning-circle',
      color: 'error',
      ...options,
    })
  }

  function notify(notice: NoticeOptions): void {
    toast.add({
      ...notice,
      ...(notice.id !== undefined && { id: idNow(notice.id) }),
      // The way out of a failure is no danger itself.
      actions: notice.actions?.map((action) => ({ color: 'neutral', variant: 'outline', ...action })),
    })
  }

  /** For an order whose failure stands nowhere in sight: one click gives it again. */
  function notifyRetry(
    cause: unknown,
    { cents, retry }: { cents: number | null; retry: () => unknown },
    options?: NoticeOptions,
  ): void {
    const price = cents === null ? {} : { trailingIcon: 'i-ph-coin-vertical' }
    const label = [translate('common.retry'), cents !== null && `~${formatNumber(cents)}`]
    notifyError(cause, undefined, {
      duration: RETRY_NOTICE_MS,
      actions: [{ label: label.filter(Boolean).join(' · '), ...price, onClick: () => void retry() }],
      ...options,
    })
  }

  function notifySuccess(title: string, description?: string, options?: NoticeOptions): void {
    notify({ title, description, icon: 'i-ph-check-circle', color: 'success', ...options })
  }

  /** Takes away what is shown under the id. */
  function dismiss(id: string): void {
    toast.remove(idNow(id))
    dismissals.set(id, (dismissals.get(id) ?? 0) + 1)
  }

  return { notifyError, notifyRetry, notifySuccess, dismiss }
}
