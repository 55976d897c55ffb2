export interface WidthBounds {
  min: number
  max: number
}

const FALLBACK_BOUNDS: WidthBounds = { min: 30, max: 80 }
const LONGEST_OVERSHOOT_PX = 120
/** How much of the pointer's way the panel follows just beyond a bound. */
const STRETCH = 0.55

/** A width within the bounds; the lower bound for what isn't a number. */
export function clampWidth(width: unknown, bounds: WidthBounds): number {
  const min = finite(bounds.min) ?? FALLBACK_BOUNDS.min
  const max = finite(bounds.max) ?? FALLBACK_BOUNDS.max
  return Math.min(Math.max(finite(width) ?? min, min), max)
}

/**
 * Where a panel at the right edge stands when its left edge has been dragged `movedPx` to the left. Beyond a
 * bound it follows like a rubber band.
 */
export function dragWidth(startPct: number, movedPx: number, windowPx: number, bounds: WidthBounds) {
  const wanted = startPct + (movedPx / windowPx) * 100
  const widthPct = clampWidth(wanted, bounds)
  const beyondPx = ((wanted - widthPct) / 100) * windowPx
  return { widthPct, overshootPx: rubberBandOffset(beyondPx) }
}

function rubberBandOffset(px: number): number {
  return (px * LONGEST_OVERSHOOT_PX * STRETCH) / (LONGEST_OVERSHOOT_PX + STRETCH * Math.abs(px))
}

function finite(value: unknown): number | undefined {
  const number = Number(value)
  return Number.isFinite(number) ? number : undefined
}
