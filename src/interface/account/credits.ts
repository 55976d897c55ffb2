import { computed, shallowRef } from 'vue'
import type { CreditsResult } from '#bridge/credits.ts'
import { bridge } from '../bridge.ts'
import { useGenerationKillSwitch } from './generation-pause.ts'

export type CreditsState =
  | { kind: 'loading' }
  /** No active key, or none that can be read. */
  | { kind: 'disconnected'; isLocked?: true }
  /** The user has stopped all new generations. */
  | { kind: 'paused' }
  | { kind: 'error' }
  /** The service tells the balance only to management keys. */
  | { kind: 'unknown' }
  /** `maxUsd` is the balance after the last top-up: the ring's full mark. */
  | { kind: 'balance'; usd: number; maxUsd: number; keyLimit?: true }

const stored = shallowRef<CreditsState>({ kind: 'loading' })

/** The balance of the active account. */
export function useCredits() {
  const { isPaused } = useGenerationKillSwitch()
  const credits = computed<CreditsState>(() => (isPaused.value ? { kind: 'paused' } : stored.value))
  const balance = computed(() => (credits.value.kind === 'balance' ? credits.value.usd : null))
  const remainingRatio = computed(() => remainingShare(credits.value))
  return { credits, balance, remainingRatio, refresh, applySnapshot }
}

function applySnapshot(result: CreditsResult): void {
  const { ok: _, ...state } = result
  stored.value = state
}

/** `silent` keeps showing the known balance, whatever comes of it. */
async function refresh({ silent = false } = {}): Promise<void> {
  if (!silent) stored.value = { kind: 'loading' }
  try {
    const answer = await bridge.getOpenRouterCredits()
    if (!answer.ok) throw new Error(answer.error)
    applySnapshot(answer)
  } catch {
    if (!silent) stored.value = { kind: 'error' }
  }
}

function remainingShare(credits: CreditsState): number | null {
  if (credits.kind !== 'balance') return null
  const { usd, maxUsd } = credits
  if (maxUsd <= 0) return usd > 0 ? 1 : 0
  return Math.min(Math.max(usd / maxUsd, 0), 1)
}
