import { reactive } from 'vue'
import { hexToRgb, relativeLuminance, rgbLuminance } from '#shared/colors.ts'

/** A mid grey, for logos that vanish on both white and black. */
export const NEUTRAL_GROUND = '#8c8c8c'

const BINS = 32
const GROUND_SAMPLE_SIDE = 128
const OPAQUE_ALPHA = 128
const OPAQUE_SHARE = 0.97
const VISIBLE_CONTRAST = 2
/** A ground further down the list must be clearly better. */
const MIN_ADVANTAGE = 0.03

/** What an image needs behind it to be seen. */
export interface ImageGround {
  ground: 'light' | 'dark'
  /** It fills its frame, so nothing behind it shows. */
  opaque: boolean
  luma: number[] | null
}

const UNKNOWN_GROUND: ImageGround = { ground: 'light', opaque: false, luma: null }

const analysed = reactive(new Map<string, ImageGround | 'pending'>())

/** Null while the image is looked at; what shows the answer is drawn again when it is there. */
export function logoGroundFor(address: string): ImageGround | null {
  if (!address) return null
  const known = analysed.get(address)
  if (known === undefined) void analyse(address)
  return known === undefined || known === 'pending' ? null : known
}

async function analyse(address: string): Promise<void> {
  analysed.set(address, 'pending')
  const pixels = await samplePixels(address).catch(() => null)
  analysed.set(address, pixels ? imageGround(pixels) : UNKNOWN_GROUND)
}

async function samplePixels(address: string): Promise<Uint8ClampedArray> {
  const image = new Image()
  image.src = address
  await image.decode()
  const scale = GROUND_SAMPLE_SIDE / (Math.max(image.naturalWidth, image.naturalHeight) || GROUND_SAMPLE_SIDE)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('No canvas')
  context.drawImage(image, 0, 0, canvas.width, canvas.height)
  return context.getImageData(0, 0, canvas.width, canvas.height).data
}

/** Of pixels with red, green, blue and alpha in turn. */
export function imageGround(pixels: Uint8ClampedArray): ImageGround {
  const luma = luminanceHistogram(pixels)
  if (!luma) return UNKNOWN_GROUND
  let opaquePixels = 0
  for (let alpha = 3; alpha < pixels.length; alpha += 4) if (pixels[alpha]! >= OPAQUE_ALPHA) opaquePixels += 1
  const opaque = opaquePixels / (pixels.length / 4) > OPAQUE_SHARE
  return { ground: !opaque && needsDarkGround(luma) ? 'dark' : 'light', opaque, luma }
}

/** How the visible pixels spread from black to white; null when there are none. */
export function luminanceHistogram(pixels: Uint8ClampedArray): number[] | null {
  const bins = Array.from({ length: BINS }, () => 0)
  let counted = 0
  for (let index = 0; index < pixels.length; index += 4) {
    if (pixels[index + 3]! < OPAQUE_ALPHA) continue
    const luminance = rgbLuminance({ r: pixels[index]!, g: pixels[index + 1]!, b: pixels[index + 2]! })
    bins[Math.min(BINS - 1, Math.floor(luminance * BINS))]! += 1
    counted += 1
  }
  return counted > 0 ? bins.map((count) => count / counted) : null
}

/** The ground on which most of an image can be seen; between equals the first. */
export function bestGroundColor(histogram: number[] | null, candidates: readonly string[]): string {
  const [first = '#ffffff', ...others] = candidates
  if (!histogram) return first
  let best = { color: first, share: visibleShare(histogram, first) }
  for (const color of others) {
    const share = visibleShare(histogram, color)
    if (share > best.share + MIN_ADVANTAGE) best = { color, share }
  }
  return best.color
}

function visibleShare(histogram: number[], ground: string): number {
  const luminance = hexToRgb(ground) ? relativeLuminance(ground) : 1
  return histogram.reduce((sum, share, bin) => {
    const own = (bin + 0.5) / BINS
    const contrast = (Math.max(own, luminance) + 0.05) / (Math.min(own, luminance) + 0.05)
    return contrast >= VISIBLE_CONTRAST ? sum + share : sum
  }, 0)
}

export function needsDarkGround(histogram: number[] | null): boolean {
  return bestGroundColor(histogram, ['#ffffff', '#111111', NEUTRAL_GROUND]) === '#111111'
}

export function isDarkColor(hex: string): boolean {
  return hexToRgb(hex) !== null && relativeLuminance(hex) < 0.18
}
