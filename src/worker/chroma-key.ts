import type { Rgb } from '#shared/colors.ts'

const BORDER_KEYNESS = 0.55
/** With less of it on the border, the image has no plain background to remove. */
const MIN_BORDER_COVERAGE = 0.8
const CLEAR_KEYNESS = 0.9

const SUBJECT_THRESHOLD = 250
/** The matte is least sure at its edge, so this many pixels of it don't count as solid. */
const CORE_EROSION = 3

/** A solid pixel above this carries the colour of the background. */
const SPILL_KEYNESS = 0.25
const SPILL_RADIUS = 3
const SPILL_MIN_CLEAN = 6

const PLATE_SLACK = 10
/** Per channel: how far grain, shading and compression take the background from its own colour. */
const PLATE_GRAIN = 20
/** Anything larger in the key's colour is part of the subject, such as a shirt. */
const HOLE_MAX_SHARE = 0.01
const HOLE_MIN_PIXELS = 64

export interface KeyedImage {
  alpha: Uint8Array
  rgb: Uint8Array
  borderCoverage: number
  /** The background as it was really painted. */
  plate: Rgb
}

interface Plane {
  width: number
  height: number
}

/** Red, green and blue, as they follow each other in a pixel. */
type Channels = readonly [number, number, number]

/**
 * Removes a plain background of a known colour. `matte` says where the subject surely is; everywhere else the
 * colours decide. Answers null when the border isn't mostly background.
 */
export function chromaKey(
  rgb: Uint8Array,
  width: number,
  height: number,
  keyColor: Rgb,
  matte: Uint8Array,
): KeyedImage | null {
  const length = width * height
  if (rgb.length < length * 3 || matte.length < length) return null
  const plane = { width, height }
  const keyness = keynessPlane(rgb, length, keyColor)
  const { coverage, plate } = surveyBorder(rgb, keyness, plane)
  if (coverage < MIN_BORDER_COVERAGE) return null
  const core = erode(solidPixels(matte, length), plane)
  const solid = withoutHoles(core, rgb, keyness, plate, plane)
  // Models paint the key a little off: what they painted has to count as clear all the same.
  const clearKeyness = Math.min(CLEAR_KEYNESS, keynessFn(keyColor)(...plate))
  const keyed = { alpha: new Uint8Array(length), rgb: rgb.slice(0, length * 3) }
  for (let pixel = 0; pixel < length; pixel += 1) {
    const tint = keyness[pixel]!
    const opacity = isNear(rgb, pixel, plate, PLATE_GRAIN) ? 0 : clamp(1 - tint / clearKeyness, 1)
    const alpha = solid[pixel] ? 255 : Math.round(255 * opacity)
    keyed.alpha[pixel] = alpha
    if (alpha === 255) {
      const clean = tint > SPILL_KEYNESS ? cleanNeighbourMean(pixel, rgb, core, keyness, plane) : null
      if (clean) moveToward(keyed.rgb, pixel, clean, Math.min(1, tint / CLEAR_KEYNESS))
    } else if (alpha > 0) {
      removePlate(keyed.rgb, pixel, plate, alpha / 255)
    }
  }
  const [r, g, b] = plate
  return { ...keyed, borderCoverage: coverage, plate: { r, g, b } }
}

/** How much a colour looks like the key, from 0 to 1. */
export function keynessFn(keyColor: Rgb): (red: number, green: number, blue: number) => number {
  const key: Channels = [keyColor.r, keyColor.g, keyColor.b]
  const [first = 0, second = 0, last = 0] = [0, 1, 2].toSorted((a, b) => key[b]! - key[a]!)
  const twoHigh = key[second]! > (key[first]! + key[last]!) / 2
  const contrast = (color: Channels) =>
    twoHigh
      ? Math.min(color[first]!, color[second]!) - color[last]!
      : color[first]! - Math.max(color[second]!, color[last]!)
  const span = contrast(key)
  const scale = span > 0 ? 1 / span : 0
  return (red, green, blue) => clamp(contrast([red, green, blue]) * scale, 1)
}

function keynessPlane(rgb: Uint8Array, length: number, keyColor: Rgb): Float32Array {
  const keynessOf = keynessFn(keyColor)
  const plane = new Float32Array(length)
  for (let pixel = 0; pixel < length; pixel += 1) {
    plane[pixel] = keynessOf(rgb[pixel * 3]!, rgb[pixel * 3 + 1]!, rgb[pixel * 3 + 2]!)
  }
  return plane
}

/** How much of the border is background, and the colour that it has there. */
function surveyBorder(
  rgb: Uint8Array,
  keyness: Float32Array,
  { width, height }: Plane,
): { coverage: number; plate: Channels } {
  const histograms = [new Uint32Array(256), new Uint32Array(256), new Uint32Array(256)] as const
  let total = 0
  let background = 0
  const visit = (x: number, y: number) => {
    const pixel = y * width + x
    total += 1
    if (keyness[pixel]! < BORDER_KEYNESS) return
    background += 1
    histograms.forEach((histogram, channel) => (histogram[rgb[pixel * 3 + channel]!]! += 1))
  }
  for (let x = 0; x < width; x += 1) {
    visit(x, 0)
    visit(x, height - 1)
  }
  for (let y = 1; y < height - 1; y += 1) {
    visit(0, y)
    visit(width - 1, y)
  }
  const [red, green, blue] = histograms
  return {
    coverage: total > 0 ? background / total : 0,
    plate: [median(red, background), median(green, background), median(blue, background)],
  }
}

function median(histogram: Uint32Array, count: number): number {
  let sum = 0
  return histogram.findIndex((bin) => (sum += bin) >= count / 2)
}

function solidPixels(matte: Uint8Array, length: number): Uint8Array {
  return matte.subarray(0, length).map((alpha) => (alpha >= SUBJECT_THRESHOLD ? 1 : 0))
}

function erode(solid: Uint8Array, { width, height }: Plane): Uint8Array {
  let core = solid
  for (let pass = 0; pass < CORE_EROSION; pass += 1) {
    const smaller = new Uint8Array(core.length)
    for (let y = 1; y < height - 1; y += 1) {
      for (let x = 1; x < width - 1; x += 1) {
        const at = y * width + x
        smaller[at] = core[at]! & core[at - 1]! & core[at + 1]! & core[at - width]! & core[at + width]!
      }
    }
    core = smaller
  }
  return core
}

/** The core without the small gaps through which the background shows, such as under an arm. */
function withoutHoles(
  core: Uint8Array,
  rgb: Uint8Array,
  keyness: Float32Array,
  plate: Channels,
  { width, height }: Plane,
): Uint8Array {
  const area = core.reduce((sum, pixel) => sum + pixel, 0)
  const limit = Math.max(HOLE_MIN_PIXELS, Math.round(area * HOLE_MAX_SHARE))
  const solid = core.slice()
  const open = core.slice()
  for (let seed = 0; seed < core.length; seed += 1) {
    if (!open[seed] || !isNear(rgb, seed, plate, PLATE_SLACK)) continue
    const region = [seed]
    open[seed] = 0
    const take = (pixel: number) => {
      if (!open[pixel] || keyness[pixel]! <= SPILL_KEYNESS) return
      open[pixel] = 0
      region.push(pixel)
    }
    for (let next = 0; next < region.length; next += 1) {
      const pixel = region[next]!
      const x = pixel % width
      if (x > 0) take(pixel - 1)
      if (x < width - 1) take(pixel + 1)
      if (pixel >= width) take(pixel - width)
      if (pixel < width * (height - 1)) take(pixel + width)
    }
    if (region.length <= limit) for (const pixel of region) solid[pixel] = 0
  }
  return solid
}

function isNear(rgb: Uint8Array, pixel: number, [red, green, blue]: Channels, slack: number): boolean {
  const at = pixel * 3
  return (
    Math.abs(rgb[at]! - red) <= slack &&
    Math.abs(rgb[at + 1]! - green) <= slack &&
    Math.abs(rgb[at + 2]! - blue) <= slack
  )
}

/** The subject's own colour near a tinted pixel, or null when too little of it is there. */
function cleanNeighbourMean(
  pixel: number,
  rgb: Uint8Array,
  core: Uint8Array,
  keyness: Float32Array,
  { width, height }: Plane,
): Channels | null {
  const x = pixel % width
  const y = Math.floor(pixel / width)
  let count = 0
  const sum: [number, number, number] = [0, 0, 0]
  for (let row = Math.max(0, y - SPILL_RADIUS); row <= Math.min(height - 1, y + SPILL_RADIUS); row += 1) {
    for (
      let column = Math.max(0, x - SPILL_RADIUS);
      column <= Math.min(width - 1, x + SPILL_RADIUS);
      column += 1
    ) {
      const at = row * width + column
      if (!core[at] || keyness[at]! > SPILL_KEYNESS) continue
      count += 1
      sum[0] += rgb[at * 3]!
      sum[1] += rgb[at * 3 + 1]!
      sum[2] += rgb[at * 3 + 2]!
    }
  }
  return count < SPILL_MIN_CLEAN ? null : [sum[0] / count, sum[1] / count, sum[2] / count]
}

function moveToward(rgb: Uint8Array, pixel: number, color: Channels, share: number): void {
  for (let channel = 0; channel < 3; channel += 1) {
    const value = rgb[pixel * 3 + channel]!
    rgb[pixel * 3 + channel] = clamp(Math.round(value + (color[channel]! - value) * share), 255)
  }
}

/** What the pixel's own colour was before the background shone through. */
function removePlate(rgb: Uint8Array, pixel: number, plate: Channels, opacity: number): void {
  for (let channel = 0; channel < 3; channel += 1) {
    const own = (rgb[pixel * 3 + channel]! - (1 - opacity) * plate[channel]!) / opacity
    rgb[pixel * 3 + channel] = clamp(Math.round(own), 255)
  }
}

function clamp(value: number, max: number): number {
  return Math.min(max, Math.max(0, value))
}
