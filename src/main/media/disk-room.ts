import { statfs } from 'node:fs/promises'
import { MAX_MEDIA_FILE_BYTES } from './encode-for-library.ts'

/** Whether a folder's disk has room for that many pictures of the largest size. */
export async function hasRoomFor(pictures: number, folder: string): Promise<boolean> {
  const { blocks, bavail, bsize } = await statfs(folder)
  // Some network drives don't tell.
  return blocks === 0 || bavail * bsize >= pictures * MAX_MEDIA_FILE_BYTES
}
