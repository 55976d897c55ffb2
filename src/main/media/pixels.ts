import sharp from 'sharp'
import { PICTURE_INPUT } from './encode-for-library.ts'

export interface Pixels {
  /** Red, green, blue and alpha of each pixel, row by row. */
  data: Buffer
  width: number
  height: number
}

/** The image upright and in eight bits a channel, whatever it is stored as. Takes a path or the file's bytes. */
export async function readPixels(image: string | Uint8Array): Promise<Pixels> {
  const { data, info } = await sharp(image, PICTURE_INPUT)
    .autoOrient()
    .toColourspace('srgb')
    .ensureAlpha()
    .raw({ depth: 'uchar' })
    .toBuffer({ resolveWithObject: true })
  return { data, width: info.width, height: info.height }
}
