import type { Position, Size } from '#shared/canvas/canvas-nodes.ts'

export interface GridItem extends Position, Size {
  id: string
}

const GAP = 40

/** New places in rows and columns, in about the shape that the items had before. None for a single one. */
export function tidyGrid(items: readonly GridItem[], gap = GAP): Map<string, Position> {
  const places = new Map<string, Position>()
  if (items.length < 2) return places
  const left = Math.min(...items.map(({ x }) => x))
  const top = Math.min(...items.map(({ y }) => y))
  const right = Math.max(...items.map(({ x, width }) => x + width))
  const bottom = Math.max(...items.map(({ y, height }) => y + height))

  const rows = rowsOf(items, bestGridColumns(items, right - left, bottom - top))
  const columnWidths = rows[0]!.map((_, column) => Math.max(...rows.map((row) => row[column]?.width ?? 0)))
  let y = top
  for (const row of rows) {
    let x = left
    for (const [column, { id }] of row.entries()) {
      places.set(id, { x, y })
      x += columnWidths[column]! + gap
    }
    y += Math.max(...row.map(({ height }) => height)) + gap
  }
  return places
}

/** The number of columns whose grid comes closest to the proportions of the given box. */
export function bestGridColumns(items: readonly GridItem[], boxWidth: number, boxHeight: number): number {
  const width = average(items.map((item) => item.width))
  const height = average(items.map((item) => item.height))
  const wanted = Math.log(Math.max(boxWidth, 1) / Math.max(boxHeight, 1))
  let best = { columns: 1, score: Infinity }
  for (let columns = 1; columns <= items.length; columns += 1) {
    const rows = Math.ceil(items.length / columns)
    const score = Math.abs(Math.log((columns * width) / (rows * height)) - wanted)
    // Rounding must not let a wider grid win over an equal one.
    if (score < best.score - 1e-9) best = { columns, score }
  }
  return best.columns
}

/** Who stands higher comes into an earlier row, and further left in it. */
function rowsOf(items: readonly GridItem[], columns: number): GridItem[][] {
  const sorted = items.toSorted((a, b) => a.y + a.height / 2 - (b.y + b.height / 2))
  const rowCount = Math.ceil(items.length / columns)
  return Array.from({ length: rowCount }, (_, row) =>
    sorted
      .slice(row * columns, (row + 1) * columns)
      .toSorted((a, b) => a.x + a.width / 2 - (b.x + b.width / 2)),
  )
}

function average(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length
}
