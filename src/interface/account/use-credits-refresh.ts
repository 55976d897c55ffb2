/*
 * Turns a requested balance read into a visible result: it runs the shared refresh, looks at the
 * state that came of it and shows one toast to match. That state belongs to the credits module, so
 * its other users see the same loading and outcome. The caller words the plain failure and gets
 * the final kind back.
 */
import { useToast } from '@nuxt/ui/composables'
import { computed, ref } from 'vue'
import { translate } from '../messages.ts'
import { useCredits, type CreditsState } from './credits.ts'
import { formatNumber } from '#interface/base/format-number.ts'
import { useNotify } from '#interface/base/use-notify.ts'

/** Reads the balance because the user asked for it, and tells what came of it. */
export function useCreditsRefresh() {
  const toast = useToast()
  const { notifySuccess } = useNotify()
  const { credits, refresh } = useCredits()
  const refreshing = ref(false)
  // Whole cents: 3.456 dollars give 346. A state without a balance gives 0 too, so 0 alone doesn't
  // mean an empty account.
  const cents = computed(() => (credits.value.kind === 'balance' ? Math.round(credits.value.usd * 100) : 0))

  async function refreshWithNotice(failure: {
    title: string
    description?: string
  }): Promise<CreditsState['kind']> {
    // A second call during a running read starts no request and shows no toast.
    if (refreshing.value) return 'loading'
    refreshing.value = true
    await refresh()
    refreshing.value = false
    // Read only after the wait. While generations are paused this is 'paused', even if a balance
    // was fetched.
    const state = credits.value
    const { kind } = state
    if (kind === 'balance') {
      const balance = translate('settings.api.balanceValue', { value: formatNumber(cents.value) })
      notifySuccess(translate('settings.api.creditsUpdated'), balance)
    } else if (kind === 'paused') {
      toast.add({ title: translate('generation.guard.paused'), icon: 'i-ph-pause-circle', color: 'warning' })
    } else if (state.kind === 'disconnected') {
      const reason = state.isLocked ? 'settings.api.keyLocked' : 'settings.api.noActiveKey'
      toast.add({
        title: translate(reason),
        description: translate(`${reason}Desc`),
        icon: 'i-ph-warning',
        color: 'warning',
      })
    } else if (kind === 'unknown') {
      toast.add({
        title: translate('sidebarCredits.unknown'),
        description: translate('settings.api.balanceUnknownDesc'),
        icon: 'i-ph-info',
        color: 'neutral',
      })
    } else toast.add({ ...failure, icon: 'i-ph-warning-circle', color: 'error' })
    return kind
  }

  return { credits, cents, refreshing, refreshWithNotice }
}
