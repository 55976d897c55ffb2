import { useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'

const ITEMS_AT_A_TIME = 16
/** A page that never comes to rest shows the others all the same. */
const BUSY_MS = 200
/** By then the pictures in sight are painted. Whatever is made earlier holds them up. */
const PAUSE_MS = 250

/**
 * The first items of a long list at once, the others as the page finds time, so that a list stands as soon as it is
 * asked for. One that only changes in places stays whole. Call it while a component is set up.
 */
export function useGradualList<Item>(
  list: () => readonly Item[],
  keyOf: (item: Item) => unknown,
  /** How many items the window can show: then these are the first ones. */
  inSight?: number,
) {
  const count = ref(0)
  let nextStep = 0
  const pause = useTimeoutFn(showMore, PAUSE_MS, { immediate: false })

  watch(
    list,
    (items, previous = []) => {
      const known = new Set(previous.map(keyOf))
      if (items.some((item) => known.has(keyOf(item)))) showMore()
      else showFirst()
    },
    { immediate: true },
  )
  onScopeDispose(() => cancelIdleCallback(nextStep))

  function showFirst(): void {
    count.value = inSight ?? ITEMS_AT_A_TIME
    if (inSight) pause.start()
    else showMore()
  }

  function showMore(): void {
    cancelIdleCallback(nextStep)
    if (count.value >= list().length) return
    nextStep = requestIdleCallback(
      () => {
        count.value += ITEMS_AT_A_TIME
        showMore()
      },
      { timeout: BUSY_MS },
    )
  }

  return computed(() => list().slice(0, count.value))
}
