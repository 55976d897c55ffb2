import { computed, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { LARGE_UPLOAD_WARN_BYTES } from '#shared/generation/generation-rules.ts'
import { optionalBridge } from '../bridge.ts'

/** Which of these library images are so large that a model takes long over them. */
export function useLargeMediaFiles(names: MaybeRefOrGetter<string[]>) {
  const sizes = ref<Record<string, number>>({})
  const large = computed(() => toValue(names).filter(isLarge))

  watch(() => toValue(names), askUnknownSizes, { immediate: true, deep: true })

  function isLarge(name: string): boolean {
    return (sizes.value[name] ?? 0) > LARGE_UPLOAD_WARN_BYTES
  }

  async function askUnknownSizes(all: string[]): Promise<void> {
    const unknown = all.filter((name) => !(name in sizes.value) && !/\.svg$/i.test(name))
    if (unknown.length === 0) return
    try {
      const answer = await optionalBridge.mediaFileSizes?.(unknown)
      Object.assign(sizes.value, answer?.sizes)
    } catch {
      // The note about large images is a courtesy: without sizes there is none.
    }
  }

  return { large, isLarge }
}
