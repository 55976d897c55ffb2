import type { LogoLockups, LogoSilhouette } from './logo-mark.ts'
import { rasterLockups } from './raster-lockups.ts'
import { vectorLockups } from './vector-lockups.ts'
import { splitSymbolWordmark } from './wordmark.ts'

/**
 * The symbol and the name by themselves, beside each other and one above the other. Null for a logo without a symbol,
 * and where the two can't be told apart.
 */
export async function logoLockups(mark: LogoSilhouette): Promise<LogoLockups | null> {
  const parts = mark.ink && splitSymbolWordmark(mark.ink)
  if (!parts) return null
  return mark.kind === 'vector' ? vectorLockups(mark, parts) : rasterLockups(mark, parts)
}
