/*
 * Turns the tab, the search text and the options into criteria for the library listing, and lists
 * anew whenever one of them changes. The watcher also runs once at setup, so the caller needs no
 * first load. It empties the list before loading, while `refresh` and `goToPage` leave the present
 * files until the answer comes.
 */
import { computed, onScopeDispose, ref, watch } from 'vue'
import { normalizeLibrarySearchQuery } from '#shared/media/library-search.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'
import { useLibraryListing } from './use-library-listing.ts'
import { LIBRARY_SEARCH_DELAY_MS } from './use-library-search.ts'

/** Where the picker looks, in the order of its tabs. */
export const PICKER_TABS = {
  all: {},
  favorites: { favoritesOnly: true },
  brand: { namePrefix: PICTURE_KINDS.brand.prefix },
  uploads: { namePrefix: PICTURE_KINDS.upload.prefix },
  poses: { namePrefix: PICTURE_KINDS.pose.prefix },
} as const
export type PickerTab = keyof typeof PICKER_TABS

interface PickerOptions {
  /** This brand's images come first. */
  brandId: string | null
  /** Leaves SVG files out. */
  rasterOnly: boolean
}

/** What the library picker lists. Call it while a component is set up. */
export function useLibraryPicker(options: () => PickerOptions) {
  const tab = ref<PickerTab>('all')
  const search = ref('')
  const query = computed(() => normalizeLibrarySearchQuery(search.value))
  const { page, loading, load, reset, ...listing } = useLibraryListing(() => ({
    ...PICKER_TABS[tab.value],
    search: query.value,
    rasterOnly: options().rasterOnly,
    prioritizeBrandId: options().brandId,
  }))
  let searchTimer: ReturnType<typeof setTimeout> | undefined

  watch(
    [query, tab, () => options().brandId, () => options().rasterOnly],
    ([nextQuery], [previousQuery]) => {
      clearTimeout(searchTimer)
      // Also makes answers still under way count for nothing, and shows loading during the delay.
      reset()
      // Only a changed query that isn't empty waits. The first run has no previous query, and like
      // a new tab or an emptied search it loads at once.
      const typing = nextQuery !== '' && previousQuery !== undefined && nextQuery !== previousQuery
      if (typing) searchTimer = setTimeout(load, LIBRARY_SEARCH_DELAY_MS)
      else void load()
    },
    { immediate: true },
  )
  onScopeDispose(() => clearTimeout(searchTimer))

  function refresh(): Promise<void> {
    // A delayed load that still waits would only repeat this one.
    clearTimeout(searchTimer)
    return load()
  }

  return {
    ...listing,
    tab,
    search,
    query,
    page,
    loading,
    refresh,
    async goToPage(wanted: number): Promise<void> {
      // Also does nothing during the typing delay, since `reset` sets `loading`.
      if (loading.value || wanted === page.value) return
      page.value = wanted
      await refresh()
    },
    async showUploads(): Promise<void> {
      // A change of tab loads through the watcher, which stays silent when the tab is the same.
      if (tab.value === 'uploads') await refresh()
      else tab.value = 'uploads'
    },
  }
}
