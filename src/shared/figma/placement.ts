import type { FigmaMatrix } from './message.ts'

/** Where a layer lies among its siblings, as a text that sorts like the index. */
export function position(index: number): string {
  return (
    '~'.repeat(Math.floor(index / LAST_CHARACTERS)) + String.fromCodePoint(33 + (index % LAST_CHARACTERS))
  )
}

/** From "!" to "}": all below the tilde. */
const LAST_CHARACTERS = 93

export const IDENTITY: FigmaMatrix = { m00: 1, m01: 0, m02: 0, m10: 0, m11: 1, m12: 0 }

export function matrix(x = 0, y = 0): FigmaMatrix {
  return { ...IDENTITY, m02: x, m12: y }
}

/** The box whose upper left corner was at (x, y) before it was turned clockwise about its own centre. */
export function rotation(x: number, y: number, w: number, h: number, degrees = 0): FigmaMatrix {
  if (degrees === 0) return matrix(x, y)
  const angle = (degrees * Math.PI) / 180
  const [c, s] = [Math.cos(angle), Math.sin(angle)]
  return {
    m00: c,
    m01: -s,
    m02: x + w / 2 - (c * w) / 2 + (s * h) / 2,
    m10: s,
    m11: c,
    m12: y + h / 2 - (s * w) / 2 - (c * h) / 2,
  }
}

/** The same place, moved along the box's own sides. */
export function movedAlong(place: FigmaMatrix, x: number, y: number): FigmaMatrix {
  const { m00, m01, m02, m10, m11, m12 } = place
  return { ...place, m02: m02 + m00 * x + m01 * y, m12: m12 + m10 * x + m11 * y }
}
