import { computed, shallowReactive, watch } from 'vue'

/** Each with the share of the window's width that it covers, in percent. */
const takers = shallowReactive(new Map<symbol, () => number>())

/** Something has its own buttons where the notices would cover them: in the upper right corner, or beside a drawer. */
export const isCornerTaken = computed(() => [...takers.values()].some((width) => width() === 0))
/** Notices stand beside a drawer: what has gone wrong in it can be read there. */
export const takenWidthPct = computed(() => Math.max(0, ...[...takers.values()].map((width) => width())))

/** Call it while a component is set up. `widthPct` is for what reaches down from the corner. */
export function useTakenCorner(isTaken: () => boolean, widthPct: () => number = () => 0): void {
  watch(
    isTaken,
    (taken, _before, onCleanup) => {
      if (!taken) return
      const taker = Symbol('taker')
      takers.set(taker, widthPct)
      onCleanup(() => takers.delete(taker))
    },
    { immediate: true },
  )
}
