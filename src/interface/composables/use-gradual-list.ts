import { computed, onScopeDispose, ref, watch } from 'vue'

/** As many as a large screen shows. */
const ITEMS_PER_FRAME = 30

/**
 * The first items of a long list at once, the others over the next frames, so that a list stands as soon as it is
 * asked for. One that only changes in places stays whole. Call it while a component is set up.
 */
export function useGradualList<Item>(list: () => readonly Item[], keyOf: (item: Item) => unknown) {
  const count = ref(0)
  let frame = 0

  watch(
    list,
    (items, previous = []) => {
      const known = new Set(previous.map(keyOf))
      if (!items.some((item) => known.has(keyOf(item)))) count.value = ITEMS_PER_FRAME
      showMore()
    },
    { immediate: true },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))

  function showMore(): void {
    cancelAnimationFrame(frame)
    if (count.value >= list().length) return
    frame = requestAnimationFrame(() => {
      count.value += ITEMS_PER_FRAME
      showMore()
    })
  }

  return computed(() => list().slice(0, count.value))
}
