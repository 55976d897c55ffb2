/** Cells over which measurements along the photo's edge are smoothed. */
export const SMOOTH_SIGMA = 2

/** What was measured along an edge, several pairs of levels for each cell: `from` should become `to`. */
export interface Pairs {
  /** Of each cell along the edge. */
  count: number
  weights: Float32Array
  /** Three colours for each pair. */
  from: Float32Array
  to: Float32Array
}

export function emptyPairs(length: number, count: number): Pairs {
  const [pairs, levels] = [length * count, length * count * 3]
  return {
    count,
    weights: new Float32Array(pairs),
    from: new Float32Array(levels),
    to: new Float32Array(levels),
  }
}

export function hasWeight({ weights }: Pairs): boolean {
  return weights.some((weight) => weight > 0)
}

/** Whether something burnt out lies at the edge, where it must meet the photo like everything else. */
export function touchesWhite({ weights, from }: Pairs): boolean {
  return weights.some((weight, pair) => weight > 0.5 && from.subarray(pair * 3, pair * 3 + 3).every(isWhite))
}

const WHITE = 250
const isWhite = (level: number) => level >= WHITE

/** For each cell along an edge: by what the three colours are multiplied, and what is added to them. */
export type Tones = Float32Array
export const TONES = 6
const UNCHANGED = [1, 1, 1, 0, 0, 0]

interface FitOptions {
  /** Corrections about as small as this are left out. */
  noise: number
  /** Cells along the edge that are always taken together. */
  finest: number
}

/** Things that touch the edge must not pass for a seam: it is a long, straight thing. */
export const SEAM_FIT: FitOptions = { noise: 3, finest: 32 }

/**
 * How levels must change, for each edge as it looks from near and from ever further away: each step is twice as
 * blurred as the one before. Everything starts from what all edges have in common and goes into detail from there.
 * That way a dark trunk at the edge also learns from the sky beside it what happens to bright tones.
 */
export function fitEdges(
  edges: readonly Pairs[],
  { noise, finest }: FitOptions = { noise: 0, finest: SMOOTH_SIGMA },
): Tones[][] {
  const common = withoutNoise(fitTogether(edges), noise)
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

/** What everything that was measured has in common. */
export function fitTogether(measured: readonly Pairs[]): Tones {
  let common: Tones = Float32Array.from(UNCHANGED)
  for (let round = 0; round < COMMON_ROUNDS; round += 1) {
    const sums = new Float64Array(SUMS)
    let most = 0
    for (const pairs of measured) {
      most += pairs.weights.length
      for (let along = 0; along * pairs.count < pairs.weights.length; along += 1) {
        addPairs(sums, 0, pairs, along, common, 0)
      }
    }
    common = solveTones(sums, most, common, 0, 0)
  }
  return common
}

export const BLUR_STEPS = 7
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

/** For each colour: the weight, then weighted `from` and `to`, both squares and their product. */
export const SUMS = 18

/** What is far from the expected tones is probably another thing, and counts little. */
export function addPairs(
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
      for (const [index, value] of [1, x, y, x * x, y * y, x * y].entries()) {
        const sum = at + channel * 6 + index
        sums[sum] = (sums[sum] ?? 0) + weight * value
      }
    }
  }
}

const ANOTHER_THING = 20

/** The line that fits best, close to the expected one where little speaks for another. `most` is the weight of perfect pairs. */
export function solveTones(
  sums: Float64Array,
  most: number,
  expected: Tones,
  tone: number,
  noise: number,
): Tones {
  const tones = new Float32Array(TONES)
  for (let channel = 0; channel < 3; channel += 1) {
    const [gain, offset] = [expected[tone + channel] ?? 1, expected[tone + 3 + channel] ?? 0]
    const [weight = 0, x = 0, y = 0, xx = 0, yy = 0, xy = 0] = sums.subarray(channel * 6, channel * 6 + 6)
    tones[channel] = gain
    tones[3 + channel] = offset
    if (weight === 0) continue
    const trust = weight / (weight + DOUBT * most)
    const [meanX, meanY] = [x / weight, y / weight]
    const [spreadX, spreadY] = [xx / weight - meanX * meanX, yy / weight - meanY * meanY]
    const together = xy / weight - meanX * meanY
    const likeness = Math.min(1, (together * together) / (spreadX * spreadY + 1))
    // Both sides are as noisy. An ordinary regression would take the noise of one for a lack of contrast.
    const expectedSpread = gain * gain * spreadX
    const difference = trust * likeness * (spreadY - expectedSpread)
    const turn = difference / (expectedSpread + spreadY + 2 * gain * together + 4 * CONTRAST * CONTRAST)
    const steeper = Math.min(STEEPEST, Math.max(1 / STEEPEST, (gain * (1 + turn)) / (1 - turn)))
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

/** A small change that all edges have in common is chance, too. */
function withoutNoise(tones: Tones, noise: number): Tones {
  return tones.map((value, index) => {
    const change = changeOfGrey(tones, 0, index % 3)
    const share = noise > 0 ? change ** 2 / (change ** 2 + noise ** 2) : 1
    return index < 3 ? 1 + (value - 1) * share : value * share
  })
}

function changeOfGrey(tones: Tones, at: number, channel: number): number {
  return ((tones[at + channel] ?? 1) - 1) * MIDDLE_GREY + (tones[at + 3 + channel] ?? 0)
}

/** Whether people would see the correction between both sides, judged by the edge as a whole. */
export function isSeam(tones: Tones | undefined): boolean {
  if (!tones) return false
  const at = Math.floor(tones.length / TONES / 2) * TONES
  return [0, 1, 2].some((channel) => Math.abs(changeOfGrey(tones, at, channel)) > VISIBLE)
}

const MIDDLE_GREY = 128
const VISIBLE = 4

/** First one change, then the other. */
export function chainTones(first: Tones | undefined, second: Tones): Tones {
  if (!first) return second
  return second.map((value, index) => {
    const channel = index % 3
    const at = index - (index % TONES)
    const gain = second[at + channel] ?? 1
    return index % TONES < 3 ? gain * (first[index] ?? 1) : value + gain * (first[index] ?? 0)
  })
}
