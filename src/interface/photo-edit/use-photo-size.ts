import { type ShallowRef, shallowRef, watch } from 'vue'
import { bridge } from '#interface/bridge.ts'

/** Width and height of a media file in pixels. Null until they are known. */
export function usePhotoSize(fileName: () => string): ShallowRef<{ width: number; height: number } | null> {
  const size = shallowRef<{ width: number; height: number } | null>(null)
  watch(
    fileName,
    async (name) => {
      const answer = await bridge.mediaImageInfo(name).catch(() => null)
      if (fileName() !== name) return
      const { width, height } = answer?.ok ? answer : {}
      size.value = width && height ? { width, height } : null
    },
    { immediate: true },
  )
  return size
}
