export type Random = () => number

/** A small seeded random source (Mulberry32): the same seed gives the same numbers everywhere. */
export function mulberry32(seed: number): Random {
  let state = seed >>> 0
  return () => {
    state = (state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296
  }
}

export interface Noise {
  (x: number, y: number): number
  /** The same for many places of one row after the other, several times faster. */
  rows: FieldRows
}

/** Takes the places on the x axis and answers a function from y to the values there. */
export type FieldRows = (xs: Float64Array) => (y: number) => Float64Array

/** Smooth noise between -1 and 1 that repeats with the tile, so that distorted marks still meet at its edges. */
export function periodicNoise(random: Random, width: number, height: number, features: number): Noise {
  const short = Math.min(width, height)
  const across = Math.max(1, Math.round((features * width) / short))
  const down = Math.max(1, Math.round((features * height) / short))
  // The coarse octave draws its values before the fine one.
  const coarse = createOctave(random, across, down)
  const fine = createOctave(random, across * 2, down * 2)
  const valueAt = (column: [Place, Place], row: [Place, Place]) =>
    (octaveValue(coarse, column[0], row[0]) + octaveValue(fine, column[1], row[1]) / 2) / 1.5
  const columnAt = (x: number): [Place, Place] => {
    const share = fraction(x / width)
    return [placeAt(share, coarse.columns), placeAt(share, fine.columns)]
  }
  const rowAt = (y: number): [Place, Place] => {
    const share = fraction(y / height)
    return [placeAt(share, coarse.rows), placeAt(share, fine.rows)]
  }
  const rows: FieldRows = (xs) => {
    const columns = Array.from(xs, columnAt)
    return (y) => {
      const row = rowAt(y)
      const values = new Float64Array(columns.length)
      for (const [index, column] of columns.entries()) values[index] = valueAt(column, row)
      return values
    }
  }
  return Object.assign((x: number, y: number) => valueAt(columnAt(x), rowAt(y)), { rows })
}

interface Octave {
  columns: number
  rows: number
  values: Float64Array
}

function createOctave(random: Random, columns: number, rows: number): Octave {
  return { columns, rows, values: Float64Array.from({ length: columns * rows }, () => 2 * random() - 1) }
}

/** Between which two of an octave's lines something lies. */
interface Place {
  before: number
  after: number
  weight: number
}

function placeAt(share: number, lines: number): Place {
  const position = share * lines
  const line = Math.floor(position)
  return { before: line % lines, after: (line + 1) % lines, weight: smoothstep(position - line) }
}

function octaveValue({ columns, values }: Octave, column: Place, row: Place): number {
  const upper = row.before * columns
  const lower = row.after * columns
  const a = blend(values[upper + column.before] ?? 0, values[upper + column.after] ?? 0, column.weight)
  const b = blend(values[lower + column.before] ?? 0, values[lower + column.after] ?? 0, column.weight)
  return blend(a, b, row.weight)
}

export function fraction(value: number): number {
  return value - Math.floor(value)
}

function smoothstep(t: number): number {
  return t * t * (3 - 2 * t)
}

function blend(from: number, to: number, share: number): number {
  return from + (to - from) * share
}
