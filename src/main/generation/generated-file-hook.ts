/** `local` marks the results of on-device jobs. */
export type GeneratedFileHook = (generationId: string, fileName: string, local: boolean) => void

let hook: GeneratedFileHook | null = null

/** What happens to every new generated file, such as its upload; handed in by the start-up code. */
export function setGeneratedFileHook(given: GeneratedFileHook): void {
  hook = given
}

/** Whatever goes wrong in it, the file is there and its generation has succeeded. */
export function notifyGeneratedFile(generationId: string, fileName: string, local = false): void {
  try {
    hook?.(generationId, fileName, local)
  } catch (error) {
    console.error('[generated-file-hook]', error)
  }
}
