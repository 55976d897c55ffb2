import { isFiniteNumber, isRecord, numberWithin } from '../records.ts'

/** Square cells from the top left corner, that texts, logos, shapes and patterns snap to. */
export interface SocialLayoutGrid {
  columns: number
  /** In whole cells. */
  margin: number
}

export function sanitizeLayoutGrid(value: unknown): SocialLayoutGrid {
  const { columns, margin } = isRecord(value) ? value : {}
  return {
    columns: numberWithin(columns, 20, 4, 100),
    margin: Math.round(numberWithin(margin, 0, 0, 4)),
  }
}

/** The size of a cell and where the margins lie, as shares of the canvas. */
export interface SocialGridGeometry {
  x: number
  y: number
  left: number
  top: number
  right: number
  bottom: number
}

const DEFAULT_RATIO = 1.25

/** `ratio` is the canvas height divided by its width. Pictures are free: they may hang over the edge. */
export function gridGeometry(settings: unknown, ratio: number, free = false): SocialGridGeometry {
  const { columns, margin } = sanitizeLayoutGrid(settings)
  const canvasRatio = isFiniteNumber(ratio) && ratio > 0 ? ratio : DEFAULT_RATIO
  // On a very flat canvas, cells get as small as the canvas is high.
  const x = 1 / Math.max(columns, 1 / canvasRatio)
  const y = x / canvasRatio
  if (free) return { x, y, left: -1, top: -1, right: 2, bottom: 2 }
  const [left, top] = [marginLine(margin, x), marginLine(margin, y)]
  return { x, y, left, top, right: rounded(1 - left), bottom: rounded(1 - top) }
}

/** A margin shrinks until a cell fits between its two lines. */
function marginLine(cells: number, cell: number): number {
  const most = Math.max(0, Math.floor((1 / cell - 1) / 2 + SLACK))
  return rounded(Math.min(cells, most) * cell)
}

/** Whole cells are recognised in spite of rounding. */
export const SLACK = 1e-8

/** Ten decimals, so that snapping again gives the same number. */
export function rounded(value: number): number {
  // Adding 0 turns -0 into 0.
  return Math.round(value * 1e10) / 1e10 + 0
}

/** The nearest whole cell between the bounds. With `edge`, `high` counts as one too, wherever it lies. */
export function snapToCells(value: number, step: number, low: number, high: number, edge = false): number {
  const first = Math.ceil(low / step - SLACK)
  const last = Math.floor(high / step + SLACK)
  const snapped = rounded(Math.max(first, Math.min(last, Math.round(value / step))) * step)
  return edge && Math.abs(value - high) < Math.abs(value - snapped) ? rounded(high) : snapped
}
