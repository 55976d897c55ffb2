import type { Point } from './pattern-geometry.ts'
import type { FieldRows } from './pattern-noise.ts'

const HUNDREDTHS = Array.from({ length: 100 }, (_, index) => String(index / 100).slice(1))

/** Two decimals are finer than any printer; halves go up. */
export function decimal(value: number): string {
  const hundredths = Math.round(value * 100)
  const amount = Math.abs(hundredths)
  // Put together from whole numbers, which is several times faster than writing a fraction.
  if (amount < 1e9) {
    const whole = Math.floor(amount / 100)
    return `${hundredths < 0 ? '-' : ''}${whole}${HUNDREDTHS[amount - whole * 100]}`
  }
  return String(hundredths / 100)
}

function at({ x, y }: Point): string {
  return `${decimal(x)} ${decimal(y)}`
}

export function openPath(points: readonly Point[]): string {
  return points.map((point, index) => `${index === 0 ? 'M' : 'L'}${at(point)}`).join('')
}

export function polygonPath(points: readonly Point[]): string {
  return `${openPath(points)}Z`
}

/** A closed curve that rounds off the corners at the given distances from the centre. */
export function blobPath(radii: readonly number[]): string {
  const corners = radii.map((radius, index) => {
    const angle = (index / radii.length) * 2 * Math.PI
    return { x: Math.cos(angle) * radius, y: Math.sin(angle) * radius }
  })
  const middle = (index: number) => {
    const [a, b] = [corners.at(index % corners.length), corners.at((index + 1) % corners.length)]
    return { x: ((a?.x ?? 0) + (b?.x ?? 0)) / 2, y: ((a?.y ?? 0) + (b?.y ?? 0)) / 2 }
  }
  const curves = corners.map((corner, index) => `Q${at(corner)} ${at(middle(index))}`)
  return `M${at(middle(corners.length - 1))}${curves.join('')}Z`
}

/** Path data by level, in the order in which the levels are to be drawn. */
export type LevelPaths = Map<number, string>

/** Stripes without distortion: each level is one clean line. */
export function exactLines(
  swing: (x: number) => number,
  width: number,
  height: number,
  cell: number,
  margin: number,
): LevelPaths {
  const paths: LevelPaths = new Map()
  const step = cell / 32
  const samples = Math.round((width + 2 * cell) / step)
  const last = Math.ceil((height + margin) / cell) + 1
  for (let level = Math.floor(-margin / cell) - 1; level <= last; level += 1) {
    const points = Array.from({ length: samples + 1 }, (_, index) => {
      const x = -cell + index * step
      return { x, y: (level - 0.37 - 0.22 * swing(x)) * cell }
    })
    paths.set(level, openPath(points))
  }
  return paths
}

/** Traces the lines on which a field takes whole-number values, over the tile and a margin around it. */
export function contours(
  field: FieldRows,
  width: number,
  height: number,
  step: number,
  margin: number,
): LevelPaths {
  const columns = Math.ceil((width + 2 * margin) / step)
  const rows = Math.ceil((height + 2 * margin) / step)
  const lefts = Float64Array.from({ length: columns + 1 }, (_, column) => -margin + column * step)
  const sampleRow = field(lefts)
  const paths: LevelPaths = new Map()
  let upper = sampleRow(-margin)
  for (let row = 0; row < rows; row += 1) {
    const y = -margin + row * step
    const lower = sampleRow(-margin + (row + 1) * step)
    for (let column = 0; column < columns; column += 1) {
      const topLeft = upper[column] ?? 0
      const topRight = upper[column + 1] ?? 0
      const bottomRight = lower[column + 1] ?? 0
      const bottomLeft = lower[column] ?? 0
      const last = Math.floor(Math.max(topLeft, topRight, bottomRight, bottomLeft))
      const first = Math.ceil(Math.min(topLeft, topRight, bottomRight, bottomLeft))
      // No level passes through most cells.
      if (first > last) continue
      const cell = { x: lefts[column] ?? 0, y, step, topLeft, topRight, bottomRight, bottomLeft }
      for (let level = first; level <= last; level += 1) {
        const way = crossCell(cell, level)
        if (way) paths.set(level, (paths.get(level) ?? '') + way)
      }
    }
    upper = lower
  }
  return paths
}

interface FieldCell extends Point {
  step: number
  topLeft: number
  topRight: number
  bottomRight: number
  bottomLeft: number
}

/** The level's way through one cell, from edge to edge in the order top, right, bottom, left. Empty for none. */
function crossCell(cell: FieldCell, level: number): string {
  const { x, y, step, topLeft, topRight, bottomRight, bottomLeft } = cell
  const [isTopLeft, isTopRight] = [topLeft < level, topRight < level]
  const [isBottomRight, isBottomLeft] = [bottomRight < level, bottomLeft < level]
  const points: string[] = []
  if (isTopLeft !== isTopRight) {
    points.push(`${decimal(x + ((level - topLeft) / (topRight - topLeft)) * step)} ${decimal(y)}`)
  }
  if (isTopRight !== isBottomRight) {
    points.push(`${decimal(x + step)} ${decimal(y + ((level - topRight) / (bottomRight - topRight)) * step)}`)
  }
  if (isBottomLeft !== isBottomRight) {
    points.push(
      `${decimal(x + ((level - bottomLeft) / (bottomRight - bottomLeft)) * step)} ${decimal(y + step)}`,
    )
  }
  if (isTopLeft !== isBottomLeft) {
    points.push(`${decimal(x)} ${decimal(y + ((level - topLeft) / (bottomLeft - topLeft)) * step)}`)
  }
  const [first, second, third, fourth] = points
  // The level only touches the cell's corner.
  if (!first) return ''
  return third ? `M${first}L${second}M${third}L${fourth}` : `M${first}L${second}`
}
