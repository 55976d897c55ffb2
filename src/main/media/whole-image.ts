import sharp from 'sharp'
import { PICTURE_INPUT } from './encode-for-library.ts'

/** Whether the file is there to its end: half a picture has a fine header. */
export async function isWholeImage(image: Buffer): Promise<boolean> {
  if (endsAsItShould(image)) return true
  if (isMarkup(image)) return isWholeDrawing(image.toString('latin1'))
  // Some programs leave something behind the end. Then only the pixels can tell.
  return sharp(image, { ...PICTURE_INPUT, failOn: 'truncated' })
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

/** To draw it could take minutes, or fail for reasons of the computer. Behind its end only remarks may stand. */
function isWholeDrawing(svg: string): boolean {
  let text = svg.trimEnd()
  while (text.endsWith('-->')) text = text.slice(0, text.lastIndexOf('<!--')).trimEnd()
  return /<\/(?:[\w-]+:)?svg\s*>$/.test(text.slice(-100))
}

function endsAsItShould(image: Buffer): boolean {
  const start = image.toString('latin1', 0, 12)
  const end = image.toString('latin1', image.length - 8)
  if (start.startsWith('\x89PNG')) return end.startsWith('IEND')
  if (start.startsWith('\xff\xd8')) return end.endsWith('\xff\xd9')
  return /^RIFF....WEBP/s.test(start) && image.length >= image.readUInt32LE(4) + 8
}
