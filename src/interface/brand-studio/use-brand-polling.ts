import { useDocumentVisibility } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'

export const BRAND_POLL_MS = 3000

/**
 * Reads the brand again and again while something runs on it, but not in a window that nobody sees. An answer counts
 * only for the polling that asked for it.
 */
export function useBrandPolling<Answer>(
  read: () => Promise<Answer | null>,
  apply: (answer: Answer) => void,
  onError: (error: unknown) => void,
) {
  const visibility = useDocumentVisibility()
  let isOn = false
  let round = 0
  let isReading = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function start(): void {
    stop()
    isOn = true
    schedule()
  }

  function stop(): void {
    isOn = false
    round += 1
    clearTimeout(timer)
  }

  function schedule(): void {
    clearTimeout(timer)
    if (mayRead()) timer = setTimeout(tick, BRAND_POLL_MS)
  }

  async function tick(): Promise<void> {
    if (!mayRead()) return
    isReading = true
    const askedIn = round
    try {
      const answer = await read()
      if (answer !== null && isVisible() && askedIn === round) apply(answer)
    } catch (error) {
      onError(error)
    } finally {
      isReading = false
      schedule()
    }
  }

  function mayRead(): boolean {
    return isOn && !isReading && isVisible()
  }

  function isVisible(): boolean {
    return visibility.value === 'visible'
  }

  watch(visibility, schedule)
  onScopeDispose(stop)

  return { start, stop }
}
