const RECOVERY_INTERVAL_MS = 60_000

type Refresh = () => Promise<void>

let trigger: Refresh = async () => {}

export function configureErrorRecovery(refresh: Refresh): void {
  trigger = createErrorRecovery(refresh)
}

/** Resolves at once when nothing is configured yet. */
export function refreshAfterError(): Promise<void> {
  return trigger()
}

/** Many failures at once ask for one refresh; nobody waits for it, and its own failure changes nothing. */
export function requestErrorRecovery(): void {
  refreshAfterError().catch(() => {})
}

/** One refresh at a time and at most one a minute; whoever asks meanwhile gets the last one's outcome. */
export function createErrorRecovery(refresh: Refresh, clock: () => number = Date.now): Refresh {
  let last: Promise<void> | null = null
  let startedAt = 0
  let running = false
  return () => {
    // The clock may have been set back.
    if (last && (running || Math.abs(clock() - startedAt) < RECOVERY_INTERVAL_MS)) return last
    startedAt = clock()
    running = true
    last = new Promise<void>((resolve) => {
      setImmediate(resolve)
    })
      .then(refresh)
      .finally(() => {
        running = false
      })
    return last
  }
}
