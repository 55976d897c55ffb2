import type { PixelBox } from './photo-edit-masks.ts'
import {
  addPairs,
  emptyPairs,
  fitTogether,
  type Pairs,
  solveTones,
  SUMS,
  type Tones,
  TONES,
} from './tone-fitting.ts'

/** Cells from one measured spot to the next. */
const SPACING = 8
/** In each direction of a spot. */
const SAMPLES = 4
/** Spots that are taken together, from far to near. */
const VIEWS = [8, 4, 2]

/** Spots all over the photo, row by row, with their tones. */
export interface Spots {
  box: PixelBox
  across: number
  down: number
  tones: Tones
}

/**
 * What the model did to the photo all over, not only at the edges: a region in the sky must not be judged by the
 * meadow below.
 */
export function measureNearby(
  box: PixelBox,
  kept: Uint8Array,
  drawn: Uint8Array,
  width: number,
  isComparable: (x: number, y: number) => boolean,
): Spots {
  const across = Math.ceil((box.right - box.left) / SPACING)
  const down = Math.ceil((box.bottom - box.top) / SPACING)
  const pairs = emptyPairs(across * down, SAMPLES * SAMPLES)
  const step = SPACING / SAMPLES
  for (let pair = 0; pair < pairs.weights.length; pair += 1) {
    const spot = Math.floor(pair / pairs.count)
    const sample = pair % pairs.count
    const x = box.left + (spot % across) * SPACING + (sample % SAMPLES) * step
    const y = box.top + Math.floor(spot / across) * SPACING + Math.floor(sample / SAMPLES) * step
    if (x >= box.right || y >= box.bottom || !isComparable(x, y)) continue
    const cell = (y * width + x) * 4
    pairs.weights[pair] = 1
    pairs.from.set(drawn.subarray(cell, cell + 3), pair * 3)
    pairs.to.set(kept.subarray(cell, cell + 3), pair * 3)
  }
  const common = fitTogether([pairs])
  let tones: Tones = new Float32Array(across * down * TONES).map((_, index) => common[index % TONES] ?? 0)
  for (const sigma of VIEWS) tones = refine(pairs, tones, across, down, sigma)
  return { box, across, down, tones }
}

/** Adds a share of the tones at a cell, read between the spots. */
export function addNearby(
  field: Float32Array,
  at: number,
  { box, across, down, tones }: Spots,
  x: number,
  y: number,
  share: number,
): void {
  const column = placeOf(x - box.left, across)
  const row = placeOf(y - box.top, down)
  for (const [top, high] of [
    [Math.floor(row), 1 - (row % 1)],
    [Math.ceil(row), row % 1],
  ] as const) {
    for (const [left, wide] of [
      [Math.floor(column), 1 - (column % 1)],
      [Math.ceil(column), column % 1],
    ] as const) {
      const spot = (top * across + left) * TONES
      const weight = share * high * wide
      if (weight === 0) continue
      for (let tone = 0; tone < TONES; tone += 1) {
        field[at + tone] = (field[at + tone] ?? 0) + weight * (tones[spot + tone] ?? 0)
      }
    }
  }
}

/** Where a cell lies between the middles of the spots. */
function placeOf(cell: number, spots: number): number {
  return Math.min(spots - 1, Math.max(0, (cell + 0.5) / SPACING - 0.5))
}

function refine(pairs: Pairs, coarser: Tones, across: number, down: number, sigma: number): Tones {
  const sums = new Float64Array(across * down * SUMS)
  for (let spot = 0; spot < across * down; spot += 1) {
    addPairs(sums, spot * SUMS, pairs, spot, coarser, spot * TONES)
  }
  const near = blur(blur(sums, across, down, 1, across, sigma), down, across, across, 1, sigma)
  const refined = new Float32Array(coarser.length)
  for (let spot = 0; spot < across * down; spot += 1) {
    const here = near.subarray(spot * SUMS, (spot + 1) * SUMS)
    refined.set(solveTones(here, pairs.count, coarser, spot * TONES, 0), spot * TONES)
  }
  return refined
}

/** Along lines of `length` spots, each `step` after the one before; the lines begin `next` spots apart. */
function blur(
  sums: Float64Array,
  length: number,
  lines: number,
  step: number,
  next: number,
  sigma: number,
): Float64Array {
  const blurred = new Float64Array(sums.length)
  const reach = Math.ceil(2.5 * sigma)
  const kernel = Array.from({ length: reach + 1 }, (_, way) => Math.exp((-way * way) / (2 * sigma * sigma)))
  const total = kernel.reduce((sum, weight) => sum + 2 * weight, -1)
  for (let line = 0; line < lines; line += 1) {
    for (let to = 0; to < length; to += 1) {
      const target = (line * next + to * step) * SUMS
      for (let from = Math.max(0, to - reach); from <= Math.min(length - 1, to + reach); from += 1) {
        const weight = (kernel[Math.abs(from - to)] ?? 0) / total
        const source = (line * next + from * step) * SUMS
        for (let sum = 0; sum < SUMS; sum += 1) {
          blurred[target + sum] = (blurred[target + sum] ?? 0) + weight * (sums[source + sum] ?? 0)
        }
      }
    }
  }
  return blurred
}
