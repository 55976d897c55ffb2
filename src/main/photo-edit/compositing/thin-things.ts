import { strongestNear } from './neighbours.ts'
import { EVEN, groundLevel, type Levels, type PaintedCutOut, UNCHANGED } from './painted-cells.ts'
import type { PixelBox } from './photo-edit-masks.ts'

/** A square and those around it. */
const AROUND = [-1, 0, 1].flatMap((down) => [-1, 0, 1].map((across) => ({ down, across })))

/**
 * Letters, hair and chains have nothing solid in them, and models paint them softly and a little beside their place.
 * Answers how to find the colour that explains best what is seen around a pixel; none where nothing opaque is near.
 */
export function findThinColors(painted: PaintedCutOut): (pixel: number) => Levels | null {
  const { photo, picture, width, edge, alphas, cells } = painted
  const nearest = strongestNear(cells.highestAlphas, cells.columns, 1)
  // Squares half as wide as an edge: all that the picture can tell apart.
  const side = Math.ceil(edge / 2)
  const columns = Math.ceil(width / side)
  const height = alphas.length / width
  /** How much of a square the picture shows in the next one. */
  const spread = 0.25 * (edge / 2 / side) ** 2
  const opacities = new Map<number, number>()
  const colors = new Map<number, readonly number[]>()
  return (pixel) => {
    if ((nearest[cells.cellOf(pixel)] ?? 0) < 255 - EVEN) return null
    const square = Math.floor(Math.floor(pixel / width) / side) * columns + Math.floor((pixel % width) / side)
    const color = remembered(colors, square, colorOf)
    const own = photo.subarray(pixel * 4, pixel * 4 + 3)
    return own.every((level, channel) => Math.abs(level - (color[channel] ?? 0)) <= UNCHANGED) ? own : color
  }

  /** By least squares. */
  function colorOf(square: number): readonly number[] {
    const sums = [0, 0, 0]
    let squares = 0
    for (const { down, across } of AROUND) {
      const near = square + down * columns + across
      const [opacity, pixel] = [shownOpacity(near), middleOf(near)]
      squares += opacity ** 2
      for (const [channel, sum] of sums.entries()) {
        const level = (picture[pixel * 4 + channel] ?? 0) - groundLevel(painted, pixel, channel)
        sums[channel] = sum + opacity * level
      }
    }
    return sums.map((sum, channel) =>
      Math.min(255, Math.max(0, groundLevel(painted, middleOf(square), channel) + sum / squares)),
    )
  }

  function shownOpacity(square: number): number {
    return AROUND.reduce((sum, { down, across }) => {
      const share = (down ? spread : 1 - 2 * spread) * (across ? spread : 1 - 2 * spread)
      return sum + share * remembered(opacities, square + down * columns + across, meanOpacity)
    }, 0)
  }

  function meanOpacity(square: number): number {
    const { left, top, right, bottom } = boxOf(square)
    let sum = 0
    for (let row = top; row < bottom; row += 1) {
      for (let column = left; column < right; column += 1) sum += alphas[row * width + column] ?? 0
    }
    return sum / side / side / 255
  }

  function middleOf(square: number): number {
    const { left, top, right, bottom } = boxOf(square)
    return ((top + bottom) >> 1) * width + ((left + right) >> 1)
  }

  function boxOf(square: number): PixelBox {
    const [left, top] = [(square % columns) * side, Math.floor(square / columns) * side]
    return { left, top, right: Math.min(width, left + side), bottom: Math.min(height, top + side) }
  }
}

function remembered<Value>(known: Map<number, Value>, key: number, find: (key: number) => Value): Value {
  const value = known.get(key) ?? find(key)
  known.set(key, value)
  return value
}
