/** From this width on the pictures of a board have different sizes. */
export const MOOD_WIDE_MIN_PX = 896
const MOOD_MEDIUM_MIN_PX = 640

export interface TileSpan {
  columns: number
  rows: number
}

const SQUARE: TileSpan = { columns: 1, rows: 1 }
const WIDE: TileSpan = { columns: 2, rows: 1 }

/** Twelve tiles make one block of the mosaic; the next one begins again. */
export const MOOD_TILE_SPANS: readonly TileSpan[] = [
  { columns: 2, rows: 2 },
  SQUARE,
  { columns: 1, rows: 2 },
  WIDE,
  SQUARE,
  SQUARE,
  SQUARE,
  SQUARE,
  WIDE,
  SQUARE,
  SQUARE,
  SQUARE,
]

export function moodTileSpan(index: number): TileSpan {
  return MOOD_TILE_SPANS[Math.max(0, index) % MOOD_TILE_SPANS.length] ?? SQUARE
}

/** Before the first measurement the window counts as wide: most are. */
export function moodColumnCount(width: number): 2 | 4 | 6 {
  if (width <= 0 || width >= MOOD_WIDE_MIN_PX) return 6
  return width >= MOOD_MEDIUM_MIN_PX ? 4 : 2
}

/** Rows are as high as one column is wide. */
export function moodGridStyle(columns: number): Record<string, string> {
  return {
    gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
    gridAutoRows: `calc((100cqw - ${columns - 1}rem) / ${columns})`,
    gridAutoFlow: 'row dense',
    gap: '1rem',
  }
}
