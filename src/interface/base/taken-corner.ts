import { computed, ref, watch } from 'vue'

const takers = ref(0)

/** Something has its own buttons in the window's upper right corner, where the notices would cover them. */
export const isCornerTaken = computed(() => takers.value > 0)

/** Call it while a component is set up. */
export function useTakenCorner(isTaken: () => boolean): void {
  watch(
    isTaken,
    (taken, _before, onCleanup) => {
      if (!taken) return
      takers.value += 1
      onCleanup(() => (takers.value -= 1))
    },
    { immediate: true },
  )
}
