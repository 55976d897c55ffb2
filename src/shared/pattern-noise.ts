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

export type Noise = (x: number, y: number) => number

/** Smooth noise between -1 and 1 that repeats with the tile, so that distorted marks still meet at its edges. */
export function periodicNoise(random: Random, width: number, height: number, features: number): Noise {
  const short = Math.min(width, height)
  const across = Math.max(1, Math.round((features * width) / short))
  const down = Math.max(1, Math.round((features * height) / short))
  // The coarse octave draws its values before the fine one.
  const coarse = octave(random, across, down)
  const fine = octave(random, across * 2, down * 2)
  return (x, y) => {
    const [u, v] = [fraction(x / width), fraction(y / height)]
    return (coarse(u, v) + fine(u, v) / 2) / 1.5
  }
}

function octave(random: Random, columns: number, rows: number): Noise {
  const values = Float64Array.from({ length: columns * rows }, () => 2 * random() - 1)
  return (u, v) => {
    const [x, y] = [u * columns, v * rows]
    const [left, top] = [Math.floor(x), Math.floor(y)]
    const [weightX, weightY] = [smoothstep(x - left), smoothstep(y - top)]
    const right = (left + 1) % columns
    const upper = (top % rows) * columns
    const lower = ((top + 1) % rows) * columns
    const a = blend(values[upper + (left % columns)] ?? 0, values[upper + right] ?? 0, weightX)
    const b = blend(values[lower + (left % columns)] ?? 0, values[lower + right] ?? 0, weightX)
    return blend(a, b, weightY)
  }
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
