import sharp, { type Sharp } from 'sharp'
import { PHOTO_EDIT_MAX_PIXELS } from '#shared/photo-edit/photo-edit.ts'
import type { Mask, PixelBox } from './photo-edit-masks.ts'

/** Cells along the longer side of the canvas. Tone is measured and corrected on them. */
export const GRID = 384
/** Cells over which measurements along the photo's edge are smoothed. */
export const SMOOTH_SIGMA = 2
/** How much of the edge a place looks at: this share of its distance. */
export const REACH = 0.3
/** The largest correction, in levels of 255. */
export const MAX_SHIFT = 90
/** Cells next to the edge that mix both sides. */
export const INSET = 3

/** Cells behind the inset that are measured on each side. */
const DEPTH = 8
const OPAQUE = 250

/**
 * New surroundings come back brighter, darker or of another tint than the photo. This measures by how much along
 * the open edges of the photo, and bends the tones of the model's picture until both sides meet. Away from the edge
 * the correction follows an ever longer part of it. `marked` are the places where the picture is meant to differ.
 */
export async function matchExpansionTone(
  base: Uint8Array,
  generated: Uint8Array,
  width: number,
  height: number,
  photo: PixelBox,
  marked?: Mask,
): Promise<void> {
  const scale = Math.min(1, GRID / Math.max(width, height))
  const grid = {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  }
  const [kept, drawn] = await Promise.all([
    readCells(sharp(base, { limitInputPixels: PHOTO_EDIT_MAX_PIXELS }).autoOrient(), grid),
    readCells(sharp(generated, { raw: { width, height, channels: 4 } }), grid),
  ])
  const isMarked = (x: number, y: number) => {
    const [column, row] = [Math.floor((x + 0.5) / scale), Math.floor((y + 0.5) / scale)]
    return (marked?.[Math.min(height - 1, row) * width + Math.min(width - 1, column)] ?? 0) > 0.5
  }
  const box = gridRect(photo, scale, grid.width, grid.height)
  const edges = openEdges(photo, width, height, box, grid).map((edge) => ({
    edge,
    ...measureEdge(edge, kept, drawn, grid.width, isMarked),
  }))
  if (!edges.some(({ repainted }) => hasWeight(repainted))) return
  // How the model changed the photo itself, and how much its surroundings differ from its own photo.
  const inside = fitEdges(edges.map(({ repainted }) => repainted))
  const seams = fitEdges(
    edges.map(({ seam }) => seam),
    SEAM_FIT,
  )
  const outside = inside.map((steps, index) =>
    steps.map((step, level) => chainTones(seams[index]?.[level], step)),
  )
  const views = edges.map(({ edge }) => edge)
  for (const [index, edge] of views.entries()) {
    if (isSeam(seams[index]?.at(-1))) coverSeam(generated, width, height, photo, edge)
  }
  bendTones(generated, {
    width,
    height,
    scale,
    photo,
    grid,
    inside: toneField(views, inside, box, grid),
    outside: toneField(views, outside, box, grid),
  })
}

interface Size {
  width: number
  height: number
}

function readCells(image: Sharp, grid: Size): Promise<Uint8Array> {
  // A sharper kernel would carry the seam further to both sides.
  return image
    .resize({ ...grid, fit: 'fill', kernel: 'linear' })
    .toColourspace('srgb')
    .ensureAlpha()
    .raw()
    .toBuffer()
}

/** The photo on the grid: at least one cell. */
export function gridRect(photo: PixelBox, scale: number, width: number, height: number): PixelBox {
  const within = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))
  const left = within(Math.floor(photo.left * scale), 0, width - 1)
  const top = within(Math.floor(photo.top * scale), 0, height - 1)
  return {
    left,
    top,
    right: within(Math.ceil(photo.right * scale), left + 1, width),
    bottom: within(Math.ceil(photo.bottom * scale), top + 1, height),
  }
}

/** A side of the photo that borders empty canvas. */
interface Edge {
  side: 'top' | 'right' | 'bottom' | 'left'
  length: number
  /** Cells on either side of it. */
  space: { inside: number; outside: number }
  /** Depth 0 is the first cell inside, -1 the first one outside. */
  cell: (along: number, depth: number) => [x: number, y: number]
}

function openEdges(photo: PixelBox, width: number, height: number, box: PixelBox, grid: Size): Edge[] {
  const [across, down] = [box.right - box.left, box.bottom - box.top]
  const edges: (Edge | false)[] = [
    photo.top > 0 && {
      side: 'top',
      length: across,
      space: { inside: down, outside: box.top },
      cell: (along, depth) => [box.left + along, box.top + depth],
    },
    photo.right < width && {
      side: 'right',
      length: down,
      space: { inside: across, outside: grid.width - box.right },
      cell: (along, depth) => [box.right - 1 - depth, box.top + along],
    },
    photo.bottom < height && {
      side: 'bottom',
      length: across,
      space: { inside: down, outside: grid.height - box.bottom },
      cell: (along, depth) => [box.left + along, box.bottom - 1 - depth],
    },
    photo.left > 0 && {
      side: 'left',
      length: down,
      space: { inside: across, outside: box.left },
      cell: (along, depth) => [box.left + depth, box.top + along],
    },
  ]
  return edges.filter((edge) => edge !== false)
}

/** What was measured along an edge, several pairs of levels for each cell: `from` should become `to`. */
interface Pairs {
  /** Of each cell along the edge. */
  count: number
  weights: Float32Array
  /** Three colours for each pair. */
  from: Float32Array
  to: Float32Array
}

function emptyPairs(length: number, count: number): Pairs {
  const [pairs, levels] = [length * count, length * count * 3]
  return {
    count,
    weights: new Float32Array(pairs),
    from: new Float32Array(levels),
    to: new Float32Array(levels),
  }
}

function hasWeight({ weights }: Pairs): boolean {
  return weights.some((weight) => weight > 0)
}

function measureEdge(
  edge: Edge,
  kept: Uint8Array,
  drawn: Uint8Array,
  width: number,
  isMarked: (x: number, y: number) => boolean,
): { repainted: Pairs; seam: Pairs } {
  const repainted = emptyPairs(edge.length, DEPTH)
  const seam = emptyPairs(edge.length, 1)
  const deepest = Math.max(1, Math.floor(edge.space.inside / 2))
  for (let along = 0; along < edge.length; along += 1) {
    const at = (depth: number) => {
      const [x, y] = edge.cell(along, depth)
      return (y * width + x) * 4
    }
    let pair = along * DEPTH
    // The first cells behind the edge in which both show the same.
    for (
      let depth = Math.min(INSET, deepest - 1);
      depth < deepest && pair < (along + 1) * DEPTH;
      depth += 1
    ) {
      const cell = at(depth)
      if ((kept[cell + 3] ?? 0) < OPAQUE || isMarked(...edge.cell(along, depth))) continue
      repainted.weights[pair] = 1
      repainted.from.set(drawn.subarray(cell, cell + 3), pair * 3)
      repainted.to.set(kept.subarray(cell, cell + 3), pair * 3)
      pair += 1
    }
    measureSeam(edge, along, seam, (depth, channel) => drawn[at(depth) + channel] ?? 0)
  }
  return { repainted, seam }
}

/**
 * A model may leave the photo alone and still draw other light around it. Both sides are followed up to the edge at
 * the same slope: the photo's own gradients are no seam.
 */
function measureSeam(
  { space }: Edge,
  along: number,
  seam: Pairs,
  level: (depth: number, channel: number) => number,
): void {
  const cells = Math.min(DEPTH, space.inside - INSET, space.outside - INSET)
  if (cells < 3) return
  let unrest = 0
  for (const channel of [0, 1, 2]) {
    let [inside, outside, slope, squares] = [0, 0, 0, 0]
    for (let index = 0; index < cells; index += 1) {
      const [inner, outer] = [level(INSET + index, channel), level(-1 - INSET - index, channel)]
      inside += inner / cells
      outside += outer / cells
      slope += (index - (cells - 1) / 2) * (outer - inner)
      squares += inner * inner + outer * outer
    }
    const spread = (cells * (cells * cells - 1)) / 6
    slope /= spread
    unrest += squares - cells * (inside * inside + outside * outside) - slope * slope * spread
    const toEdge = slope * (INSET + cells / 2)
    seam.from[along * 3 + channel] = outside - toEdge
    seam.to[along * 3 + channel] = inside + toEdge
  }
  // Where things end near the edge, nobody can tell what would follow.
  seam.weights[along] = (1 + Math.max(0, unrest) / (6 * cells * CALM * CALM)) ** -2
}

/** Levels by which a calm surface differs from a straight gradient. */
const CALM = 4

/** For each cell along an edge: by what the three colours are multiplied, and what is added to them. */
type Tones = Float32Array
const TONES = 6
const UNCHANGED = [1, 1, 1, 0, 0, 0]

interface FitOptions {
  /** Corrections about as small as this are left out. */
  noise: number
  /** Cells along the edge that are always taken together. */
  finest: number
}

/** Things that touch the edge must not pass for a seam: it is a long, straight thing. */
const SEAM_FIT: FitOptions = { noise: 3, finest: 32 }

/**
 * How levels must change, for each edge as it looks from near and from ever further away: each step is twice as
 * blurred as the one before. Everything starts from what all edges have in common and goes into detail from there.
 * That way a dark trunk at the edge also learns from the sky beside it what happens to bright tones.
 */
function fitEdges(
  edges: readonly Pairs[],
  { noise, finest }: FitOptions = { noise: 0, finest: SMOOTH_SIGMA },
): Tones[][] {
  let common: Tones = Float32Array.from(UNCHANGED)
  for (let round = 0; round < COMMON_ROUNDS; round += 1) {
    const sums = new Float64Array(SUMS)
    let most = 0
    for (const pairs of edges) {
      most += pairs.weights.length
      for (let along = 0; along * pairs.count < pairs.weights.length; along += 1) {
        addPairs(sums, 0, pairs, along, common, 0)
      }
    }
    common = solveTones(sums, most, common, 0, noise)
  }
  return edges.map((pairs) => {
    const length = pairs.weights.length / pairs.count
    let tones: Tones = new Float32Array(length * TONES)
    for (let along = 0; along < length; along += 1) tones.set(common, along * TONES)
    const steps: Tones[] = []
    for (let step = BLUR_STEPS - 1; step >= 0; step -= 1) {
      const sigma = SMOOTH_SIGMA * 2 ** step
      if (sigma >= finest) tones = refineTones(pairs, tones, sigma, noise)
      steps.unshift(tones)
    }
    return steps
  })
}

const BLUR_STEPS = 7
const COMMON_ROUNDS = 6

function refineTones(pairs: Pairs, coarser: Tones, sigma: number, noise: number): Tones {
  const length = coarser.length / TONES
  const sums = new Float64Array(length * SUMS)
  for (let along = 0; along < length; along += 1) {
    addPairs(sums, along * SUMS, pairs, along, coarser, along * TONES)
  }
  const refined = new Float32Array(coarser.length)
  const reach = Math.ceil(3 * sigma)
  const near = new Float64Array(SUMS)
  const { count } = pairs
  for (let along = 0; along < length; along += 1) {
    near.fill(0)
    let most = 0
    for (let other = Math.max(0, along - reach); other <= Math.min(length - 1, along + reach); other += 1) {
      const weight = Math.exp(-((other - along) ** 2) / (2 * sigma * sigma))
      most += weight * count
      for (let sum = 0; sum < SUMS; sum += 1) {
        near[sum] = (near[sum] ?? 0) + weight * (sums[other * SUMS + sum] ?? 0)
      }
    }
    refined.set(solveTones(near, most, coarser, along * TONES, noise), along * TONES)
  }
  return refined
}

/** For each colour: the weight, then weighted `from`, `to`, `from` squared and `from` times `to`. */
const SUMS = 15

/** What is far from the expected tones is probably another thing, and counts little. */
function addPairs(
  sums: Float64Array,
  at: number,
  { count, weights, from, to }: Pairs,
  along: number,
  expected: Tones,
  tone: number,
): void {
  for (let pair = along * count; pair < (along + 1) * count; pair += 1) {
    if (weights[pair] === 0) continue
    for (let channel = 0; channel < 3; channel += 1) {
      const [x, y] = [from[pair * 3 + channel] ?? 0, to[pair * 3 + channel] ?? 0]
      const off = y - x * (expected[tone + channel] ?? 1) - (expected[tone + 3 + channel] ?? 0)
      const weight = (weights[pair] ?? 0) / (1 + (off / ANOTHER_THING) ** 2)
      for (const [index, value] of [1, x, y, x * x, x * y].entries()) {
        const sum = at + channel * 5 + index
        sums[sum] = (sums[sum] ?? 0) + weight * value
      }
    }
  }
}

const ANOTHER_THING = 20

/** The line that fits best, close to the expected one where little speaks for another. `most` is the weight of perfect pairs. */
function solveTones(sums: Float64Array, most: number, expected: Tones, tone: number, noise: number): Tones {
  const tones = new Float32Array(TONES)
  for (let channel = 0; channel < 3; channel += 1) {
    const [gain, offset] = [expected[tone + channel] ?? 1, expected[tone + 3 + channel] ?? 0]
    const [weight = 0, x = 0, y = 0, xx = 0, xy = 0] = sums.subarray(channel * 5, channel * 5 + 5)
    tones[channel] = gain
    tones[3 + channel] = offset
    if (weight === 0) continue
    const trust = weight / (weight + DOUBT * most)
    const [meanX, meanY] = [x / weight, y / weight]
    const spread = xx / weight - meanX * meanX
    const together = xy / weight - meanX * meanY
    const turn = (trust * (together - gain * spread)) / (spread + CONTRAST * CONTRAST)
    const steeper = Math.min(STEEPEST, Math.max(1 / STEEPEST, gain + turn))
    const off = trust * (meanY - gain * meanX - offset)
    const shift = noise > 0 ? off ** 3 / (off * off + noise * noise) : off
    tones[channel] = steeper
    tones[3 + channel] = offset + shift - (steeper - gain) * meanX
  }
  return tones
}

/** As a part of the greatest weight. */
const DOUBT = 0.05
const STEEPEST = 2.5
/** Levels that must differ by about this much to say something about contrast. */
const CONTRAST = 20

/** Whether people would see the correction between both sides, judged by the edge as a whole. */
function isSeam(tones: Tones | undefined): boolean {
  const at = Math.floor((tones?.length ?? 0) / TONES / 2) * TONES
  return [0, 1, 2].some((channel) => {
    const [gain = 1, offset = 0] = [tones?.[at + channel], tones?.[at + 3 + channel]]
    return Math.abs(gain * MIDDLE_GREY + offset - MIDDLE_GREY) > VISIBLE
  })
}

const MIDDLE_GREY = 128
const VISIBLE = 4
/** A model's picture is smaller than a large photo: stretched, its lines become some pixels wide. */
const LINE_WIDTH = 1 / 800

/** On a seam lie pixels that mix both sides and would stay as a thin line: each side covers them with its next ones. */
function coverSeam(pixels: Uint8Array, width: number, height: number, photo: PixelBox, { side }: Edge): void {
  const isLevel = side === 'top' || side === 'bottom'
  const [first, last, end] = isLevel ? [photo.left, photo.right, height] : [photo.top, photo.bottom, width]
  const reach = Math.ceil(Math.max(width, height) * LINE_WIDTH)
  const at = (along: number, across: number) =>
    (isLevel ? across * width + along : along * width + across) * 4
  for (let along = first; along < last; along += 1) {
    for (let step = 0; step < reach; step += 1) {
      const other = 2 * reach - 1 - step
      for (const [covered, source] of [
        [photo[side] + step, photo[side] + other],
        [photo[side] - 1 - step, photo[side] - 1 - other],
      ] as const) {
        if (Math.min(covered, source) < 0 || Math.max(covered, source) >= end) continue
        const from = at(along, source)
        pixels.copyWithin(at(along, covered), from, from + 4)
      }
    }
  }
}

/** First one change, then the other. */
function chainTones(first: Tones | undefined, second: Tones): Tones {
  if (!first) return second
  return second.map((value, index) => {
    const channel = index % 3
    const at = index - (index % TONES)
    const gain = second[at + channel] ?? 1
    return index % TONES < 3 ? gain * (first[index] ?? 1) : value + gain * (first[index] ?? 0)
  })
}

/** The tones for every cell, from the edges that it lies at. */
function toneField(
  edges: readonly Edge[],
  tones: readonly Tones[][],
  box: PixelBox,
  grid: Size,
): Float32Array {
  const field = new Float32Array(grid.width * grid.height * TONES)
  for (let y = 0; y < grid.height; y += 1) {
    for (let x = 0; x < grid.width; x += 1) {
      const at = (y * grid.width + x) * TONES
      const seen = edges.map((edge) => seenFrom(edge, x, y, box))
      const total = seen.reduce((sum, { weight }) => sum + weight, 0)
      for (const [index, { along, distance, weight }] of seen.entries()) {
        if (weight > 0) addTones(field, at, tones[index] ?? [], along, distance, weight / total)
      }
    }
  }
  return field
}

interface View {
  /** The nearest cell of the edge. */
  along: number
  distance: number
  /** How much the edge says about the place, beside the others. */
  weight: number
}

function seenFrom(edge: Edge, x: number, y: number, box: PixelBox): View {
  const isLevel = edge.side === 'top' || edge.side === 'bottom'
  const place = isLevel ? x - box.left : y - box.top
  const along = Math.min(edge.length - 1, Math.max(0, place))
  const depths = {
    top: y - box.top,
    left: x - box.left,
    bottom: box.bottom - 1 - y,
    right: box.right - 1 - x,
  }
  const depth = depths[edge.side]
  const aside = Math.abs(place - along)
  // Behind a corner two edges share the view. Inside the photo the nearest edge counts most.
  if (depth < 0) return { along, distance: Math.hypot(depth, aside), weight: -depth / (aside - depth) }
  return { along, distance: depth, weight: aside > 0 ? 0 : (depth + 0.5) ** -2 }
}

function addTones(
  field: Float32Array,
  at: number,
  blurred: readonly Tones[],
  along: number,
  distance: number,
  share: number,
): void {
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

interface Bending extends Size {
  scale: number
  photo: PixelBox
  grid: Size
  inside: Float32Array
  outside: Float32Array
}

function bendTones(pixels: Uint8Array, bending: Bending): void {
  const { width, height, scale, photo, grid } = bending
  const lines = {
    inside: new Float32Array(grid.width * TONES),
    outside: new Float32Array(grid.width * TONES),
  }
  for (let y = 0; y < height; y += 1) {
    const row = Math.min(grid.height - 1, Math.max(0, (y + 0.5) * scale - 0.5))
    const crossesPhoto = y >= photo.top && y < photo.bottom
    readLine(bending.outside, row, grid, lines.outside)
    if (crossesPhoto) readLine(bending.inside, row, grid, lines.inside)
    const bend = (line: Float32Array, from: number, to: number) => {
      for (let x = from; x < to; x += 1) {
        const column = Math.min(grid.width - 1, Math.max(0, (x + 0.5) * scale - 0.5))
        bendPixel(pixels, (y * width + x) * 4, line, column, grid.width)
      }
    }
    bend(lines.outside, 0, crossesPhoto ? photo.left : width)
    if (!crossesPhoto) continue
    bend(lines.inside, photo.left, photo.right)
    bend(lines.outside, photo.right, width)
  }
}

function readLine(field: Float32Array, row: number, grid: Size, line: Float32Array): void {
  const above = Math.floor(row) * line.length
  const below = Math.min(grid.height - 1, Math.floor(row) + 1) * line.length
  const between = row - Math.floor(row)
  for (let index = 0; index < line.length; index += 1) {
    const from = field[above + index] ?? 0
    line[index] = from + ((field[below + index] ?? 0) - from) * between
  }
}

function bendPixel(
  pixels: Uint8Array,
  at: number,
  line: Float32Array,
  column: number,
  columns: number,
): void {
  const left = Math.floor(column)
  const between = column - left
  const from = left * TONES
  const to = Math.min(columns - 1, left + 1) * TONES
  for (let channel = 0; channel < 3; channel += 1) {
    const gain = line[from + channel] ?? 0
    const offset = line[from + 3 + channel] ?? 0
    const value = pixels[at + channel] ?? 0
    const bent =
      value * (gain + ((line[to + channel] ?? 0) - gain) * between) +
      offset +
      ((line[to + 3 + channel] ?? 0) - offset) * between
    const limited = Math.min(value + MAX_SHIFT, Math.max(value - MAX_SHIFT, bent))
    pixels[at + channel] = Math.min(255, Math.max(0, limited)) + 0.5
  }
}
