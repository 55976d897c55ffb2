/*
 * Rebuilds the thumbnail cache of the media folder in the background and logs how it went. The
 * module-wide flag admits one run at a time.
 */
import { getMediaDirectory } from './media-folder.ts'
import { rebuildImageThumbnailCacheForDirectory } from './thumbnail-cache.ts'

let rebuilding = false

/** Doesn't start another one while a rebuild is under way. Nobody waits for its end. */
export function startThumbnailCacheRebuild(): { started: boolean } {
  if (rebuilding) return { started: false }
  const folder = getMediaDirectory()
  // Set only after the folder is known: a throw above would otherwise leave the flag up.
  rebuilding = true
  void rebuild(folder).finally(() => {
    rebuilding = false
  })
  return { started: true }
}

async function rebuild(folder: string): Promise<void> {
  const result = await rebuildImageThumbnailCacheForDirectory(folder)
  if (!result.ok) return console.error('[thumbnail-cache] rebuild failed:', result.error)
  const { generated, total, failed } = result
  console.log(`[thumbnail-cache] rebuild complete: ${generated}/${total} generated, ${failed} failed`)
}
