import { blendPixel } from './blend-pixel.ts'
import { strongestNear, weakestNear } from './neighbours.ts'
import {
  type Cells,
  changeAt,
  findErased,
  findGround,
  findNews,
  findSeeThrough,
  groundLevel,
  type Levels,
  type PaintedCutOut,
  readPainted,
  UNCHANGED,
} from './painted-cells.ts'
import { findThinColors } from './thin-things.ts'

const UNSURE = 12
/** From this share of the picture's edge on, what is new is the background and no thing on it. */
const SURROUNDED = 0.5
/** How far that edge reaches into the picture, as a share of its width. */
const EDGE_DEPTH = 0.01
/** Of a cut-out that has gone to this share, more likely all was painted in the colour of the ground. */
const VANISHED = 0.9

/**
 * Models see a cut-out on a plain ground and paint the ground again. What they left as it was stays as empty as
 * before, what they took away becomes empty, and what is new on it loses the colour of the ground. A new background
 * stays whole, whatever in it has the colour of the ground. Changes `picture`, which has the pixels of `photo`'s size;
 * `shown` is the level of grey of the ground, `edge` is how wide the picture's edges are. Answers whether the picture
 * stays whole.
 */
export function removeGround(
  photo: Uint8Array,
  picture: Uint8Array,
  width: number,
  shown: number,
  edge: number,
): boolean {
  const alphas = readAlphas(photo)
  const painted = readPainted(photo, picture, width, alphas, shown, edge)
  const { cells, blur } = painted
  if (hasNewBackground(cells)) return true
  const isGround = findGround(cells)
  const isErased = findErased(cells, isGround)
  if (countOf(isErased) > countOf(cells.highestAlphas) * VANISHED) return true
  const { cellOf } = cells
  for (let pixel = 0; pixel < alphas.length; pixel += 1) if (isErased[cellOf(pixel)]) alphas[pixel] = 0
  const core = weakestNear(alphas, width, blur)
  const isNewEdge = strongestNear(isErased, cells.columns, 1)
  const isSeeThrough = findSeeThrough(cells)
  const thinColor = findThinColors(painted)
  const { isOpen, isNear, opacities } = measureNews(painted, isGround)
  const view = viewAround(width, blur)
  for (let pixel = 0, at = 0; pixel < alphas.length; pixel += 1, at += 4) {
    if (core[pixel] === 255) continue
    const cell = cellOf(pixel)
    const alpha = (alphas[pixel] ?? 0) / 255
    // What is new goes on behind the edges of the cut-out.
    const [nearest = 0] =
      isNear[cell] && !isOpen[cell] ? (view.find(([step]) => isOpen[cellOf(pixel + step)]) ?? []) : []
    const behind = (opacities[pixel + nearest] ?? 0) / 255
    if (isErased[cell]) picture[at + 3] = 0
    else if (isSeeThrough[cell] && alpha > 0 && alpha < 1) keepOpacity(painted, pixel, alpha)
    else if (behind > 0) takeOffGround(painted, pixel, alpha + (1 - alpha) * behind)
    else if (isOpen[cell]) picture.set(photo.subarray(at, at + 4), at)
    else {
      const color = alpha > 0 ? (rimColor(painted, pixel, core, view) ?? thinColor(pixel)) : null
      cleanRim(painted, pixel, alpha, color, isNewEdge[cell] === 1)
    }
  }
  return false
}

/** What cuts things out is seldom quite sure: its things are hardly ever all opaque, nor is the rest all empty. */
function readAlphas(photo: Uint8Array): Uint8Array {
  const alphas = new Uint8Array(photo.length / 4)
  for (let pixel = 0; pixel < alphas.length; pixel += 1) {
    const alpha = photo[pixel * 4 + 3] ?? 0
    if (alpha >= 255 - UNSURE) alphas[pixel] = 255
    else if (alpha > UNSURE) alphas[pixel] = alpha
  }
  return alphas
}

/** What was added leaves most of the ground as it was, also where the picture ends. A background covers it. */
function hasNewBackground({ highestAlphas, changes, columns }: Cells): boolean {
  const depth = Math.ceil(columns * EDGE_DEPTH)
  const rows = highestAlphas.length / columns
  const [edge, all] = [
    { count: 0, changed: 0 },
    { count: 0, changed: 0 },
  ]
  for (let cell = 0; cell < highestAlphas.length; cell += 1) {
    if (highestAlphas[cell] !== 0) continue
    const [column, row] = [cell % columns, Math.floor(cell / columns)]
    const isInside = column >= depth && column < columns - depth && row >= depth && row < rows - depth
    for (const part of isInside ? [all] : [edge, all]) {
      part.count += 1
      if ((changes[cell] ?? 0) > UNCHANGED) part.changed += 1
    }
  }
  return [edge, all].every(({ count, changed }) => changed > count * SURROUNDED)
}

function countOf(values: Uint8Array): number {
  return values.reduce((count, value) => (value ? count + 1 : count), 0)
}

/** How opaque each new pixel is. Things are it up to their ends, shadows no more than their colour needs. */
function measureNews(
  painted: PaintedCutOut,
  isGround: Uint8Array,
): { isOpen: Uint8Array; isNear: Uint8Array; opacities: Uint8Array } {
  const { cells } = painted
  const { isOpen, isThing, isShadow, isEnd, strengths } = findNews(cells, isGround)
  const opacities = painted.alphas.map((_, pixel) => {
    const cell = cells.cellOf(pixel)
    if (isShadow[cell]) return leastAlpha(painted, pixel) * 255
    if (!isThing[cell]) return 0
    return isEnd[cell] ? Math.min(1, changeAt(painted, pixel) / (strengths[cell] || 1)) * 255 : 255
  })
  const isNew = isThing.map((thing, cell) => thing || (isShadow[cell] ?? 0))
  return { isOpen, isNear: strongestNear(isNew, cells.columns, RIM_VIEW), opacities }
}

/** The least opacity with which some colour gives what is seen; it begins where chance ends. */
function leastAlpha(painted: PaintedCutOut, pixel: number): number {
  const { noise } = painted.cells.ground
  let least = 0
  for (let channel = 0; channel < 3; channel += 1) {
    const behind = groundLevel(painted, pixel, channel)
    const level = painted.picture[pixel * 4 + channel] ?? 0
    const [change, most] = level > behind ? [level - behind, 255 - behind] : [behind - level, behind]
    if (change > noise) least = Math.max(least, (change - noise) / (most - noise))
  }
  return least
}

/** What shines through goes on doing so in its new colour, if that can be seen through. */
function keepOpacity(painted: PaintedCutOut, pixel: number, alpha: number): void {
  // A sudden change from old to new pixels would be seen as a ring.
  const share = Math.min(1, Math.max(0, (2 * changeAt(painted, pixel)) / painted.cells.ground.noise - 1))
  if (share > 0) takeOffGround(painted, pixel, Math.max(alpha, leastAlpha(painted, pixel)))
  if (share < 1) blendPixel(painted.picture, painted.photo, pixel * 4, 1 - share)
}

/** How far an edge looks for colours, in its own widths. */
const RIM_VIEW = 4

type Step = readonly [step: number, weight: number]

/** Steps to the pixels around one, and how much each of them counts: the nearest first and most. */
function viewAround(width: number, blur: number): Step[] {
  const reach = Array.from({ length: 2 * RIM_VIEW + 1 }, (_, index) => index - RIM_VIEW)
  return reach
    .flatMap((down) =>
      reach.map((across): Step => [(down * width + across) * blur, (down * down + across * across) ** -2]),
    )
    .filter(([step]) => step !== 0)
    .toSorted(([, one], [, other]) => other - one)
}

/** `color` is that of the thing. */
function cleanRim(
  painted: PaintedCutOut,
  pixel: number,
  alpha: number,
  color: Levels | null,
  isNewEdge: boolean,
): void {
  const { photo, picture } = painted
  const at = pixel * 4
  if (color) {
    const left = isNewEdge ? shareOf(color, painted, pixel) : 1
    for (const [channel, level] of color.entries()) picture[at + channel] = level + 0.5
    picture[at + 3] = alpha * left * 255 + 0.5
  } else if (changeAt(painted, pixel) <= UNCHANGED) picture.set(photo.subarray(at, at + 4), at)
  // The edge of a glass, or what was cut out half: there is nothing opaque near it.
  else takeOffGround(painted, pixel, alpha)
}

/** The ground shines through the edge of a thing: the colour that is its own there, as it is further inside. */
function rimColor(
  { photo, picture }: PaintedCutOut,
  pixel: number,
  core: Uint8Array,
  view: readonly Step[],
): number[] | null {
  const [colors, change] = [
    [0, 0, 0],
    [0, 0, 0],
  ]
  let weights = 0
  for (const [step, weight] of view) {
    const inner = pixel + step
    if (core[inner] !== 255) continue
    weights += weight
    for (let channel = 0; channel < 3; channel += 1) {
      const level = picture[inner * 4 + channel] ?? 0
      colors[channel] = (colors[channel] ?? 0) + weight * level
      change[channel] = (change[channel] ?? 0) + weight * (level - (photo[inner * 4 + channel] ?? 0))
    }
  }
  if (weights === 0) return null
  if (change.some((sum) => Math.abs(sum / weights) > UNCHANGED)) return colors.map((sum) => sum / weights)
  return change.map((sum, channel) =>
    Math.min(255, Math.max(0, (photo[pixel * 4 + channel] ?? 0) + sum / weights)),
  )
}

/** How much of a colour is in a pixel; the rest is ground. */
function shareOf(color: Levels, painted: PaintedCutOut, pixel: number): number {
  let [together, whole] = [0, 1]
  for (const [channel, own] of color.entries()) {
    const behind = groundLevel(painted, pixel, channel)
    together += ((painted.picture[pixel * 4 + channel] ?? 0) - behind) * (own - behind)
    whole += (own - behind) ** 2
  }
  return Math.min(1, Math.max(0, together / whole))
}

function takeOffGround(painted: PaintedCutOut, pixel: number, alpha: number): void {
  const { picture } = painted
  const at = pixel * 4
  for (let channel = 0; channel < 3; channel += 1) {
    const behind = groundLevel(painted, pixel, channel)
    const own = alpha === 0 ? 0 : ((picture[at + channel] ?? 0) - (1 - alpha) * behind) / alpha
    picture[at + channel] = Math.min(255, Math.max(0, own + 0.5))
  }
  picture[at + 3] = alpha * 255 + 0.5
}
