import { useDocumentVisibility } from '@vueuse/core'
import { onScopeDispose, watch } from 'vue'

interface Polling<Answer> {
  everyMs: number
  /** Null when there is nothing to apply. */
  read: () => Promise<Answer | null>
  /** Left out where reading is all there is to do. */
  apply?: (answer: Answer) => void
  /** Without it a failed read is passed over: the next one tries again. */
  onError?: (error: unknown) => void
  /**
   * Polls as long as this holds, from the beginning on if it does by then. Another value that holds too begins anew.
   * Without it, `start` and `stop` decide.
   */
  during?: () => unknown
  /** The first read doesn't wait, nor does the first after a time unseen. */
  atOnce?: boolean
}

/**
 * Asks again and again for what the main process doesn't announce, but not in a window that nobody sees. An answer
 * counts only for the round that asked for it. Call it while a component is set up.
 */
export function usePolling<Answer>(polling: Polling<Answer>) {
  const { everyMs, read, apply, onError, during, atOnce } = polling
  const visibility = useDocumentVisibility()
  let isOn = false
  let round = 0
  let isReading = false
  let isHurried = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function start(): void {
    stop()
    isOn = true
    resume()
  }

  function resume(): void {
    schedule(atOnce ? 0 : everyMs)
  }

  function stop(): void {
    isOn = false
    round += 1
    clearTimeout(timer)
  }

  /** Something is known to have changed. What is being read just now may be older. */
  function hurry(): void {
    isHurried = isReading
    schedule(0)
  }

  function schedule(delayMs: number): void {
    clearTimeout(timer)
    if (mayRead()) timer = setTimeout(tick, delayMs)
  }

  async function tick(): Promise<void> {
    isReading = true
    const askedIn = round
    try {
      const answer = await read()
      if (answer !== null && isVisible() && askedIn === round) apply?.(answer)
    } catch (error) {
      if (askedIn === round) onError?.(error)
    } finally {
      isReading = false
      schedule(isHurried ? 0 : everyMs)
      isHurried = false
    }
  }

  function mayRead(): boolean {
    return isOn && !isReading && isVisible()
  }

  function isVisible(): boolean {
    return visibility.value === 'visible'
  }

  watch(visibility, resume)
  onScopeDispose(stop, true)
  if (during) watch(during, (isWanted) => (isWanted ? start() : stop()), { immediate: true })

  return { start, stop, hurry }
}
