import { computed } from 'vue'
import { useCredits } from './credits.ts'

/** Why nothing can be generated at all; null when it can. */
export function useSpendObstacle() {
  const { credits } = useCredits()
  return computed(() => {
    const state = credits.value
    if (state.kind === 'disconnected') return state.isLocked ? 'keyLocked' : 'disconnected'
    return state.kind === 'paused' ? 'paused' : null
  })
}
