import { shallowRef, watch } from 'vue'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import type { Brand } from '#shared/brands/brands.ts'

type Logo = Pick<Brand, 'logoFileName' | 'logoSvgFileName'>

/**
 * A logo that was chosen from the computer, and becomes the brand's with the next save. Its file is brought in at once:
 * when the window closes, there is no time for that.
 */
export function useChosenLogo() {
  const { saveLogoUpload } = useMediaFiles()
  const file = shallowRef<File | null>(null)
  let upload: ReturnType<typeof saveLogoUpload> | null = null
  let arrived: Logo | null = null

  watch(
    file,
    (chosen) => {
      arrived = null
      upload = chosen && bringIn(chosen)
    },
    { flush: 'sync' },
  )

  function bringIn(chosen: File) {
    const answering = saveLogoUpload(chosen)
    void noteArrival(chosen, answering)
    return answering
  }

  async function noteArrival(chosen: File, answering: ReturnType<typeof saveLogoUpload>): Promise<void> {
    // Of a failure whoever saves hears.
    const answer = await answering.catch(() => null)
    if (!answer?.ok || file.value !== chosen) return
    arrived = { logoFileName: answer.fileName, logoSvgFileName: answer.logoSvgFileName ?? null }
  }

  return {
    file,
    /** Null until its file has been brought in. */
    arrived: () => arrived,
    /** Waits for the file. What has failed is tried again the next time. */
    async finish(chosen: File) {
      const answering = upload ?? bringIn(chosen)
      upload = null
      return answering
    },
  }
}
