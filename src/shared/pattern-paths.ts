/*
 * Turns points, radii and scalar fields into SVG path data, with every coordinate rounded in the
 * same way. Single shapes come back as one path, stripes and contour lines as one path text per
 * level. The stripes are sampled from a formula along x, while the contours come from scanning a
 * grid of field values cell by cell.
 */
import type { Point } from './pattern-geometry.ts'

/** Two decimals are finer than any printer; halves go up. */
export function decimal(value: number): string {
  // A tiny negative such as -0.001 rounds to -0, which String writes as 0.
  return String(Math.round(value * 100) / 100)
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
  // The corners only steer the curves, which run from the middle of one side to the middle of the
  // next. Four radii of 10 start the path at 5 -5 and bend it around 10 0 to 5 5.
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
  // Goes one level beyond the margin at both ends, because the lines are shifted from their level:
  // height 100, margin 10 and cell 20 give levels -2 to 7.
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
  field: (x: number, y: number) => number,
  width: number,
  height: number,
  step: number,
  margin: number,
): LevelPaths {
  const columns = Math.ceil((width + 2 * margin) / step)
  const rows = Math.ceil((height + 2 * margin) / step)
  const segments = new Map<number, string[]>()
  const sampleRow = (row: number) => {
    const y = -margin + row * step
    return Float64Array.from({ length: columns + 1 }, (_, column) => field(-margin + column * step, y))
  }
  let upper = sampleRow(0)
  for (let row = 0; row < rows; row += 1) {
    const lower = sampleRow(row + 1)
    const y = -margin + row * step
    for (let column = 0; column < columns; column += 1) {
      const topLeft = upper[column] ?? 0
      const topRight = upper[column + 1] ?? 0
      const bottomRight = lower[column + 1] ?? 0
      const bottomLeft = lower[column] ?? 0
      const last = Math.floor(Math.max(topLeft, topRight, bottomRight, bottomLeft))
      const first = Math.ceil(Math.min(topLeft, topRight, bottomRight, bottomLeft))
      // No whole number lies between the corners: values from 1.2 to 1.8 give first 2 and last 1.
      // Values from 0.4 to 2.3 give levels 1 and 2.
      if (first > last) continue
      const x = -margin + column * step
      for (let level = first; level <= last; level += 1) {
        const crossings: Point[] = []
        const cross = (from: number, to: number, place: (share: number) => Point) => {
          // A corner exactly on the level counts as above it. The two ends differ whenever this
          // divides, so the divisor isn't zero.
          if (from < level !== to < level) crossings.push(place((level - from) / (to - from)))
        }
        cross(topLeft, topRight, (share) => ({ x: x + share * step, y }))
        cross(topRight, bottomRight, (share) => ({ x: x + step, y: y + share * step }))
        // Runs left to right like the top edge, so that the cell below finds the same share on the
        // edge they have in common.
        cross(bottomLeft, bottomRight, (share) => ({ x: x + share * step, y: y + step }))
        cross(topLeft, bottomLeft, (share) => ({ x, y: y + share * step }))
        const path = segments.get(level) ?? []
        segments.set(level, path)
        // Around a cell the side changes an even number of times, so there are 0, 2 or 4
        // crossings. With 4, top joins right and bottom joins left.
        for (let pair = 0; pair + 1 < crossings.length; pair += 2) {
          path.push(openPath(crossings.slice(pair, pair + 2)))
        }
      }
    }
    // The lower corners of this row are the upper ones of the next, so the field is sampled once
    // per grid point.
    upper = lower
  }
  return new Map([...segments].map(([level, path]) => [level, path.join('')]))
}
