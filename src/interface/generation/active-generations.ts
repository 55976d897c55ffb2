import { onScopeDispose, ref, watch, type WatchSource } from 'vue'
import { bridge } from '../bridge.ts'

const ACTIVE_GENERATIONS_POLL_MS = 3000

/** How many images are being made, asked for as long as `wanted` holds. */
export function useActiveGenerationCount(wanted: WatchSource<boolean>) {
  const count = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined

  watch(
    wanted,
    (isWanted) => {
      stop()
      if (!isWanted) return
      void ask()
      timer = setInterval(ask, ACTIVE_GENERATIONS_POLL_MS)
    },
    { immediate: true },
  )
  onScopeDispose(stop, true)

  async function ask(): Promise<void> {
    try {
      count.value = await bridge.countActiveGenerations()
    } catch {
      count.value = 0
    }
  }

  function stop(): void {
    clearInterval(timer)
  }

  return { count, stop }
}
