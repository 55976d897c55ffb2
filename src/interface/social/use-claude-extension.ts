import { useEventListener } from '@vueuse/core'
import { onMounted, ref } from 'vue'
import type { ClaudeExtensionState } from '#bridge/control.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { bridge, optionalBridge } from '#interface/bridge.ts'

/** The studio's door for the assistant on this computer: whether it is there, and the next step. */
export function useClaudeExtension() {
  const { notifyError } = useNotify()
  /** Null until it is known. */
  const state = ref<ClaudeExtensionState | null>(null)
  const busy = ref(false)

  onMounted(read)
  // People install it outside and come back.
  useEventListener('focus', read)

  async function read(): Promise<void> {
    // Without an answer only the button stays away.
    const answer = await optionalBridge.getClaudeExtensionState?.().catch(() => null)
    if (answer?.ok) state.value = answer.state
  }

  /** Opens the assistant, or has it take the extension in. */
  async function act(): Promise<void> {
    busy.value = true
    try {
      const answer = await (state.value === 'current'
        ? bridge.openClaudeDesktop()
        : bridge.installMcpBundle())
      if (!answer.ok) notifyError(answer)
    } catch (cause) {
      notifyError(cause)
    } finally {
      busy.value = false
    }
  }

  return { state, busy, act }
}
