import { readonly, ref, watch } from 'vue'

/**
 * True once what stands has been painted and the page has a moment: for what nobody sees before they reach for it.
 * Whoever reaches for it earlier must not have to wait.
 */
export function useAfterPaint(stands: () => boolean = () => true) {
  const isPainted = ref(false)
  watch(
    stands,
    (isThere) => {
      if (!isThere) return
      requestAnimationFrame(() => requestIdleCallback(() => (isPainted.value = true), { timeout: 1000 }))
    },
    { immediate: true },
  )
  return readonly(isPainted)
}
