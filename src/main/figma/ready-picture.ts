import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { resolveMediaFilePath } from '#main/media/media-folder.ts'
import { readImageHeader, openFitted } from '#main/media/open-image.ts'

/** Enough for a photo in a post. Figma takes at most 4,096. */
export const PHOTO_LONG_EDGE = 2560

export interface ReadyPicture {
  data: Uint8Array
  /** By which Figma knows the picture. */
  hash: Buffer
  width: number
  height: number
}

/** A picture as Figma takes it: upright, no larger than needed, PNG where it may be transparent, else JPEG. */
export async function figmaReady(bytes: Uint8Array, longEdge = PHOTO_LONG_EDGE): Promise<ReadyPicture> {
  const { hasAlpha } = await readImageHeader(bytes)
  const size = { width: longEdge, height: longEdge, fit: 'inside', withoutEnlargement: true } as const
  // A damaged photo that still shows something is better than a hole in the layout.
  const picture = await openFitted(bytes, size, { failOn: 'none' })
  const encoded = hasAlpha ? picture.png() : picture.jpeg({ quality: 90 })
  const { data, info } = await encoded.toBuffer({ resolveWithObject: true })
  return { data, hash: pictureHash(data), width: info.width, height: info.height }
}

export function pictureHash(bytes: Uint8Array): Buffer {
  return createHash('sha1').update(bytes).digest()
}

/** Null for one that was deleted or can't be read: everything else is exported without it. */
export async function libraryPicture(file: string, longEdge?: number): Promise<ReadyPicture | null> {
  const path = await resolveMediaFilePath(file)
  if (!path.ok) return null
  return readFile(path.fullPath)
    .then((bytes) => figmaReady(bytes, longEdge))
    .catch(() => null)
}
