import { ref } from 'vue'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { useNotify } from './use-notify.ts'

/**
 * For what a button does: while it runs, a second press is ignored. Failures are shown, under `title` where one is
 * given, and answer null.
 */
export function useOneCall() {
  const { notifyError } = useNotify()
  const isRunning = ref(false)

  async function run<Payload extends object>(
    call: () => Promise<IpcResult<Payload>>,
    title?: string,
  ): Promise<Payload | null> {
    if (isRunning.value) return null
    isRunning.value = true
    try {
      const answer = await call()
      if (answer.ok) return answer
      if (!answer.canceled) notifyError(answer, title)
    } catch (error) {
      notifyError(error, title)
    } finally {
      isRunning.value = false
    }
    return null
  }

  return { isRunning, run }
}
