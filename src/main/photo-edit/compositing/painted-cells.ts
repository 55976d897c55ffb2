import { connectedParts, strongestNear, weakestNear } from './neighbours.ts'
import { measureGround, type PaintedGround } from './painted-ground.ts'

/** Levels by which a model's picture differs from what it was shown even where it changed nothing. */
export const UNCHANGED = 20
/** Alphas that differ by no more have no edge between them. */
export const EVEN = 32
/** From this share of its edge on, something fades out. In things some edges are weak too. */
const FADING = 0.75
/** Ground that reaches no further into the picture, as a share of its width, can also be a shade in something new. */
const NARROW = 0.02

/** Of red, green and blue. */
export type Levels = Uint8Array | readonly number[]

/** A cut-out, and what a model that saw it on a plain ground has made of it. */
export interface PaintedCutOut {
  photo: Uint8Array
  /** The model's picture, with the pixels of the photo's size. */
  picture: Uint8Array
  width: number
  /** How wide the picture's edges are. */
  edge: number
  /** The same in whole pixels. */
  blur: number
  /** Of the photo. */
  alphas: Uint8Array
  cells: Cells
}

/** Squares as wide as an edge: the picture shows nothing finer. Of their pixels the extremes count. */
export interface Cells {
  columns: number
  cellOf: (pixel: number) => number
  highestAlphas: Uint8Array
  lowestAlphas: Uint8Array
  /** The plain ground, as the model has painted it again. */
  ground: PaintedGround
  /** From what the model was shown. */
  changes: Uint8Array
  /** To the ground. */
  contrasts: Uint8Array
}

/** `shown` is the level of grey of the ground. */
export function readPainted(
  photo: Uint8Array,
  picture: Uint8Array,
  width: number,
  alphas: Uint8Array,
  shown: number,
  edge: number,
): PaintedCutOut {
  const blur = Math.ceil(edge)
  const columns = Math.ceil(width / blur)
  const count = columns * Math.ceil(alphas.length / width / blur)
  const cellOfPixel = new Uint32Array(alphas.length)
  for (let pixel = 0, row = 0; pixel < alphas.length; row += 1) {
    const first = Math.floor(row / blur) * columns
    for (let column = 0; column < width; column += 1, pixel += 1) {
      cellOfPixel[pixel] = first + Math.floor(column / blur)
    }
  }
  const cellOf = (pixel: number) => cellOfPixel[pixel] ?? 0
  const highestAlphas = new Uint8Array(count)
  const lowestAlphas = new Uint8Array(count).fill(255)
  for (let pixel = 0; pixel < alphas.length; pixel += 1) {
    const cell = cellOf(pixel)
    const alpha = alphas[pixel] ?? 0
    if (alpha > (highestAlphas[cell] ?? 0)) highestAlphas[cell] = alpha
    if (alpha < (lowestAlphas[cell] ?? 0)) lowestAlphas[cell] = alpha
  }
  const isEmpty = highestAlphas.map((alpha) => (alpha === 0 ? 1 : 0))
  const ground = measureGround(picture, width, isEmpty, columns, blur, shown)
  const changes = new Uint8Array(count)
  const contrasts = new Uint8Array(count)
  const cells = { columns, cellOf, highestAlphas, lowestAlphas, ground, changes, contrasts }
  const painted = { photo, picture, width, edge, blur, alphas, cells }
  for (let pixel = 0; pixel < alphas.length; pixel += 1) {
    const cell = cellOf(pixel)
    const contrast = contrastAt(painted, pixel)
    // In emptiness the model was shown the ground itself.
    const change = photo[pixel * 4 + 3] === 0 ? contrast : changeAt(painted, pixel)
    if (change > (changes[cell] ?? 0)) changes[cell] = change
    if (contrast > (contrasts[cell] ?? 0)) contrasts[cell] = contrast
  }
  return painted
}

/** To the ground. */
function contrastAt(painted: PaintedCutOut, pixel: number): number {
  let most = 0
  for (let channel = 0; channel < 3; channel += 1) {
    const level = painted.picture[pixel * 4 + channel] ?? 0
    most = Math.max(most, Math.abs(level - groundLevel(painted, pixel, channel)))
  }
  return most
}

/** From what the model got to see of the photo. */
export function changeAt(painted: PaintedCutOut, pixel: number): number {
  const { photo, picture } = painted
  const at = pixel * 4
  const alpha = (photo[at + 3] ?? 0) / 255
  let most = 0
  for (let channel = 0; channel < 3; channel += 1) {
    const shown = (photo[at + channel] ?? 0) * alpha + groundLevel(painted, pixel, channel) * (1 - alpha)
    most = Math.max(most, Math.abs((picture[at + channel] ?? 0) - shown))
  }
  return most
}

export function groundLevel({ cells }: PaintedCutOut, pixel: number, channel: number): number {
  return cells.ground.levels[cells.cellOf(pixel) * 3 + channel] ?? 0
}

/** Where plain ground is seen that was not there before, or still is. Not where a thing has its colour too. */
export function findGround({
  columns,
  highestAlphas,
  lowestAlphas,
  ground,
  changes,
  contrasts,
}: Cells): Uint8Array {
  const isLikeGround = contrasts.map((contrast, cell) => {
    const wasLikeGround = (lowestAlphas[cell] ?? 0) > 128 && (changes[cell] ?? 0) <= UNCHANGED
    return contrast <= ground.noise && !wasLikeGround ? 1 : 0
  })
  // Single cells say nothing.
  const isGround = strongestNear(weakestNear(isLikeGround, columns, 1), columns, 1)
  const isCovered = isGround.map((like, cell) => (like && highestAlphas[cell] !== 0 ? 1 : 0))
  const isEmpty = isGround.map((like, cell) => (like && !isCovered[cell] ? 1 : 0))
  const isNearEmptiness = strongestNear(isEmpty, columns, 1)
  const isNearOther = strongestNear(
    isGround.map((like) => 1 - like),
    columns,
    1,
  )
  const isSlope = findSlopes(contrasts, columns, 2 * ground.noise, 2)
  const clear = (part: readonly number[]) => part.forEach((cell) => (isGround[cell] = 0))
  const narrow = Math.ceil(columns * NARROW)
  const isWide = strongestNear(weakestNear(isEmpty, columns, narrow), columns, narrow)
  const isNarrow = isEmpty.map((empty, cell) => (empty && !isWide[cell] ? 1 : 0))
  // Shades lead up to what only has the colour of the ground.
  for (const part of connectedParts(isNarrow, columns)) if (fadesOut(part, isNearOther, isSlope)) clear(part)
  // Old things are shaded and grained more than ground that has taken their place.
  const most = 2 * median(contrasts.filter((_, cell) => isEmpty[cell])) + 1
  for (const part of connectedParts(isCovered, columns)) {
    const isTakenAway =
      part.some((cell) => isNearEmptiness[cell]) &&
      part.some((cell) => (changes[cell] ?? 0) > UNCHANGED) &&
      median(Uint8Array.from(part, (cell) => contrasts[cell] ?? 0)) <= most
    if (!isTakenAway) clear(part)
  }
  return isGround
}

function median(values: Uint8Array): number {
  return values.toSorted()[values.length >> 1] ?? 0
}

/** What was taken away. What is still there can have been painted a little beside its place. */
export function findErased({ columns, highestAlphas }: Cells, isGround: Uint8Array): Uint8Array {
  const isRest = highestAlphas.map((alpha, cell) => (alpha > 0 && !isGround[cell] ? 1 : 0))
  const isNearRest = strongestNear(isRest, columns, 2)
  const isGone = highestAlphas.map((alpha, cell) => (alpha > 0 && !isNearRest[cell] ? 1 : 0))
  const isNearGone = strongestNear(isGone, columns, 3)
  return highestAlphas.map((alpha, cell) => (alpha > 0 && isGround[cell] && isNearGone[cell] ? 1 : 0))
}

/** What was added to emptiness. In each list the cells that are meant are 1. */
export interface News {
  /** Where it can be told. Old edges are painted again a little beside their place. */
  isOpen: Uint8Array
  isThing: Uint8Array
  /** Or a glow, or smoke: what lies behind it shines through. */
  isShadow: Uint8Array
  /** Where it ends. */
  isEnd: Uint8Array
  /** The strongest changes nearby. */
  strengths: Uint8Array
}

export function findNews(cells: Cells, isGround: Uint8Array): News {
  const { columns, highestAlphas, changes, ground } = cells
  const near = (values: Uint8Array, reach: number) => strongestNear(values, columns, reach)
  const isOpen = near(highestAlphas, 1).map((alpha) => (alpha === 0 ? 1 : 0))
  const isNearGround = near(isGround, 1)
  const isNew = changes.map((change, cell) => {
    if (!isOpen[cell] || isGround[cell]) return 0
    // What has the colour of the ground in the middle of a thing belongs to it.
    return change > ground.noise || !isNearGround[cell] ? 1 : 0
  })
  const isEnd = near(
    isOpen.map((open, cell) => (open && !isNew[cell] ? 1 : 0)),
    1,
  )
  const openChanges = changes.map((change, cell) => (isOpen[cell] ? change : 0))
  const isSlope = findSlopes(openChanges, columns, 2 * ground.noise, 1)
  const [isThing, isShadow] = [new Uint8Array(isNew.length), new Uint8Array(isNew.length)]
  for (const part of connectedParts(isNew, columns)) {
    if (!part.some((cell) => (changes[cell] ?? 0) > UNCHANGED)) continue
    // Without an end, an opening in a thing was filled.
    const isSeeThrough = part.some((cell) => isEnd[cell]) && fadesOut(part, isEnd, isSlope)
    for (const cell of part) (isSeeThrough ? isShadow : isThing)[cell] = 1
  }
  return { isOpen, isThing, isShadow, isEnd, strengths: near(openChanges, 2) }
}

/** Glass, shadows, and what fades out: neither solid nor empty, and up to its ends without an edge. */
export function findSeeThrough({ columns, highestAlphas, lowestAlphas }: Cells): Uint8Array {
  const [highest, lowest] = [strongestNear(highestAlphas, columns, 1), weakestNear(lowestAlphas, columns, 1)]
  const isInside = highestAlphas.map((own, cell) => {
    const most = highest[cell] ?? 0
    return own > 0 && most < 255 && most - (lowest[cell] ?? 0) <= EVEN ? 1 : 0
  })
  return strongestNear(isInside, columns, 2)
}

/** Where values rise slowly. An edge leads to the other colour at once, which is within `reach`. */
function findSlopes(values: Uint8Array, columns: number, noise: number, reach: number): Uint8Array {
  const around = strongestNear(values, columns, 4)
  return strongestNear(values, columns, reach).map((close, cell) =>
    close <= Math.max(noise, 0.6 * (around[cell] ?? 0)) ? 1 : 0,
  )
}

function fadesOut(part: readonly number[], isEdge: Uint8Array, isSlope: Uint8Array): boolean {
  const edge = part.filter((cell) => isEdge[cell])
  return edge.filter((cell) => isSlope[cell]).length > edge.length * FADING
}
