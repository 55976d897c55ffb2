import { createHash } from 'node:crypto'
import { DEDUPE_WINDOW_MS } from '#shared/account/spend-limits.ts'

export interface OrderParts {
  modelId: string
  prompt: string
  aspectRatio?: string | null
  outputFormat?: string | null
  count?: number
  referenceFileNames?: readonly string[]
  /** Everything else that makes two orders differ. */
  scope?: string | null
}

export function requestFingerprint(parts: OrderParts): string {
  const text = [
    parts.modelId.trim(),
    parts.prompt.trim(),
    parts.aspectRatio ?? '',
    parts.outputFormat ?? '',
    parts.count ?? 1,
    (parts.referenceFileNames ?? []).join(','),
    parts.scope ?? '',
  ].join(' ')
  return createHash('sha256').update(text).digest('hex').slice(0, 32)
}

const recentOrders = new Map<string, { at: number; jobIds: string[] }>()

/** The records of an identical order a moment ago: a double click must not pay twice. */
export function findRecentOrder(fingerprint: string, now = Date.now()): string[] | null {
  forgetOldOrders(now)
  return recentOrders.get(fingerprint)?.jobIds ?? null
}

export function rememberOrder(fingerprint: string, jobIds: string[], now = Date.now()): void {
  recentOrders.set(fingerprint, { at: now, jobIds })
  forgetOldOrders(now)
}

/** For an order that has failed: whoever gives it again means it. */
export function forgetOrder(fingerprint: string): void {
  recentOrders.delete(fingerprint)
}

/** Also those of the future: the clock was set back, and nobody knows their age. */
function forgetOldOrders(now: number): void {
  for (const [fingerprint, order] of recentOrders) {
    if (Math.abs(now - order.at) > DEDUPE_WINDOW_MS) recentOrders.delete(fingerprint)
  }
}
