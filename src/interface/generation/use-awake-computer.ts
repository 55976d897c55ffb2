import { useWakeLock } from '@vueuse/core'
import { usePolling } from '#interface/base/use-polling.ts'
import { bridge } from '../bridge.ts'

/** No computer falls asleep sooner by itself. */
const LOOK_AGAIN_MS = 30_000

/**
 * Keeps the screen on while images are being made: a computer that falls asleep loses those that are on their way, and
 * they are paid for all the same. Looks after it for as long as `wanted` holds.
 */
export function useAwakeComputer(wanted: () => boolean): void {
  const { isActive, request, release } = useWakeLock()
  usePolling({
    everyMs: LOOK_AGAIN_MS,
    during: wanted,
    read: () => bridge.countActiveGenerations(),
    apply: (active) => {
      if (active === 0) void release()
      // A battery that is nearly empty has the last word.
      else if (!isActive.value) request('screen').catch(() => {})
    },
  })
}
