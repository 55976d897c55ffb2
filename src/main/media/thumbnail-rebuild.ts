import { getMediaDirectory } from './media-folder.ts'
import { rebuildImageThumbnailCacheForDirectory } from './thumbnail-cache.ts'

let rebuilding = false

/** Answers false when a rebuild is under way already. Nobody waits for its end. */
export function startThumbnailCacheRebuild(): boolean {
  if (rebuilding) return false
  rebuilding = true
  void rebuild().finally(() => {
    rebuilding = false
  })
  return true
}

async function rebuild(): Promise<void> {
  const result = await rebuildImageThumbnailCacheForDirectory(getMediaDirectory())
  if (!result.ok) return console.error('[thumbnail-cache] rebuild failed:', result.error)
  const { generated, total, failed } = result
  console.log(`[thumbnail-cache] rebuild complete: ${generated}/${total} generated, ${failed} failed`)
}
