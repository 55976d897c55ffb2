import sharp from 'sharp'

export interface ProductCutout {
  /** As a data address. */
  url: string
  /** Without its backdrop; otherwise it is the photo as it came. */
  isCutOut: boolean
}

const SIDE = 480
/** How much a plain backdrop may differ from itself, as the sum of three channels. */
const TOLERANCE = 60
const MIN_PLAIN_EDGE = 0.9

const MOST_KNOWN = 6
const known = new Map<string, Promise<ProductCutout>>()

/** Takes the product out of a photo with a plain backdrop. All pictures of a brand show the same few. */
export function cutOutProduct(photo: string): Promise<ProductCutout> {
  const cutout = known.get(photo) ?? cutOut(photo)
  known.delete(photo)
  known.set(photo, cutout)
  for (const oldest of [...known.keys()].slice(0, -MOST_KNOWN)) known.delete(oldest)
  return cutout
}

/** Somebody who stands there: the backdrop also shows between arms and legs. */
export function cutOutFigure(photo: string): Promise<ProductCutout> {
  return cutOut(photo, true)
}

async function cutOut(photo: string, hasGaps = false): Promise<ProductCutout> {
  const bytes = Buffer.from(photo.slice(photo.indexOf(',') + 1), 'base64')
  const { data, info } = await sharp(bytes)
    .rotate()
    .resize(SIDE, SIDE, { fit: 'inside' })
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const { width, height } = info
  const edge = edgeOf(width, height)
  const backdrop = [0, 1, 2].map((channel) => median(edge.map((at) => data[at * 4 + channel] ?? 0)))
  const isBackdrop = (at: number) =>
    data[at * 4 + 3] === 0 ||
    backdrop.reduce((sum, value, channel) => sum + Math.abs(value - (data[at * 4 + channel] ?? 0)), 0) <
      TOLERANCE
  const outside = edge.filter(isBackdrop)
  if (outside.length < edge.length * MIN_PLAIN_EDGE) return { url: photo, isCutOut: false }

  // From the edge inwards, so that a white label on a white backdrop stays.
  const seen = new Uint8Array(width * height)
  for (const at of outside) seen[at] = 1
  for (let at = outside.pop(); at !== undefined; at = outside.pop()) {
    data[at * 4 + 3] = 0
    const column = at % width
    const neighbours = [at - width, at + width, column > 0 ? at - 1 : -1, column < width - 1 ? at + 1 : -1]
    for (const next of neighbours) {
      if (next < 0 || next >= seen.length || seen[next] || !isBackdrop(next)) continue
      seen[next] = 1
      outside.push(next)
    }
  }
  if (hasGaps) {
    for (const at of seen.keys()) {
      if (seen[at] || !isBackdrop(at)) continue
      seen[at] = 1
      data[at * 4 + 3] = 0
    }
  }
  if (!seen.includes(0)) return { url: photo, isCutOut: false }
  // The last pixel before the backdrop has half of its colour.
  for (let at = width; at < seen.length - width; at += 1) {
    if ([at - 1, at + 1, at - width, at + width].some((next) => seen[next])) data[at * 4 + 3] = 0
  }
  const png = await sharp(data, { raw: { width, height, channels: 4 } })
    .trim({ background: { r: 0, g: 0, b: 0, alpha: 0 }, threshold: 1 })
    .png()
    .toBuffer()
  return { url: `data:image/png;base64,${png.toString('base64')}`, isCutOut: true }
}

function edgeOf(width: number, height: number): number[] {
  const rows = Array.from({ length: height }, (_, row) => [row * width, row * width + width - 1])
  const columns = Array.from({ length: width }, (_, column) => [column, (height - 1) * width + column])
  return [...rows, ...columns].flat()
}

function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
}
