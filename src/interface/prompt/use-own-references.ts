import type { Ref, ShallowRef } from 'vue'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { useUploads } from '#interface/media/use-uploads.ts'

/** The images that the user adds to a prompt. More than fit are never added, but those that are there stay. */
export function useOwnReferences(
  room: () => number,
  references: Ref<string[]>,
  arriving: ShallowRef<readonly Promise<boolean>[]>,
) {
  const { saveReferenceUpload } = useMediaFiles()
  const { saveAll } = useUploads()

  function addReferences(fileNames: readonly string[]): void {
    const added = fileNames.filter(
      (name, index) => !references.value.includes(name) && fileNames.indexOf(name) === index,
    )
    const free = Math.max(0, room() - references.value.length)
    references.value = [...references.value, ...added.slice(0, free)]
  }

  function uploadReferences(files: readonly File[]): void {
    const free = Math.max(0, room() - references.value.length)
    awaitReferences(saveReferences(files.slice(0, free)))
  }

  async function saveReferences(files: readonly File[]): Promise<boolean> {
    const saved = await saveAll(files, saveReferenceUpload)
    addReferences(saved.map(({ fileName }) => fileName))
    return saved.length === files.length
  }

  /** Nothing is ordered until they are there. */
  function awaitReferences(saving: Promise<boolean>): void {
    arriving.value = [...arriving.value, saving]
    void saving.finally(() => (arriving.value = arriving.value.filter((other) => other !== saving)))
  }

  /** False when one of them couldn't be kept: its notice tells which. */
  async function referencesArrived(): Promise<boolean> {
    return (await Promise.all(arriving.value)).every(Boolean)
  }

  return { references, arriving, addReferences, uploadReferences, awaitReferences, referencesArrived }
}
