/*
 * Keeps the first few image file names of each brand in module state, so all callers share one
 * record and one running request per brand. `ensure` asks only while a brand has no entry;
 * `refresh` asks regardless.
 */
import { ref } from 'vue'
import { useBrandsApi } from './use-brands-api.ts'

const RECENT_BRAND_IMAGES = 4

const recent = ref<Record<string, string[]>>({})
const underway = new Map<string, Promise<void>>()

/** The newest board images of each brand, for its avatar. */
export function useBrandRecentImages() {
  const { imageFiles } = useBrandsApi()

  function refresh(brandId: string): Promise<void> {
    const running = underway.get(brandId)
    if (running) return running
    const request = load(brandId).finally(() => underway.delete(brandId))
    underway.set(brandId, request)
    return request
  }

  async function load(brandId: string): Promise<void> {
    try {
      const answer = await imageFiles(brandId)
      recent.value[brandId] = answer.ok ? answer.fileNames.slice(0, RECENT_BRAND_IMAGES) : []
    } catch {
      // A thrown request keeps the names already there, while a refused one empties them. Either
      // way an entry exists, so `ensure` won't ask again.
      recent.value[brandId] ??= []
    }
  }

  return {
    recentFor: (brandId: string | null | undefined) => recent.value[brandId ?? ''] ?? [],
    refresh,
    async ensure(brandId: string): Promise<void> {
      if (brandId && !recent.value[brandId]) await refresh(brandId)
    },
  }
}
