import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { MediaFileEntry, MediaListPage, MediaListPayload } from '#bridge/media.ts'
import { failureSentence } from '#shared/failures.ts'
import { bridge } from '../bridge.ts'

export const LIBRARY_PAGE_SIZE = 200

/**
 * The media library, a page at a time. Only the newest request counts: what earlier ones answer is dropped.
 */
export function useLibraryListing(
  criteria: () => Omit<MediaListPayload, 'page' | 'pageSize'>,
  onListed?: (listed: MediaListPage) => void,
) {
  const files = shallowRef<MediaFileEntry[]>([])
  const total = ref(0)
  const page = ref(1)
  const loading = ref(false)
  const error = ref<string | null>(null)
  let newestRequest = 0

  async function load(): Promise<void> {
    newestRequest += 1
    const request = newestRequest
    loading.value = true
    error.value = null
    const wanted = { ...criteria(), page: page.value, pageSize: LIBRARY_PAGE_SIZE }
    const answer = await bridge.listMediaFiles(wanted).catch((cause: unknown) => ({
      ok: false as const,
      error: cause instanceof Error ? cause.message : '',
    }))
    if (request !== newestRequest) return

    loading.value = false
    files.value = answer.ok ? answer.files : []
    total.value = answer.ok ? answer.total : 0
    if (answer.ok) {
      // Fewer files than before may mean fewer pages.
      page.value = answer.page
      onListed?.(answer)
    } else {
      error.value = answer.error || failureSentence('library.failed')
    }
  }

  /** Back to an empty first page, which shows as loading until `load` brings something. */
  function reset(): void {
    newestRequest += 1
    page.value = 1
    total.value = 0
    files.value = []
    error.value = null
    loading.value = true
  }

  onScopeDispose(() => {
    newestRequest += 1
  })

  return {
    files,
    total,
    page,
    pageCount: computed(() => Math.max(1, Math.ceil(total.value / LIBRARY_PAGE_SIZE))),
    loading,
    error,
    load,
    reset,
  }
}
