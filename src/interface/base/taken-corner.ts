import { computed, shallowReactive, watch } from 'vue'

/** Below one row of buttons. */
const ROW_REM = 3.5

/** Each with the share of the window's width that it covers, in percent, and how far down its buttons reach. */
const takers = shallowReactive(new Map<symbol, { widthPct: () => number; heightRem: number }>())
const largest = (sizes: number[]) => Math.max(0, ...sizes)

/** Something has its own buttons where the notices would cover them: in the upper right corner, or beside a drawer. */
export const takenHeightRem = computed(() =>
  largest([...takers.values()].map(({ widthPct, heightRem }) => (widthPct() === 0 ? heightRem : 0))),
)
/** Notices stand beside a drawer: what has gone wrong in it can be read there. */
export const takenWidthPct = computed(() => largest([...takers.values()].map(({ widthPct }) => widthPct())))

/** Call it while a component is set up. `widthPct` is for what reaches down from the corner. */
export function useTakenCorner(
  isTaken: () => boolean,
  widthPct: () => number = () => 0,
  heightRem: number = ROW_REM,
): void {
  watch(
    isTaken,
    (taken, _before, onCleanup) => {
      if (!taken) return
      const taker = Symbol('taker')
      takers.set(taker, { widthPct, heightRem })
      onCleanup(() => takers.delete(taker))
    },
    { immediate: true },
  )
}
