import { computed, shallowRef } from 'vue'

export type ArrivingFiles = ReturnType<typeof createArrivingFiles>

/** Files that are still being saved: what they were chosen for isn't ordered without them. */
export function createArrivingFiles() {
  const underway = shallowRef<readonly Promise<boolean>[]>([])

  return {
    isAwaited: computed(() => underway.value.length > 0),
    /** Whoever asked for the files may have left the screen by the time that `take` gets their names. */
    add(saving: Promise<string[]>, count: number, take: (fileNames: string[]) => void | Promise<void>): void {
      const arrival = saving.then(async (fileNames) => {
        await take(fileNames)
        return fileNames.length === count
      })
      underway.value = [...underway.value, arrival]
      void arrival.finally(() => (underway.value = underway.value.filter((other) => other !== arrival)))
    },
    /** False when one of them couldn't be kept: its notice tells which. */
    arrived: async (): Promise<boolean> => (await Promise.all(underway.value)).every(Boolean),
  }
}

/** A form that waits while its page is left: it knows by itself how many files are still being saved for it. */
export async function awaitFiles(
  form: { arriving: number },
  saving: Promise<string[]>,
  take: (fileNames: string[]) => void,
): Promise<void> {
  form.arriving += 1
  try {
    take(await saving)
  } finally {
    form.arriving -= 1
  }
}

/** The list with those that have arrived, as far as there is room. */
export function withArrived(fileNames: readonly string[], arrived: readonly string[], max: number): string[] {
  return [...new Set([...fileNames, ...arrived])].slice(0, Math.max(max, fileNames.length))
}
