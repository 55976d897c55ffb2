import { computed, onScopeDispose, ref, watch } from 'vue'
import { clampLibrarySearchQuery, isLibrarySearchQueryEligible } from '#shared/media/library-search.ts'

export const LIBRARY_SEARCH_DELAY_MS = 250

/** A search that begins when the typing stops. Call it while a component is set up. */
export function useLibrarySearch() {
  const text = ref('')
  /** What is searched for now; empty for no search. */
  const query = ref('')
  const typedQuery = computed(() => {
    const typed = clampLibrarySearchQuery(text.value)
    return isLibrarySearchQueryEligible(typed) ? typed : ''
  })
  let timer: ReturnType<typeof setTimeout> | undefined

  watch(typedQuery, (typed) => {
    clearTimeout(timer)
    if (typed === '') query.value = ''
    else if (typed !== query.value) timer = setTimeout(() => (query.value = typed), LIBRARY_SEARCH_DELAY_MS)
  })
  onScopeDispose(() => clearTimeout(timer))

  return {
    text,
    query,
    pending: computed(() => typedQuery.value !== query.value),
    clear(): void {
      clearTimeout(timer)
      text.value = ''
      query.value = ''
    },
  }
}
