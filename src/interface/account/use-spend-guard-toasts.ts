import { onBeforeUnmount, onMounted } from 'vue'
import { optionalBridge } from '../bridge.ts'
import { messageExists, translate } from '../messages.ts'
import { useNotify } from '#interface/base/use-notify.ts'

/** Tells of refused paid calls that no screen answers for: those of assistants, and calls that must wait. */
export function useSpendGuardToasts(): void {
  const { notifyError } = useNotify()
  let stop: (() => void) | undefined

  onMounted(() => {
    stop = optionalBridge.onGuardTripped?.(({ source, reason, message }) => {
      if (source !== 'mcp' && reason !== 'queued') return
      notifyError(refusalText(reason, message), translate('generation.guard.title'), {
        id: `guard-${reason}`,
      })
    })
  })
  onBeforeUnmount(() => stop?.())
}

/** Why a paid call was refused, in the user's language where there is a text for it. */
export function refusalText(reason: string | undefined, message: string): string {
  const key = `generation.guard.${reason}`
  return messageExists(key) ? translate(key) : message
}
