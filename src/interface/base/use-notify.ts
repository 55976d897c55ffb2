import { useToast } from '@nuxt/ui/composables'
import { optionalBridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { failureText } from './failure-text.ts'

export { failureText, keptFailureText } from './failure-text.ts'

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
