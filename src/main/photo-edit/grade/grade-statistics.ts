import { oklab } from '#shared/colors.ts'
import { COLORFUL_CHROMA, GRADE_BAND_HUES, GRADE_BANDS } from '#shared/photo-edit/color-grade.ts'
import { openFitted } from '#main/media/open-image.ts'
import { readMediaFileBytes } from '#main/media/media-files.ts'
import { resolveMediaFilePath } from '#main/media/media-folder.ts'
import { failure } from '#shared/failures.ts'

/** What a photo looks like in numbers. Lightness and chroma are those of OKLab, shares run from 0 to 1. */
export interface GradeStats {
  /** The lightness below which 2, 50 and 98 % of the pixels lie. */
  tone: [dark: number, middle: number, bright: number]
  /** Of all pixels on average. */
  chroma: number
  /** What each band has of the pixels with a clear colour. */
  bands: number[]
  bandChroma: number[]
  colorful: number
  skin: number
  /** Pure black and pure white. */
  clipped: [black: number, white: number]
}

/** The photo is measured after it was fitted into a square of this side. */
const STATS_SIDE = 160

/** Throws with a sentence for the user. */
export async function measureLibraryImage(fileName: unknown): Promise<GradeStats> {
  const path = await resolveMediaFilePath(fileName)
  if (!path.ok) throw failure('errors.grade.pickPhoto')
  const file = await readMediaFileBytes(String(fileName))
  if (!file.ok) throw new Error(file.error)
  const size = { width: STATS_SIDE, height: STATS_SIDE, fit: 'inside' } as const
  const image = await openFitted(file.data, size)
  return measureGrade(await image.toColourspace('srgb').ensureAlpha().raw({ depth: 'uchar' }).toBuffer())
}

const HISTOGRAM_TOP = 255

/** Four bytes for each pixel. Those that are mostly transparent don't count. */
export function measureGrade(rgba: Uint8Array): GradeStats {
  const histogram = new Uint32Array(HISTOGRAM_TOP + 1)
  const weights = GRADE_BANDS.map(() => 0)
  const weightedChroma = GRADE_BANDS.map(() => 0)
  let [count, chromaSum, colorful, skin, black, white] = [0, 0, 0, 0, 0, 0]
  for (let at = 0; at + 3 < rgba.length; at += 4) {
    const [r = 0, g = 0, b = 0, alpha = 0] = rgba.subarray(at, at + 4)
    if (alpha < 128) continue
    const [lightness, greenRed, blueYellow] = oklabFromSrgb(r / 255, g / 255, b / 255)
    const chroma = Math.hypot(greenRed, blueYellow)
    count += 1
    const bin = Math.min(HISTOGRAM_TOP, Math.max(0, Math.round(lightness * HISTOGRAM_TOP)))
    histogram[bin] = (histogram[bin] ?? 0) + 1
    if (lightness <= 0.02) black += 1
    else if (lightness >= 0.98) white += 1
    chromaSum += chroma
    if (chroma < COLORFUL_CHROMA) continue

    colorful += 1
    const hue = ((Math.atan2(blueYellow, greenRed) * 180) / Math.PI + 360) % 360
    for (const [band, weight] of bandWeights(hue).entries()) {
      weights[band]! += weight
      weightedChroma[band]! += weight * chroma
    }
    if (looksLikeSkin(hue, chroma, lightness)) skin += 1
  }
  const share = (part: number, whole = count) => (whole > 0 ? part / whole : 0)
  const percentile = (part: number) => lightnessBelow(histogram, part * count)
  return {
    tone: count > 0 ? [percentile(0.02), percentile(0.5), percentile(0.98)] : [0, 0.5, 1],
    chroma: share(chromaSum),
    bands: weights.map((weight) => share(weight, colorful)),
    bandChroma: weightedChroma.map((sum, band) => share(sum, weights[band])),
    colorful: share(colorful),
    skin: share(skin),
    clipped: [share(black), share(white)],
  }
}

/** Channels from 0 to 1. */
export function oklabFromSrgb(r: number, g: number, b: number): [lightness: number, a: number, b: number] {
  return oklab({ r: r * 255, g: g * 255, b: b * 255 })
}

/** A hue in degrees belongs to the two bands on either side of it, the more the nearer their centre is. */
export function bandWeights(hue: number): number[] {
  const centreOf = (band: number) => GRADE_BAND_HUES.at(band % GRADE_BAND_HUES.length) ?? 0
  return GRADE_BAND_HUES.map((centre, band) => {
    const distance = ((hue - centre + 540) % 360) - 180
    const width = distance >= 0 ? centreOf(band + 1) - centre : centre - centreOf(band - 1)
    return Math.max(0, 1 - Math.abs(distance) / ((width + 360) % 360))
  })
}

function looksLikeSkin(hue: number, chroma: number, lightness: number): boolean {
  return hue >= 25 && hue <= 80 && chroma <= 0.15 && lightness >= 0.45 && lightness <= 0.88
}

function lightnessBelow(histogram: Uint32Array, wanted: number): number {
  let counted = 0
  const bin = histogram.findIndex((pixels) => (counted += pixels) >= wanted)
  return bin < 0 ? 1 : bin / HISTOGRAM_TOP
}

/** Bands with less are not worth a word. */
const BAND_MIN_SHARE = 0.02

/** The measurements as a model reads them. */
export function describeGradeStats(stats: GradeStats): string {
  const [dark, middle, bright] = stats.tone.map((tone) => tone.toFixed(2))
  const [black, white] = stats.clipped
  return [
    `Lightness (0 black, 1 white): darkest 2% at ${dark}, median ${middle}, brightest 2% at ${bright}.`,
    `Mean colourfulness (OKLab chroma): ${stats.chroma.toFixed(3)}; ${percent(stats.colorful)} of the pixels have a clear colour.`,
    describeBands(stats),
    `Likely skin (a rough lightness and hue range that also catches wood or sand): about ${percent(stats.skin)} of the picture.`,
    `Already clipped: ${percent(black)} pure black, ${percent(white)} pure white.`,
  ].join('\n')
}

function describeBands({ bands, bandChroma }: GradeStats): string {
  const present = GRADE_BANDS.map((name, band) => ({
    name,
    share: bands[band] ?? 0,
    chroma: bandChroma[band] ?? 0,
  }))
    .filter(({ share }) => share >= BAND_MIN_SHARE)
    .toSorted((one, other) => other.share - one.share)
    .map(({ name, share, chroma }) => `${name} ${percent(share)} (chroma ${chroma.toFixed(3)})`)
  if (present.length === 0) return 'The photo is nearly colourless.'
  return `Those colourful pixels by colour, with each colour's mean chroma: ${present.join(', ')}.`
}

function percent(share: number): string {
  return `${Math.round(share * 100)}%`
}
