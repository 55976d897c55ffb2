/*
 * Runs the shared polling at the brand's interval of 3000 ms, with reading, applying and errors
 * left to the caller.
 */
import { usePolling } from '#interface/base/use-polling.ts'

export const BRAND_POLL_MS = 3000

export function useBrandPolling<Answer>(
  read: () => Promise<Answer | null>,
  apply: (answer: Answer) => void,
  onError: (error: unknown) => void,
) {
  return usePolling({ everyMs: BRAND_POLL_MS, read, apply, onError })
}
