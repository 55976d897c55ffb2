import { deleteMediaFile } from './media-files.ts'
import { deleteSvgMaster, resolveMediaFilePath } from './media-folder.ts'
import type { Failure } from './failure.ts'
import { recolouringTurns } from './logo-recolouring.ts'
import { deleteImageThumbnailsForPath } from './thumbnail-cache.ts'

/** A file with everything that was made from it. A recolouring under way would write a deleted logo again. */
export function deleteFromLibrary(fileName: string): Promise<{ ok: true } | Failure> {
  return recolouringTurns.run(() => deleteWithTraces(fileName))
}

/** Thumbnails and master are found through the file, so it goes last. */
async function deleteWithTraces(fileName: string): Promise<{ ok: true } | Failure> {
  const path = await resolveMediaFilePath(fileName)
  if (path.ok) await deleteImageThumbnailsForPath(path.fullPath)
  await deleteSvgMaster(fileName)
  return deleteMediaFile(fileName)
}
