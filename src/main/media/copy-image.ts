import { writeClipboardPng } from '#desktop/clipboard.ts'
import { transformImageOrThrow } from './image-transforms.ts'

/** Puts an image on the clipboard as it is seen: upright, as PNG. */
export async function copyImageFileToClipboard(path: string): Promise<void> {
  const { buffer } = await transformImageOrThrow({ kind: 'path', path }, { format: 'png', quality: 100 })
  await writeClipboardPng(buffer)
}
