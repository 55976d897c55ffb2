import { useToast } from '@nuxt/ui/composables'
import { onBeforeUnmount, onMounted } from 'vue'
import { MAX_CONCURRENT_GENERATIONS } from '#shared/account/spend-limits.ts'
import { optionalBridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { failureText, useNotify } from '#interface/base/use-notify.ts'

/** Tells of refused paid calls that no screen answers for: those of assistants, and calls that must wait. */
export function useSpendGuardToasts(): void {
  const { notifyError } = useNotify()
  const toast = useToast()
  let stop: (() => void) | undefined

  onMounted(() => {
    stop = optionalBridge.onGuardTripped?.(({ source, reason, message }) => {
      const id = `guard-${reason}`
      if (reason === 'queued') tellOfWaiting(id)
      else if (source === 'mcp') {
        notifyError(refusalText(reason, message), translate('generation.guard.title'), { id })
      }
    })
  })
  onBeforeUnmount(() => stop?.())

  function tellOfWaiting(id: string): void {
    toast.add({
      id,
      title: translate('generation.guard.queuedTitle'),
      description: translate('generation.guard.queued', { max: MAX_CONCURRENT_GENERATIONS }),
      icon: 'i-ph-hourglass',
      color: 'neutral',
    })
  }
}

/** Why a paid call was refused, in the user's language where there is a text for it. */
export function refusalText(reason: string | undefined, message: string): string {
  return failureText({ error: message, reason })
}
