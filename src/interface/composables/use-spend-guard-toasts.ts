import { onBeforeUnmount, onMounted } from 'vue'
import { optionalBridge } from '../bridge.ts'
import { messageExists, translate } from '../messages.ts'
import { useNotify } from './use-notify.ts'

/** Tells of refused paid calls that no screen answers for: those of assistants, and calls that must wait. */
export function useSpendGuardToasts(): void {
  const { notifyError } = useNotify()
  let stop: (() => void) | undefined

  onMounted(() => {
    stop = optionalBridge.onGuardTripped?.(({ source, reason, message }) => {
      if (source !== 'mcp' && reason !== 'queued') return
      const key = `generation.guard.${reason}`
      notifyError(messageExists(key) ? translate(key) : message, translate('generation.guard.title'), {
        id: `guard-${reason}`,
      })
    })
  })
  onBeforeUnmount(() => stop?.())
}
