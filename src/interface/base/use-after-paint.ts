import { readonly, ref, watch } from 'vue'
import { picturesInSight } from './pictures-in-sight.ts'

/**
 * True once what stands has been painted with its pictures and the page has a moment: for what nobody sees before they
 * reach for it. Whoever reaches for it earlier must not have to wait.
 */
export function useAfterPaint(stands: () => boolean = () => true) {
  const isPainted = ref(false)
  watch(
    stands,
    async (isThere) => {
      if (!isThere) return
      await picturesInSight()
      requestIdleCallback(() => (isPainted.value = true), { timeout: 1000 })
    },
    { immediate: true },
  )
  return readonly(isPainted)
}
