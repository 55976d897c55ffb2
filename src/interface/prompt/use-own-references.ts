import type { Ref } from 'vue'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { useUploads } from '#interface/media/use-uploads.ts'

/** The images that the user adds to a prompt. More than fit are never added, but those that are there stay. */
export function useOwnReferences(room: () => number, references: Ref<string[]>) {
  const { saveReferenceUpload } = useMediaFiles()
  const { saveAll } = useUploads()

  function addReferences(fileNames: readonly string[]): void {
    const added = fileNames.filter(
      (name, index) => !references.value.includes(name) && fileNames.indexOf(name) === index,
    )
    const free = Math.max(0, room() - references.value.length)
    references.value = [...references.value, ...added.slice(0, free)]
  }

  async function uploadReferences(files: readonly File[]): Promise<void> {
    const free = Math.max(0, room() - references.value.length)
    const saved = await saveAll(files.slice(0, free), saveReferenceUpload)
    addReferences(saved.map(({ fileName }) => fileName))
  }

  return { references, addReferences, uploadReferences }
}
