/*
 * Keeps the list of a prompt's own reference images within the room that the caller reports. Names
 * of saved images join the list at once, without duplicates. Files are cut to the free places
 * before saving, then handed to `arriving` with their count and with addReferences, which checks
 * the room again.
 */
import type { Ref } from 'vue'
import type { ArrivingFiles } from '#interface/media/arriving-files.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { useUploads } from '#interface/media/use-uploads.ts'

/** The images that the user adds to a prompt. More than fit are never added, but those that are there stay. */
export function useOwnReferences(room: () => number, references: Ref<string[]>, arriving: ArrivingFiles) {
  const { saveReferenceUpload } = useMediaFiles()
  const { saveAll } = useUploads()

  function addReferences(fileNames: readonly string[]): void {
    const added = fileNames.filter(
      (name, index) => !references.value.includes(name) && fileNames.indexOf(name) === index,
    )
    // With room for 2 and 3 images there, 2 - 3 = -1 becomes 0. Without that, slice(0, -1) would
    // let all but the last through.
    const free = Math.max(0, room() - references.value.length)
    references.value = [...references.value, ...added.slice(0, free)]
  }

  function uploadReferences(files: readonly File[]): void {
    const free = Math.max(0, room() - references.value.length)
    const taken = files.slice(0, free)
    awaitReferences(saveReferences(taken), taken.length)
  }

  async function saveReferences(files: readonly File[]): Promise<string[]> {
    const saved = await saveAll(files, saveReferenceUpload)
    return saved.map(({ fileName }) => fileName)
  }

  function awaitReferences(saving: Promise<string[]>, count: number): void {
    arriving.add(saving, count, addReferences)
  }

  return { references, arriving, addReferences, uploadReferences, awaitReferences }
}
