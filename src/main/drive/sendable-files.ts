import { basename } from 'node:path'
import { findFinishedImage, type FinishedImage } from '#main/generation/finished-images.ts'
import { findMediaFile } from '#main/media/media-folder.ts'
import { LONGEST_FILE_NAME } from '#main/media/media-names.ts'
import { driveCategoryForFileName } from '#shared/drive/drive-sync.ts'
import { isBrandLogoFileName } from '#shared/generation/generation-rules.ts'

export function isMediaFile(fileName: string): boolean {
  const found = findMediaFile(fileName)
  return found.ok && found.fullPath !== null
}

/** The picture behind a file that may be sent; null for everything that wasn't made here. */
export function eligibleRef(fileName: string): FinishedImage | null {
  if (!driveCategoryForFileName(fileName)) return null
  return findFinishedImage(fileName) ?? findFinishedImage(recordedName(fileName))
}

/** A logo is known by its picture, not by the drawing beside it. */
export function recordedName(fileName: string): string {
  const isDrawing = isBrandLogoFileName(fileName) && /\.svg$/i.test(fileName)
  return isDrawing ? `${fileName.slice(0, -4)}.jpg` : fileName
}

export function isPlainBasename(name: unknown): name is string {
  return (
    typeof name === 'string' &&
    name.length >= 1 &&
    name.length <= LONGEST_FILE_NAME &&
    name === basename(name) &&
    !name.includes('\\') &&
    !name.startsWith('.')
  )
}

/** In the library, where its record learned of it. What was moved elsewhere may come back. */
export function isDeletedPicture(fileName: string): boolean {
  return !isMediaFile(fileName) && !eligibleRef(fileName)
}
