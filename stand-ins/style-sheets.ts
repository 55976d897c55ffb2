/*
 * Draws a square sheet of up to four quadrants, as the lines of a prompt ask for them. The
 * dominant colour of each source is measured first, and the order of the sources decides what it
 * is used for: ground, form, then accent. Each quadrant is then made as a picture of its own,
 * either a crop of the first source or a simple SVG drawing, and all are placed on one background
 * that shows through as the gutter.
 */
import sharp from 'sharp'

/** The quadrants that a prompt asks for, by their place in the sheet. */
const QUADRANT = /^(Top|Bottom)-(left|right) quadrant, ([^:]+):/gm

export function asksForStyleSheet(prompt: string): boolean {
  // QUADRANT has the global flag, so test() would remember its place between calls. search()
  // starts from the beginning each time.
  return /\ba 2x2 style sheet\b/.test(prompt) && prompt.search(QUADRANT) !== -1
}

/** A sheet in the colours of its sources: the surface is a close-up of one, the rest is drawn. */
export async function drawStyleSheet(
  prompt: string,
  sources: readonly Buffer[],
  side: number,
): Promise<Buffer> {
  // A side of 1024 gives a gutter of 16 and quadrants of 504, the second ones starting at 520.
  const gutter = Math.round(side / 64)
  const size = Math.round((side - gutter) / 2)
  const tones = await Promise.all(sources.map(dominantTone))
  // A quadrant that the prompt leaves out stays bare background. The close-up uses the first
  // source, whatever the number of sources.
  const quadrants = [...prompt.matchAll(QUADRANT)].map(async ([, row, column, subject = '']) => ({
    input: await drawQuadrant(subject, { size, tones, source: sources[0] }),
    left: column === 'left' ? 0 : size + gutter,
    top: row === 'Top' ? 0 : size + gutter,
  }))
  return sharp({ create: { width: side, height: side, channels: 3, background: '#f2f0ea' } })
    .composite(await Promise.all(quadrants))
    .png({ compressionLevel: 1 })
    .toBuffer()
}

async function dominantTone(image: Buffer): Promise<string> {
  const { dominant } = await sharp(image).stats()
  return `rgb(${dominant.r},${dominant.g},${dominant.b})`
}

interface Material {
  size: number
  tones: readonly string[]
  source: Buffer | undefined
}

async function drawQuadrant(subject: string, { size, tones, source }: Material): Promise<Buffer> {
  // Without a source, a surface falls through to the drawing below, matches no name there, and
  // becomes plain ground with light on it.
  if (subject.startsWith('surface') && source) return closeUp(source, size)
  // With a single source only the ground comes from it, and form and accent keep these defaults. A
  // fourth tone has no use.
  const [ground = '#cdbfae', form = '#7d8f8a', accent = '#b8674a'] = tones
  const shapes = DRAWINGS.find(({ name }) => subject.startsWith(name))?.shapes(form, accent) ?? ''
  // The viewBox makes every coordinate in DRAWINGS a percentage of the quadrant, whatever its size
  // in pixels.
  return sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 100 100">
        <radialGradient id="light" cx=".3" cy=".25"><stop stop-color="#fff" stop-opacity=".6"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient>
        <path fill="${ground}" d="M0 0h100v100H0z"/><path fill="url(#light)" d="M0 0h100v100H0z"/>${shapes}
      </svg>`,
    ),
  )
    .png()
    .toBuffer()
}

const GRAIN = 200

/** Where the picture shows most, and with the grain that a close-up has. */
async function closeUp(image: Buffer, size: number): Promise<Buffer> {
  // Written out to a buffer because a sharp pipeline keeps one resize, and the crop below needs a
  // second.
  const near = await sharp(image)
    .resize({ width: size * 3, height: size * 3, fit: 'cover' })
    .png()
    .toBuffer()
  // Noise takes long to make, so a small piece of it is repeated.
  const grain = `<svg xmlns="http://www.w3.org/2000/svg" width="${GRAIN}" height="${GRAIN}">
    <filter id="grain" x="0" y="0" width="1" height="1"><feTurbulence type="fractalNoise" baseFrequency=".06 .4" numOctaves="3" stitchTiles="stitch"/><feColorMatrix type="saturate" values="0"/></filter>
    <rect width="100%" height="100%" filter="url(#grain)" opacity=".55"/></svg>`
  // Without withoutReduction the enlarged picture would just be shrunk again. So it is cropped
  // instead, to a ninth of its area, where the detail is richest.
  return sharp(near)
    .resize({
      width: size,
      height: size,
      fit: 'cover',
      position: sharp.strategy.entropy,
      withoutReduction: true,
    })
    .composite([{ input: Buffer.from(grain), blend: 'soft-light', tile: true }])
    .png()
    .toBuffer()
}

const SHADOW = 'fill="#000" opacity=".22"'

const DRAWINGS: { name: string; shapes: (form: string, accent: string) => string }[] = [
  {
    name: 'palette',
    // The ground keeps the left 58 percent, form takes about 27 and accent about 15, so the three
    // tones show in falling shares.
    shapes: (form, accent) =>
      `<path fill="${form}" d="M58 0h42v64H58z"/><path fill="${accent}" d="M58 64h42v36H58z"/>`,
  },
  {
    name: 'light and form',
    // The ball is drawn twice, the second time with the gradient of the ground, which is fitted to
    // each shape and so gives the ball a highlight of its own.
    shapes: (form, accent) =>
      `<ellipse cx="46" cy="75" rx="30" ry="5" ${SHADOW}/><circle cx="32" cy="58" r="17" fill="${form}"/><circle cx="32" cy="58" r="17" fill="url(#light)"/>
       <path fill="${accent}" d="M54 48h24v27H54z"/><path ${SHADOW} d="M70 48h8v27h-8z"/><path fill="#fff" opacity=".75" d="M14 84c14-12 24 4 38-4s24-4 34 4v10H14z"/>`,
  },
  {
    name: 'specimen',
    shapes: (form, accent) =>
      `<ellipse cx="54" cy="82" rx="26" ry="5" ${SHADOW}/><path fill="${form}" d="M36 40h28l6 42H30z"/><path fill="none" stroke="${accent}" stroke-width="4" d="M38 40c0-24 24-24 24 0"/>`,
  },
  {
    name: 'framing',
    shapes: (form, accent) =>
      `<path fill="${form}" d="M0 62h34v38H0z"/><path fill="${accent}" d="M40 74h16v26H40z"/><circle cx="68" cy="92" r="8" fill="${form}"/>`,
  },
]
