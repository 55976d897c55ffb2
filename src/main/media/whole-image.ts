import sharp from 'sharp'
import { DRAWING_TOO_LONG, openDrawing } from './drawings.ts'
import { MAX_INPUT_PIXELS } from './encode-for-library.ts'

/** Enough to see that a drawing can be drawn. */
const GLANCE = { width: 64, height: 64, fit: 'inside' } as const

/** Whether the file is there to its end: half a picture has a fine header. */
export async function isWholeImage(image: Buffer): Promise<boolean> {
  if (endsAsItShould(image)) return true
  if (isMarkup(image)) return isWholeDrawing(image)
  // Some programs leave something behind the end. Then only the pixels can tell.
  return sharp(image, { limitInputPixels: MAX_INPUT_PIXELS, failOn: 'truncated' })
    .stats()
    .then(
      () => true,
      () => false,
    )
}

/** However much stands before the drawing itself. */
function isMarkup(image: Buffer): boolean {
  return image.toString('utf8', 0, 64).trimStart().startsWith('<')
}

/** One that takes too long was read to its end before it was drawn. */
function isWholeDrawing(svg: Buffer): Promise<boolean> {
  return openDrawing({ svg, size: GLANCE }).then(
    () => true,
    (error: unknown) => error instanceof Error && error.message === DRAWING_TOO_LONG,
  )
}

function endsAsItShould(image: Buffer): boolean {
  const start = image.toString('latin1', 0, 12)
  const end = image.toString('latin1', image.length - 8)
  if (start.startsWith('\x89PNG')) return end.startsWith('IEND')
  if (start.startsWith('\xff\xd8')) return end.endsWith('\xff\xd9')
  return /^RIFF....WEBP/s.test(start) && image.length >= image.readUInt32LE(4) + 8
}
