import { getSetting, setSetting } from '#main/core/database/settings.ts'

const BALANCE_KEY = 'openrouter.credits.balanceUsd'
const MAX_KEY = 'openrouter.credits.maxUsd'
const CHECKED_KEY = 'openrouter.credits.checkedAt'

/** The last known balance beside the balance after the last top-up, which is the gauge's full scale. */
export interface CreditsGauge {
  balanceUsd: number
  maxUsd: number
  checkedAt: number
}

/** A balance that rose is a top-up: the scale starts again from there. */
export function recordCreditsSample(usd: number): CreditsGauge {
  const previous = readNumber(BALANCE_KEY)
  const toppedUp = previous === null || usd > previous
  const maxUsd = toppedUp ? usd : Math.max(readNumber(MAX_KEY) ?? usd, usd)
  const gauge = { balanceUsd: usd, maxUsd, checkedAt: Date.now() }
  setSetting(BALANCE_KEY, String(gauge.balanceUsd))
  setSetting(MAX_KEY, String(gauge.maxUsd))
  setSetting(CHECKED_KEY, String(gauge.checkedAt))
  return gauge
}

export function readCreditsGauge(): CreditsGauge | null {
  const [balanceUsd, maxUsd, checkedAt] = [BALANCE_KEY, MAX_KEY, CHECKED_KEY].map(readNumber)
  if (balanceUsd == null || maxUsd == null || checkedAt == null) return null
  return { balanceUsd, maxUsd, checkedAt }
}

export function clearCreditsGauge(): void {
  for (const key of [BALANCE_KEY, MAX_KEY, CHECKED_KEY]) setSetting(key, '')
}

function readNumber(key: string): number | null {
  const text = getSetting(key)
  if (!text) return null
  const value = Number(text)
  return Number.isFinite(value) ? value : null
}
