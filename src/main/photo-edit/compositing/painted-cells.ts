import { connectedParts, strongestNear, weakestNear } from './neighbours.ts'

/** Levels by which a model's picture differs from what it was shown even where it changed nothing. */
export const UNCHANGED = 20
/** The same for plain ground. */
export const GROUND_NOISE = 10
/** Alphas that differ by no more have no edge between them. */
const EVEN = 32
/** From this share of its edge on, something fades out. In things some edges are weak too. */
const FADING = 0.75
/** Ground that reaches no further into the picture, as a share of its width, can also be a shade in something new. */
const NARROW = 0.02

/** A cut-out, and what a model that saw it on a plain ground has made of it. */
export interface PaintedCutOut {
  photo: Uint8Array
  /** The model's picture, with the pixels of the photo's size. */
  picture: Uint8Array
  width: number
  /** How wide the picture's edges are. */
  blur: number
  /** Of the photo. */
  alphas: Uint8Array
  /** The plain colour, as the model has painted it again. */
  ground: readonly number[]
}

/** Squares as wide as an edge: the picture shows nothing finer. Of their pixels the extremes count. */
export interface Cells {
  columns: number
  cellOf: (pixel: number) => number
  highestAlphas: Uint8Array
  lowestAlphas: Uint8Array
  /** From what the model was shown. */
  changes: Uint8Array
  /** To the ground. */
  contrasts: Uint8Array
}

export function readCells(painted: PaintedCutOut): Cells {
  const { picture, alphas, ground, width, blur } = painted
  const columns = Math.ceil(width / blur)
  const count = columns * Math.ceil(alphas.length / width / blur)
  const cellOf = (pixel: number) =>
    Math.floor(Math.floor(pixel / width) / blur) * columns + Math.floor((pixel % width) / blur)
  const highestAlphas = new Uint8Array(count)
  const lowestAlphas = new Uint8Array(count).fill(255)
  const changes = new Uint8Array(count)
  const contrasts = new Uint8Array(count)
  for (let pixel = 0; pixel < alphas.length; pixel += 1) {
    const cell = cellOf(pixel)
    const alpha = alphas[pixel] ?? 0
    highestAlphas[cell] = Math.max(highestAlphas[cell] ?? 0, alpha)
    lowestAlphas[cell] = Math.min(lowestAlphas[cell] ?? 0, alpha)
    changes[cell] = Math.max(changes[cell] ?? 0, changeAt(painted, pixel * 4))
    contrasts[cell] = Math.max(contrasts[cell] ?? 0, contrastAt(picture, pixel * 4, ground))
  }
  return { columns, cellOf, highestAlphas, lowestAlphas, changes, contrasts }
}

export function contrastAt(picture: Uint8Array, at: number, color: readonly number[]): number {
  let most = 0
  for (let channel = 0; channel < 3; channel += 1) {
    most = Math.max(most, Math.abs((picture[at + channel] ?? 0) - (color[channel] ?? 0)))
  }
  return most
}

export function changeAt(painted: PaintedCutOut, at: number): number {
  let most = 0
  for (let channel = 0; channel < 3; channel += 1) {
    const level = painted.picture[at + channel] ?? 0
    most = Math.max(most, Math.abs(level - shownLevel(painted, at, channel)))
  }
  return most
}

/** What the model got to see of the photo. */
export function shownLevel({ photo, ground }: PaintedCutOut, at: number, channel: number): number {
  const alpha = (photo[at + 3] ?? 0) / 255
  return (photo[at + channel] ?? 0) * alpha + (ground[channel] ?? 0) * (1 - alpha)
}

/** Where plain ground is seen that was not there before, or still is. Not where a thing has its colour too. */
export function findGround({ columns, highestAlphas, lowestAlphas, changes, contrasts }: Cells): Uint8Array {
  const near = (values: Uint8Array, reach: number) => strongestNear(values, columns, reach)
  const isLikeGround = contrasts.map((contrast, cell) => {
    const wasLikeGround = (lowestAlphas[cell] ?? 0) > 128 && (changes[cell] ?? 0) <= UNCHANGED
    return contrast <= GROUND_NOISE && !wasLikeGround ? 1 : 0
  })
  // Single cells say nothing.
  const isGround = near(weakestNear(isLikeGround, columns, 1), 1)
  const isCovered = isGround.map((ground, cell) => (ground && highestAlphas[cell] !== 0 ? 1 : 0))
  const isEmpty = isGround.map((ground, cell) => (ground && !isCovered[cell] ? 1 : 0))
  const narrow = Math.ceil(columns * NARROW)
  const isWide = near(weakestNear(isEmpty, columns, narrow), narrow)
  const isNarrow = isEmpty.map((empty, cell) => (empty && !isWide[cell] ? 1 : 0))
  const isNearEmptiness = near(isEmpty, 1)
  const isNearOther = near(
    isGround.map((ground) => 1 - ground),
    1,
  )
  const isSlope = findSlopes(contrasts, columns, 2)
  const clear = (part: readonly number[]) => part.forEach((cell) => (isGround[cell] = 0))
  // Shades lead up to what only has the colour of the ground.
  for (const part of connectedParts(isNarrow, columns)) if (fadesOut(part, isNearOther, isSlope)) clear(part)
  for (const part of connectedParts(isCovered, columns)) {
    const isTakenAway =
      part.some((cell) => isNearEmptiness[cell]) &&
      part.some((cell) => (changes[cell] ?? 0) > UNCHANGED) &&
      !fadesOut(part, isNearOther, isSlope)
    if (!isTakenAway) clear(part)
  }
  return isGround
}

/** What was taken away. What is still there can have been painted a little beside its place. */
export function findErased({ columns, highestAlphas }: Cells, isGround: Uint8Array): Uint8Array {
  const isRest = highestAlphas.map((alpha, cell) => (alpha > 0 && !isGround[cell] ? 1 : 0))
  const isNearRest = strongestNear(isRest, columns, 2)
  const isGone = highestAlphas.map((alpha, cell) => (alpha > 0 && !isNearRest[cell] ? 1 : 0))
  const isNearGone = strongestNear(isGone, columns, 3)
  return highestAlphas.map((alpha, cell) => (alpha > 0 && isGround[cell] && isNearGone[cell] ? 1 : 0))
}

/** What was added to emptiness and glass. In each list the cells that are meant are 1. */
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
  const { columns, highestAlphas, lowestAlphas, changes } = cells
  const near = (values: Uint8Array, reach: number) => strongestNear(values, columns, reach)
  const [highest, lowest] = [near(highestAlphas, 1), weakestNear(lowestAlphas, columns, 1)]
  const isOpen = highest.map((high, cell) => (high < 255 && high - (lowest[cell] ?? 0) <= EVEN ? 1 : 0))
  const isNearGround = near(isGround, 1)
  const isNew = changes.map((change, cell) => {
    if (!isOpen[cell] || isGround[cell]) return 0
    // What has the colour of the ground in the middle of a thing belongs to it.
    return change > GROUND_NOISE || (highestAlphas[cell] === 0 && !isNearGround[cell]) ? 1 : 0
  })
  const isEnd = near(
    isOpen.map((open, cell) => (open && !isNew[cell] ? 1 : 0)),
    1,
  )
  const openChanges = changes.map((change, cell) => (isOpen[cell] ? change : 0))
  const isSlope = findSlopes(openChanges, columns, 1)
  const [isThing, isShadow] = [new Uint8Array(isNew.length), new Uint8Array(isNew.length)]
  for (const part of connectedParts(isNew, columns)) {
    if (!part.some((cell) => (changes[cell] ?? 0) > UNCHANGED)) continue
    // Without an end, an opening in a thing was filled, or all of a glass has another colour.
    const isSeeThrough = part.some((cell) => isEnd[cell])
      ? fadesOut(part, isEnd, isSlope)
      : part.some((cell) => highestAlphas[cell] !== 0)
    for (const cell of part) (isSeeThrough ? isShadow : isThing)[cell] = 1
  }
  return { isOpen, isThing, isShadow, isEnd, strengths: near(openChanges, 2) }
}

/** Where values rise slowly. An edge leads to the other colour at once, which is within `reach`. */
function findSlopes(values: Uint8Array, columns: number, reach: number): Uint8Array {
  const around = strongestNear(values, columns, 4)
  return strongestNear(values, columns, reach).map((close, cell) =>
    close <= Math.max(UNCHANGED, 0.6 * (around[cell] ?? 0)) ? 1 : 0,
  )
}

function fadesOut(part: readonly number[], isEdge: Uint8Array, isSlope: Uint8Array): boolean {
  const edge = part.filter((cell) => isEdge[cell])
  return edge.filter((cell) => isSlope[cell]).length > edge.length * FADING
}
