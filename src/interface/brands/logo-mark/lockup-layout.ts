import type { Box } from './logo-mark.ts'

/** Where the symbol stands: beside the name, or above or below it. */
export type Arrangement = 'side' | 'stacked'

/** How the symbol is scaled and then moved. */
export interface Placement {
  scale: number
  dx: number
  dy: number
}

/** Against the name's height. A smaller one is an ornament. */
const SYMBOL_MIN_HEIGHT = 0.5
/** The symbol's height beside and above the name, in heights of the cap letter. */
const BESIDE_MIN_CAPS = 1.5
const BESIDE_MAX_CAPS = 2.5
const ABOVE_MIN_CAPS = 2.5
/** Gaps between symbol and name, in heights of the cap letter. */
const BESIDE_GAP_CAPS = 0.5
const ABOVE_GAP_CAPS = 1

/** Null when the two can't be rearranged. */
export function lockupArrangement(symbol: Box, wordmark: Box): Arrangement | null {
  if (symbol.h < SYMBOL_MIN_HEIGHT * wordmark.h) return null
  if (symbol.x + symbol.w <= wordmark.x || symbol.x >= wordmark.x + wordmark.w) return 'side'
  if (symbol.y + symbol.h <= wordmark.y || symbol.y >= wordmark.y + wordmark.h) return 'stacked'
  return null
}

/** Both arrangements: the logo itself, and the one that was composed. */
export function bothArrangements<Mark>(existing: Arrangement, logo: Mark, composed: Mark) {
  return existing === 'side'
    ? { horizontal: logo, stacked: composed }
    : { horizontal: composed, stacked: logo }
}

/** Places the symbol for the arrangement that the logo doesn't have. The name stays where it is. */
export function composeLockup(existing: Arrangement, symbol: Box, wordmark: Box, cap: Box): Placement {
  return existing === 'side' ? placeAbove(symbol, wordmark, cap) : placeBeside(symbol, wordmark, cap)
}

function placeAbove(symbol: Box, wordmark: Box, cap: Box): Placement {
  const height = Math.max(symbol.h, ABOVE_MIN_CAPS * cap.h)
  const scale = Math.min(height / symbol.h, wordmark.w / symbol.w)
  return moveTo(symbol, scale, {
    x: wordmark.x + (wordmark.w - scale * symbol.w) / 2,
    y: wordmark.y - ABOVE_GAP_CAPS * cap.h - scale * symbol.h,
  })
}

function placeBeside(symbol: Box, wordmark: Box, cap: Box): Placement {
  const height = Math.min(Math.max(symbol.h, BESIDE_MIN_CAPS * cap.h), BESIDE_MAX_CAPS * cap.h)
  const scale = height / symbol.h
  return moveTo(symbol, scale, {
    x: wordmark.x - BESIDE_GAP_CAPS * cap.h - scale * symbol.w,
    y: cap.y + (cap.h - scale * symbol.h) / 2,
  })
}

function moveTo({ x, y }: Box, scale: number, corner: { x: number; y: number }): Placement {
  return { scale, dx: corner.x - scale * x, dy: corner.y - scale * y }
}
