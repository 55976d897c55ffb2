import sharp from 'sharp'
import { writeClipboardPng } from '#desktop/clipboard.ts'
import { MAX_INPUT_PIXELS } from './encode-for-library.ts'

/** Puts an image on the clipboard as it is seen: upright, as PNG. */
export async function copyImageFileToClipboard(path: string): Promise<void> {
  const png = await sharp(path, { limitInputPixels: MAX_INPUT_PIXELS }).autoOrient().png().toBuffer()
  await writeClipboardPng(png)
}
