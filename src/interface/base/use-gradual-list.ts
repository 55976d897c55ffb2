import { computed, onScopeDispose, ref, watch } from 'vue'
import { picturesInSight } from './pictures-in-sight.ts'

const ITEMS_AT_A_TIME = 16
/** A page that never comes to rest shows the others all the same. */
const BUSY_MS = 200

/**
 * The first items of a long list at once, the others as the page finds time, so that a list stands as soon as it is
 * asked for. One that only changes in places stays whole. Call it while a component is set up.
 */
export function useGradualList<Item>(
  list: () => readonly Item[],
  keyOf: (item: Item) => unknown,
  /** How many items the window can show: then these are the first ones. */
  inSight = ITEMS_AT_A_TIME,
) {
  const count = ref(0)
  let nextStep = 0
  let isGone = false

  watch(
    list,
    async (items, previous = []) => {
      const known = new Set(previous.map(keyOf))
      if (!items.some((item) => known.has(keyOf(item)))) {
        count.value = inSight
        await picturesInSight()
      }
      showMore()
    },
    { immediate: true },
  )
  onScopeDispose(() => {
    isGone = true
    cancelIdleCallback(nextStep)
  })

  function showMore(): void {
    cancelIdleCallback(nextStep)
    if (isGone || count.value >= list().length) return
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
