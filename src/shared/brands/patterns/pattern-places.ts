import type { Point } from './pattern-geometry.ts'

export interface Size {
  width: number
  height: number
}

/** An upright rectangle over a tiling that is turned by `rotate` degrees about the rectangle's first corner. */
export interface View extends Size {
  rotate: number
}

/** Where a tile stands in the tiling. */
export interface TilePlace extends Point {
  row: number
  column: number
}

/** The tiles in which the view shows a thing that reaches no further than `reach` from its point in the tile. */
export type PlacesInView = (point: Point, reach: number) => TilePlace[]

export function placesInView(view: View, tile: Size): PlacesInView {
  const turned = turnedBy(view.rotate)
  const places = placesAround(view, tile).map((place) => ({ place, corner: turned(place) }))
  return (point, reach) => {
    const { x, y } = turned(point)
    const [left, top, right, bottom] = [
      -x - reach,
      -y - reach,
      view.width - x + reach,
      view.height - y + reach,
    ]
    return places
      .filter(({ corner }) => corner.x > left && corner.y > top && corner.x < right && corner.y < bottom)
      .map(({ place }) => place)
  }
}

export function moved({ x, y }: Point, by: Point): Point {
  return { x: x + by.x, y: y + by.y }
}

function placesAround({ width, height, rotate }: View, tile: Size): TilePlace[] {
  const corners = [
    { x: 0, y: 0 },
    { x: width, y: 0 },
    { x: 0, y: height },
    { x: width, y: height },
  ].map(turnedBy(-rotate))
  const [xs, ys] = [corners.map(({ x }) => x), corners.map(({ y }) => y)]
  // No mark reaches further than its tile is long.
  const margin = Math.hypot(tile.width, tile.height)
  const columns = stepsAcross(xs, tile.width, margin)
  return stepsAcross(ys, tile.height, margin).flatMap((row) =>
    columns.map((column) => ({ row, column, x: column * tile.width, y: row * tile.height })),
  )
}

function stepsAcross(coordinates: readonly number[], step: number, margin: number): number[] {
  const first = Math.floor((Math.min(...coordinates) - margin) / step)
  const end = Math.ceil((Math.max(...coordinates) + margin) / step)
  return Array.from({ length: end - first }, (_, index) => first + index)
}

function turnedBy(degrees: number): (point: Point) => Point {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return ({ x, y }) => ({ x: x * cos - y * sin, y: x * sin + y * cos })
}
