/*
 * Works out, for each cell of a grid, a gain and an offset per colour, and applies two such fields
 * to a picture in place. toneField mixes the fitted tones of the edges by the weights from
 * seenFrom, together with the measured spots when they are given. bendTones then reads one field
 * for pixels inside the photo and another for those outside, interpolating between cells. Both
 * fields must be laid out on the grid it is given, because that size alone tells where a cell
 * begins.
 */
import type { Mask, PixelBox } from './photo-edit-masks.ts'
import { type Edge, type GridSize, seenFrom } from './photo-edges.ts'
import { addNearby, type Spots } from './tones-nearby.ts'
import { BLUR_STEPS, SMOOTH_SIGMA, TONES, type Tones } from './tone-fitting.ts'

/** How much of the edge a place looks at: this share of its distance. */
export const REACH = 0.3
/** The largest correction, in levels of 255. */
export const MAX_SHIFT = 90

/** The tones for every cell, from the edges that it lies at; inside the photo also from what lies around it. */
export function toneField(
  edges: readonly Edge[],
  tones: readonly Tones[][],
  box: PixelBox,
  grid: GridSize,
  spots: Spots | null = null,
): Float32Array {
  const field = new Float32Array(grid.width * grid.height * TONES)
  for (let y = 0; y < grid.height; y += 1) {
    for (let x = 0; x < grid.width; x += 1) {
      const at = (y * grid.width + x) * TONES
      const seen = edges.map((edge) => seenFrom(edge, x, y, box))
      const nearby = spots ? NEARBY_WEIGHT : 0
      // Starts from the share of the spots so that all shares add up to one. An edge of weight
      // 1/16 beside spots of 1/64 gets 0.8 and the spots get 0.2.
      const total = seen.reduce((sum, { weight }) => sum + weight, nearby)
      for (const [index, { along, distance, weight }] of seen.entries()) {
        if (weight > 0) addTones(field, at, tones[index] ?? [], along, distance, weight / total)
      }
      if (spots) addNearby(field, at, spots, x, y, nearby / total)
    }
  }
  return field
}

/** As much as an edge at this distance, in cells. */
const NEARBY_WEIGHT = 8 ** -2

function addTones(
  field: Float32Array,
  at: number,
  blurred: readonly Tones[],
  along: number,
  distance: number,
  share: number,
): void {
  // The further away, the more blurred the tones. At distance 40 this is log2(40 * 0.3 / 2) =
  // 2.58, so steps 2 and 3 are mixed, with 0.58 for the softer one. The inner limit keeps short
  // distances at step 0 instead of a negative index.
  const step = Math.min(BLUR_STEPS - 1, Math.log2(Math.max(1, (distance * REACH) / SMOOTH_SIGMA)))
  const sharper = blurred[Math.floor(step)]
  const softer = blurred[Math.ceil(step)]
  const between = step - Math.floor(step)
  for (let tone = 0; tone < TONES; tone += 1) {
    const from = sharper?.[along * TONES + tone] ?? 0
    const to = softer?.[along * TONES + tone] ?? 0
    field[at + tone] = (field[at + tone] ?? 0) + share * (from + (to - from) * between)
  }
}

interface Bending extends GridSize {
  /**
   * Cells per pixel: at 0.25, four pixels in a row share a cell.
   */
  scale: number
  /**
   * In pixels, not cells; `right` and `bottom` are the first ones outside.
   */
  photo: PixelBox
  grid: GridSize
  /** Pixels that it keeps closed are left out. */
  mask: Mask | null
  /** Lamps, the sun and glints must not turn grey with the rest. */
  keepsWhite: boolean
  inside: Float32Array
  outside: Float32Array
}

/**
 * Overwrites red, green and blue and leaves the fourth byte alone. A second call would bend the
 * tones again.
 */
export function bendTones(pixels: Uint8Array, bending: Bending): void {
  const { width, height, scale, photo, grid, mask, keepsWhite } = bending
  // One buffer for all rows and both fields, so readLine must refill it before each bendLine.
  const line = new Float32Array(grid.width * TONES)
  // The same for every row.
  const columns = Float32Array.from({ length: width }, (_, x) => gridPlace(x, scale, grid.width))
  const bend = (field: Float32Array, y: number, from: number, to: number) => {
    if (from >= to) return
    readLine(field, gridPlace(y, scale, grid.height), grid, line)
    const row = pixels.subarray(y * width * 4, (y + 1) * width * 4)
    const open = mask?.subarray(y * width, (y + 1) * width) ?? null
    bendLine(row, open, line, columns, from, to, keepsWhite)
  }
  for (let y = 0; y < height; y += 1) {
    // Rows above and below the photo get an empty inside: the first call covers the whole width
    // and the other two return at once.
    const [left, right] = y >= photo.top && y < photo.bottom ? [photo.left, photo.right] : [width, width]
    bend(bending.outside, y, 0, left)
    bend(bending.inside, y, left, right)
    bend(bending.outside, y, right, width)
  }
}

/** Where the middle of a pixel lies between the cells. */
function gridPlace(pixel: number, scale: number, cells: number): number {
  // At scale 0.25, pixel 6 lies at 6.5 * 0.25 - 0.5 = 1.125, an eighth of the way from cell 1 to
  // cell 2. Pixel 0 would lie at -0.375 and is held at 0.
  return Math.min(cells - 1, Math.max(0, (pixel + 0.5) * scale - 0.5))
}

function readLine(field: Float32Array, row: number, grid: GridSize, line: Float32Array): void {
  const above = Math.floor(row) * line.length
  const below = Math.min(grid.height - 1, Math.floor(row) + 1) * line.length
  const between = row - Math.floor(row)
  for (let index = 0; index < line.length; index += 1) {
    const from = field[above + index] ?? 0
    line[index] = from + ((field[below + index] ?? 0) - from) * between
  }
}

function bendLine(
  pixels: Uint8Array,
  open: Mask | null,
  line: Float32Array,
  columns: Float32Array,
  from: number,
  to: number,
  keepsWhite: boolean,
): void {
  const last = line.length - TONES
  for (let x = from; x < to; x += 1) {
    if (open !== null && open[x] === 0) continue
    const column = columns[x] ?? 0
    const before = Math.trunc(column)
    const between = column - before
    const left = before * TONES
    const right = Math.min(last, left + TONES)
    const at = x * 4
    // Taken before the loop, which overwrites the levels that it is judged by.
    const white = keepsWhite ? whiteness(pixels, at) : 0
    for (let channel = 0; channel < 3; channel += 1) {
      const value = pixels[at + channel] ?? 0
      const gain = line[left + channel] ?? 0
      const offset = line[left + 3 + channel] ?? 0
      // Only the difference from the present level, so that it can be limited and faded: level 100
      // with gain 1.1 and offset 5 gives 10 + 5 = 15.
      const change =
        value * (gain - 1 + ((line[right + channel] ?? 0) - gain) * between) +
        offset +
        ((line[right + 3 + channel] ?? 0) - offset) * between
      const bent = value + Math.min(MAX_SHIFT, Math.max(-MAX_SHIFT, change * (1 - white)))
      // Storing in bytes cuts off decimals, so adding a half rounds. The limits come first because
      // 260 would wrap round to 4.
      pixels[at + channel] = Math.min(255, Math.max(0, bent)) + 0.5
    }
  }
}

function whiteness(pixels: Uint8Array, at: number): number {
  // The darkest colour decides, so a bright yellow with little blue does not count as white.
  const darkest = Math.min(pixels[at] ?? 0, pixels[at + 1] ?? 0, pixels[at + 2] ?? 0)
  // Darkest level 240 gives 15 / 30 = 0.5 and halves the correction; 255 cancels it.
  return Math.max(0, darkest - NEARLY_WHITE) / (255 - NEARLY_WHITE)
}

const NEARLY_WHITE = 225
