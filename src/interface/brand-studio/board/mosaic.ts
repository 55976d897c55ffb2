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

/** Rows are as high as one column is wide, unless something needs them to be of another height. */
export function moodGridStyle(columns: number, rowHeight?: number): Record<string, string> {
  return {
    gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
    gridAutoRows: rowHeight ? `${rowHeight}px` : `calc((100cqw - ${columns - 1}rem) / ${columns})`,
    gridAutoFlow: 'row dense',
    gap: '1rem',
  }
}

const GAP_PX = 16
/** The room around the board. The brand's post reaches into it, up to the edges. */
const PADDING_PX = 20

/** Where the last two columns begin, measured from the left edge of the room around the board. */
export function postColumnStart(width: number, columns: number): number {
  return Math.max(0, PADDING_PX + (columns - 2) * (columnWidth(width, columns) + GAP_PX))
}

/**
 * The brand's post takes the last two columns. It keeps its height, so the rows beside it give way until a whole
 * number of them ends where it does.
 */
export function fitPostIntoRows(
  width: number,
  columns: number,
  postHeight: number,
): { rows: number; rowHeight: number } | null {
  const column = columnWidth(width, columns)
  // Together with its lower border.
  const height = postHeight + 1 - PADDING_PX
  if (width <= 0 || column <= 0 || postHeight <= 0 || height <= 0) return null
  const rows = Math.max(1, Math.round((height + GAP_PX) / (column + GAP_PX)))
  return { rows, rowHeight: (height - (rows - 1) * GAP_PX) / rows }
}

function columnWidth(width: number, columns: number): number {
  return (width - (columns - 1) * GAP_PX) / columns
}
