import { computed, onScopeDispose, ref, watch } from 'vue'

const ITEMS_AT_A_TIME = 16

/**
 * The first items of a long list at once, the others as the page finds time, so that a list stands as soon as it is
 * asked for. One that only changes in places stays whole. Call it while a component is set up.
 */
export function useGradualList<Item>(list: () => readonly Item[], keyOf: (item: Item) => unknown) {
  const count = ref(0)
  let nextStep = 0

  watch(
    list,
    (items, previous = []) => {
      const known = new Set(previous.map(keyOf))
      if (!items.some((item) => known.has(keyOf(item)))) count.value = ITEMS_AT_A_TIME
      showMore()
    },
    { immediate: true },
  )
  onScopeDispose(() => cancelIdleCallback(nextStep))

  function showMore(): void {
    cancelIdleCallback(nextStep)
    if (count.value >= list().length) return
    nextStep = requestIdleCallback(() => {
      count.value += ITEMS_AT_A_TIME
      showMore()
    })
  }

  return computed(() => list().slice(0, count.value))
}
