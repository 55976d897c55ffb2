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
    const taken = files.slice(0, free)
    awaitReferences(saveReferences(taken), taken.length)
  }

  async function saveReferences(files: readonly File[]): Promise<string[]> {
    const saved = await saveAll(files, saveReferenceUpload)
    return saved.map(({ fileName }) => fileName)
  }

  /** Nothing is ordered until they are there. Whoever takes them in may have left the screen by then. */
  function awaitReferences(saving: Promise<string[]>, count: number): void {
    const arrival = saving.then((fileNames) => {
      addReferences(fileNames)
      return fileNames.length === count
    })
    arriving.value = [...arriving.value, arrival]
    void arrival.finally(() => (arriving.value = arriving.value.filter((other) => other !== arrival)))
  }

  /** False when one of them couldn't be kept: its notice tells which. */
  async function referencesArrived(): Promise<boolean> {
    return (await Promise.all(arriving.value)).every(Boolean)
  }

  return { references, arriving, addReferences, uploadReferences, awaitReferences, referencesArrived }
}
