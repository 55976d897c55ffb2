/*
 * Gathers the file names that a book refers to and asks the bridge about all of them at once.
 */
import { optionalBridge } from '#interface/bridge.ts'
import { fileOfRef } from '#shared/brandbook/brandbook-state.ts'
import type { BookPictures } from './slot-pictures.ts'

/** The files of a book that are no longer in the output folder. */
export async function findDeletedPictures({
  images,
  state,
  patternShots = [],
}: BookPictures): Promise<ReadonlySet<string>> {
  const references = [
    ...Object.values(state?.images ?? {}).flat(),
    ...Object.values(state?.layout?.slots ?? {}),
    ...(state?.layout?.gallery ?? []),
  ]
  const names = [...images, ...patternShots].map(({ fileName }) => fileName)
  const deleted = new Set([...names, ...references.map(fileOfRef)].filter((name) => name !== null))
  await Promise.all(
    [...deleted].map(async (name) => {
      const answer = await optionalBridge.mediaFileExists?.(name).catch(() => null)
      // Every name starts out as deleted, and only a clear `exists: false` keeps it there. A
      // missing bridge or a failed call counts as a file that still exists.
      if (answer?.exists !== false) deleted.delete(name)
    }),
  )
  return deleted
}
