import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { userDataPath } from '#desktop/app.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { sanitizeFileName } from '#main/media/media-names.ts'
import { failureSentence } from '#shared/failures.ts'

export function unsavedImagesFolder(): string {
  return join(userDataPath(), 'unsaved-images')
}

/** Saves a paid image that the library refused. Answers the reason, with the place where the image is now. */
export async function keepUnsavedImage(image: Uint8Array, name: string, reason: string): Promise<string> {
  try {
    const folder = unsavedImagesFolder()
    const path = join(folder, sanitizeFileName(name))
    await mkdir(folder, { recursive: true })
    await writeFileAtomic(path, image)
    return failureSentence('errors.picture.kept', { reason, path })
  } catch (error) {
    console.error('[unsaved-images]', error)
    return reason
  }
}
