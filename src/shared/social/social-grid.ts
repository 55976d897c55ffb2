import { isRecord, numberWithin } from '../records.ts'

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
