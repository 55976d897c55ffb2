import sharp from 'sharp'
import { MAX_INPUT_PIXELS, parserOptions } from './encode-for-library.ts'

/** Whether the file is there to its end: half a picture has a fine header. */
export async function isWholeImage(image: Buffer): Promise<boolean> {
  if (endsAsItShould(image)) return true
  // Some programs leave something behind the end. Then only the pixels can tell.
  return sharp(image, { ...parserOptions(image), limitInputPixels: MAX_INPUT_PIXELS, failOn: 'truncated' })
    .stats()
    .then(
      () => true,
      () => false,
    )
}

function endsAsItShould(image: Buffer): boolean {
  const start = image.toString('latin1', 0, 12)
  const end = image.toString('latin1', image.length - 8)
  if (start.startsWith('\x89PNG')) return end.startsWith('IEND')
  if (start.startsWith('\xff\xd8')) return end.endsWith('\xff\xd9')
  return /^RIFF....WEBP/s.test(start) && image.length >= image.readUInt32LE(4) + 8
}
