import { ref } from 'vue'
import { usePolling } from '#interface/base/use-polling.ts'
import { bridge } from '../bridge.ts'

const ACTIVE_GENERATIONS_POLL_MS = 3000

/** How many images are being made, asked for as long as `wanted` holds. */
export function useActiveGenerationCount(wanted: () => boolean) {
  const count = ref(0)
  const { stop } = usePolling({
    everyMs: ACTIVE_GENERATIONS_POLL_MS,
    atOnce: true,
    during: wanted,
    read: () => bridge.countActiveGenerations().catch(() => 0),
    apply: (active) => (count.value = active),
  })
  return { count, stop }
}
