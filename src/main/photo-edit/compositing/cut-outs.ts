import type { Mask } from './photo-edit-masks.ts'

/** Levels by which a model's picture differs from what it was shown even where it changed nothing. */
const UNCHANGED = 20
/** From this share of a marked area's edge on, something new is the background and no thing on it. */
const SURROUNDED = 0.75
const UNSURE = 12

export interface Area {
  mask: Mask
  /** All but what is to be kept. */
  isAround: boolean
}

/**
 * Models see a cut-out on a plain ground and paint the ground again. What they left as it was stays as empty as
 * before, what they took away becomes empty, and what is new on it gets soft edges without the colour of the ground.
 * A new background stays whole, whatever in it has the colour of the ground. Changes `picture`, which has the pixels of
 * `photo`'s size; `blur` is how wide its edges are. `areas` are those that were marked. Answers whether a new background
 * also belongs behind what is to be kept.
 */
export function removeGround(
  photo: Uint8Array,
  picture: Uint8Array,
  width: number,
  ground: number,
  blur: number,
  areas: Iterable<Area>,
): boolean {
  const alphas = new Uint8Array(photo.length / 4).map((_, pixel) => settleAlpha(photo[pixel * 4 + 3] ?? 0))
  const changes = measureChanges(photo, picture, ground)
  const isBackground = findBackgrounds(alphas, changes, width, areas)
  if (!isBackground) return true
  const isErased = findErased(picture, alphas, changes, width, ground, blur)
  for (let pixel = 0; pixel < alphas.length; pixel += 1) {
    if (isErased[pixel]) alphas[pixel] = changes[pixel] = 0
  }
  // The old edge is painted again a little beside its place. Only the emptiness behind it tells what is new.
  const isOpen = strongestNear(alphas, width, blur).map((alpha) => (alpha === 0 ? 1 : 0))
  const news = changes.map((change, pixel) => (isOpen[pixel] ? change : 0))
  const nearby = strongestNear(news, width, 2 * blur)
  const settled = changes.map((change, pixel) => (isOpen[pixel] && change === 0 ? 0 : 1))
  const isInside = weakestNear(settled, width, blur)
  // From the old edge the emptiness is this far away.
  const isCovered = weakestNear(settled, width, 2 * blur)
  const core = weakestNear(alphas, width, blur)
  const isNewEdge = strongestNear(isErased, width, blur)
  for (let pixel = 0, at = 0; pixel < changes.length; pixel += 1, at += 4) {
    const [alpha = 0, change = 0, strongest = 0] = [alphas[pixel], changes[pixel], nearby[pixel]]
    if (core[pixel] === 255 || isBackground[pixel]) continue
    if (isErased[pixel]) {
      picture[at + 3] = 0
    } else if (alpha > 0 && strongest === 0) {
      const color =
        rimColor(photo, picture, pixel, width, blur, core) ??
        // Glass, or what was cut out half: there is nothing solid near it.
        [0, 1, 2].map((channel) =>
          change === 0
            ? (photo[at + channel] ?? 0)
            : withoutGround(picture[at + channel] ?? 0, ground, alpha / 255),
        )
      const left = isNewEdge[pixel] ? shareOf(color, picture, at, ground) : 1
      for (const [channel, level] of color.entries()) picture[at + channel] = level + 0.5
      picture[at + 3] = alpha * left + 0.5
    } else if (alpha === 255 || (strongest > 0 && isCovered[pixel])) {
      continue
    } else if (change === 0 || strongest === 0) {
      for (let channel = at; channel < at + 4; channel += 1) picture[channel] = photo[channel] ?? 0
    } else if (!isInside[pixel]) {
      takeOffGround(picture, at, ground, change / strongest)
    }
  }
  return false
}

/** What cuts things out is seldom quite sure: its things are hardly ever all opaque, nor is the rest all empty. */
function settleAlpha(alpha: number): number {
  if (alpha <= UNSURE) return 0
  return alpha >= 255 - UNSURE ? 255 : alpha
}

/** How far each pixel is from what the model was shown; 0 where that can be chance. */
function measureChanges(photo: Uint8Array, picture: Uint8Array, ground: number): Uint8Array {
  const changes = new Uint8Array(photo.length / 4)
  for (let pixel = 0, at = 0; pixel < changes.length; pixel += 1, at += 4) {
    const alpha = (photo[at + 3] ?? 0) / 255
    let change = 0
    for (let channel = at; channel < at + 3; channel += 1) {
      const shown = (photo[channel] ?? 0) * alpha + ground * (1 - alpha)
      change = Math.max(change, Math.abs((picture[channel] ?? 0) - shown))
    }
    changes[pixel] = change > UNCHANGED ? change : 0
  }
  return changes
}

/**
 * A thing that was added leaves the ground at the edge of the marked area as it was, a background covers it. Null when
 * all of the picture is one.
 */
function findBackgrounds(
  alphas: Uint8Array,
  changes: Uint8Array,
  width: number,
  areas: Iterable<Area>,
): Uint8Array | null {
  const isBackground = new Uint8Array(alphas.length)
  for (const { mask, isAround } of areas) {
    let [edge, changed] = [0, 0]
    for (let pixel = 0; pixel < alphas.length; pixel += 1) {
      if (mask[pixel] !== 1 || alphas[pixel] !== 0) continue
      const column = pixel % width
      const isInside =
        column > 0 &&
        column < width - 1 &&
        mask[pixel - 1] === 1 &&
        mask[pixel + 1] === 1 &&
        mask[pixel - width] === 1 &&
        mask[pixel + width] === 1
      if (isInside) continue
      edge += 1
      if (changes[pixel]) changed += 1
    }
    if (changed === 0 || changed < edge * SURROUNDED) continue
    if (isAround) return null
    for (let pixel = 0; pixel < alphas.length; pixel += 1) if (mask[pixel]) isBackground[pixel] = 1
  }
  return isBackground
}

/** Where the ground has grown into the thing from outside, and not only into its edge: a white label is no ground. */
function findErased(
  picture: Uint8Array,
  alphas: Uint8Array,
  changes: Uint8Array,
  width: number,
  ground: number,
  blur: number,
): Uint8Array {
  const isErased = new Uint8Array(alphas.length)
  const isLikeGround = (pixel: number) => {
    const alpha = alphas[pixel] ?? 0
    if (alpha === 0 || isErased[pixel] || (alpha > 128 && changes[pixel] === 0)) return false
    const at = pixel * 4
    return [0, 1, 2].every((channel) => Math.abs((picture[at + channel] ?? 0) - ground) <= UNCHANGED)
  }
  const neighbours = [1, -1, width, -width]
  const found: number[] = []
  for (let pixel = 0; pixel < alphas.length; pixel += 1) {
    if (isLikeGround(pixel) && neighbours.some((way) => alphas[pixel + way] === 0)) {
      isErased[pixel] = 1
      found.push(pixel)
    }
  }
  for (let pixel = found.pop(); pixel !== undefined; pixel = found.pop()) {
    for (const way of neighbours) {
      if (!isLikeGround(pixel + way)) continue
      isErased[pixel + way] = 1
      found.push(pixel + way)
    }
  }
  const core = weakestNear(alphas, width, blur)
  const isDeep = isErased.map((erased, pixel) => (erased && core[pixel] === 255 ? 1 : 0))
  const isAround = strongestNear(isDeep, width, 2 * blur)
  return isErased.map((erased, pixel) => (erased && isAround[pixel] ? 1 : 0))
}

/** The ground shines through the edge of a thing: the colour that is its own there, as it is further inside. */
function rimColor(
  photo: Uint8Array,
  picture: Uint8Array,
  pixel: number,
  width: number,
  blur: number,
  core: Uint8Array,
): number[] | null {
  const [painted, change] = [
    [0, 0, 0],
    [0, 0, 0],
  ]
  let weights = 0
  for (let down = -RIM_VIEW; down <= RIM_VIEW; down += 1) {
    for (let across = -RIM_VIEW; across <= RIM_VIEW; across += 1) {
      const inner = pixel + (down * width + across) * blur
      if (core[inner] !== 255) continue
      const weight = (down * down + across * across) ** -2
      weights += weight
      for (const channel of [0, 1, 2]) {
        const level = picture[inner * 4 + channel] ?? 0
        painted[channel] = (painted[channel] ?? 0) + weight * level
        change[channel] = (change[channel] ?? 0) + weight * (level - (photo[inner * 4 + channel] ?? 0))
      }
    }
  }
  if (weights === 0) return null
  const own = [...photo.subarray(pixel * 4, pixel * 4 + 3)]
  if (change.some((sum) => Math.abs(sum / weights) > UNCHANGED)) return painted.map((sum) => sum / weights)
  return own.map((level, channel) => Math.min(255, Math.max(0, level + (change[channel] ?? 0) / weights)))
}

/** How far inside it looks, in widths of an edge. */
const RIM_VIEW = 4

/** How much of a colour is in a pixel; the rest is ground. */
function shareOf(color: readonly number[], picture: Uint8Array, at: number, ground: number): number {
  let [together, whole] = [0, 1]
  for (const [channel, level] of color.entries()) {
    together += ((picture[at + channel] ?? 0) - ground) * (level - ground)
    whole += (level - ground) ** 2
  }
  return Math.min(1, Math.max(0, together / whole))
}

function takeOffGround(picture: Uint8Array, at: number, ground: number, alpha: number): void {
  for (let channel = at; channel < at + 3; channel += 1) {
    picture[channel] = withoutGround(picture[channel] ?? 0, ground, alpha) + 0.5
  }
  picture[at + 3] = alpha * 255 + 0.5
}

function withoutGround(level: number, ground: number, alpha: number): number {
  return Math.min(255, Math.max(0, (level - (1 - alpha) * ground) / alpha))
}

/** The strongest value near each place, up to the reach. */
function strongestNear(values: Uint8Array, width: number, reach: number): Uint8Array {
  let found = values
  // Three places at a time see three times as far in the next round.
  for (let [step, seen] = [1, 0]; seen < reach; seen += step, step = Math.min(3 * step, reach - seen)) {
    for (const distance of [step, step * width]) {
      const before = found
      found = before.slice()
      for (let low = 0, high = distance; high < found.length; low += 1, high += 1) {
        const one = before[low] ?? 0
        const other = before[high] ?? 0
        if (one > (found[high] ?? 0)) found[high] = one
        if (other > (found[low] ?? 0)) found[low] = other
      }
    }
  }
  return found
}

function weakestNear(values: Uint8Array, width: number, reach: number): Uint8Array {
  const invert = (value: number) => 255 - value
  return strongestNear(values.map(invert), width, reach).map(invert)
}
