import { strongestNear, weakestNear } from './neighbours.ts'
import {
  type Cells,
  changeAt,
  contrastAt,
  findErased,
  findGround,
  findNews,
  GROUND_NOISE,
  type PaintedCutOut,
  readCells,
  shownLevel,
  UNCHANGED,
} from './painted-cells.ts'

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
 * `shown` is the level of grey of the ground, `blur` is how wide the picture's edges are. Answers whether the picture
 * stays whole.
 */
export function removeGround(
  photo: Uint8Array,
  picture: Uint8Array,
  width: number,
  shown: number,
  blur: number,
): boolean {
  const alphas = readAlphas(photo)
  const painted = { photo, picture, width, blur, alphas, ground: measureGround(alphas, picture, shown) }
  const cells = readCells(painted)
  if (hasNewBackground(cells)) return true
  const isGround = findGround(cells)
  const isErased = findErased(cells, isGround)
  if (countOf(isErased) > countOf(cells.highestAlphas) * VANISHED) return true
  const { cellOf } = cells
  for (let pixel = 0; pixel < alphas.length; pixel += 1) if (isErased[cellOf(pixel)]) alphas[pixel] = 0
  const core = weakestNear(alphas, width, blur)
  const isNewEdge = strongestNear(isErased, cells.columns, 1)
  const { isOpen, opacities } = measureNews(painted, cells, isGround)
  const view = viewAround(width, blur)
  for (let pixel = 0, at = 0; pixel < alphas.length; pixel += 1, at += 4) {
    if (core[pixel] === 255) continue
    const cell = cellOf(pixel)
    const alpha = (alphas[pixel] ?? 0) / 255
    // What is new goes on behind the edges of the cut-out.
    const [nearest = 0] = isOpen[cell] ? [] : (view.find(([step]) => isOpen[cellOf(pixel + step)]) ?? [])
    const behind = (opacities[pixel + nearest] ?? 0) / 255
    if (isErased[cell]) picture[at + 3] = 0
    else if (behind > 0) takeOffGround(painted, at, alpha + (1 - alpha) * behind)
    else if (isOpen[cell]) picture.set(photo.subarray(at, at + 4), at)
    else cleanRim(painted, pixel, alpha, core, view, isNewEdge[cell] === 1)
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

function measureGround(alphas: Uint8Array, picture: Uint8Array, shown: number): number[] {
  const sums = [0, 0, 0]
  let count = 0
  for (let pixel = 0, at = 0; pixel < alphas.length; pixel += 1, at += 4) {
    if (alphas[pixel] !== 0 || contrastAt(picture, at, [shown, shown, shown]) > UNCHANGED) continue
    count += 1
    for (let channel = 0; channel < 3; channel += 1) {
      sums[channel] = (sums[channel] ?? 0) + (picture[at + channel] ?? 0)
    }
  }
  return sums.map((sum) => (count > 0 ? sum / count : shown))
}

/** What was added leaves most of the ground as it was where the picture ends, a background covers it. */
function hasNewBackground({ highestAlphas, changes, columns }: Cells): boolean {
  const depth = Math.ceil(columns * EDGE_DEPTH)
  const rows = highestAlphas.length / columns
  let [edge, changed] = [0, 0]
  for (let cell = 0; cell < highestAlphas.length; cell += 1) {
    const [column, row] = [cell % columns, Math.floor(cell / columns)]
    const isInside = column >= depth && column < columns - depth && row >= depth && row < rows - depth
    if (isInside || highestAlphas[cell] !== 0) continue
    edge += 1
    if ((changes[cell] ?? 0) > UNCHANGED) changed += 1
  }
  return changed > edge * SURROUNDED
}

function countOf(values: Uint8Array): number {
  return values.reduce((count, value) => (value ? count + 1 : count), 0)
}

/** How opaque each new pixel is. Things are it up to their ends, shadows no more than their colour needs. */
function measureNews(
  painted: PaintedCutOut,
  cells: Cells,
  isGround: Uint8Array,
): { isOpen: Uint8Array; opacities: Uint8Array } {
  const { isOpen, isThing, isShadow, isEnd, strengths } = findNews(cells, isGround)
  const opacities = painted.alphas.map((_, pixel) => {
    const cell = cells.cellOf(pixel)
    if (isShadow[cell]) return leastAlpha(painted, pixel * 4) * 255
    if (!isThing[cell]) return 0
    return isEnd[cell] ? Math.min(1, changeAt(painted, pixel * 4) / (strengths[cell] || 1)) * 255 : 255
  })
  return { isOpen, opacities }
}

/** The least opacity with which some colour gives what is seen; it begins where chance ends. */
function leastAlpha(painted: PaintedCutOut, at: number): number {
  let least = 0
  for (let channel = 0; channel < 3; channel += 1) {
    const behind = shownLevel(painted, at, channel)
    const level = painted.picture[at + channel] ?? 0
    const [change, most] = level > behind ? [level - behind, 255 - behind] : [behind - level, behind]
    if (change > GROUND_NOISE) least = Math.max(least, (change - GROUND_NOISE) / (most - GROUND_NOISE))
  }
  return least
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

function cleanRim(
  painted: PaintedCutOut,
  pixel: number,
  alpha: number,
  core: Uint8Array,
  view: readonly Step[],
  isNewEdge: boolean,
): void {
  const { photo, picture } = painted
  const at = pixel * 4
  const color = alpha > 0 ? rimColor(painted, pixel, core, view) : null
  if (color) {
    const left = isNewEdge ? shareOf(color, painted, at) : 1
    for (const [channel, level] of color.entries()) picture[at + channel] = level + 0.5
    picture[at + 3] = alpha * left * 255 + 0.5
  } else if (changeAt(painted, at) <= UNCHANGED) picture.set(photo.subarray(at, at + 4), at)
  // Glass, or what was cut out half: there is nothing solid near it.
  else takeOffGround(painted, at, alpha)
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
function shareOf(color: readonly number[], { picture, ground }: PaintedCutOut, at: number): number {
  let [together, whole] = [0, 1]
  for (const [channel, level] of ground.entries()) {
    const distance = (color[channel] ?? 0) - level
    together += ((picture[at + channel] ?? 0) - level) * distance
    whole += distance ** 2
  }
  return Math.min(1, Math.max(0, together / whole))
}

function takeOffGround({ picture, ground }: PaintedCutOut, at: number, alpha: number): void {
  for (const [channel, level] of ground.entries()) {
    const own = alpha === 0 ? 0 : ((picture[at + channel] ?? 0) - (1 - alpha) * level) / alpha
    picture[at + channel] = Math.min(255, Math.max(0, own + 0.5))
  }
  picture[at + 3] = alpha * 255 + 0.5
}
