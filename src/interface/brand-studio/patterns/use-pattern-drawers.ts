import { until } from '@vueuse/core'
import { ref, shallowRef } from 'vue'
import type { BrandAnswer } from '#bridge/brands.ts'
import { starterPatternRecipe } from '#shared/brands/patterns/pattern-proposals.ts'
import type { BrandPattern, PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { lastingRequests } from '../lasting-requests.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'

const LARGEST_SEED = 1_000_000_000

/** The proposals that are being thought up. */
export const patternRounds = lastingRequests<BrandAnswer>()

/** The brand's patterns, and the editor in which one is changed or begun. */
export function usePatternDrawers({ brandId, brand, readBrand, acceptBrand }: BrandWorkspace) {
  const isOpen = ref(false)
  const editorOpen = ref(false)
  const edited = shallowRef<BrandPattern | null>(null)
  const starter = shallowRef<PatternRecipe | null>(null)

  function edit(pattern: BrandPattern): void {
    edited.value = pattern
    editorOpen.value = true
  }

  function create(): void {
    const recipe = starterPatternRecipe(brand.value?.colors ?? [], Math.floor(Math.random() * LARGEST_SEED))
    if (!recipe) return
    edited.value = null
    starter.value = recipe
    editorOpen.value = true
  }

  patternRounds
    .underwayFor(brandId)
    // Not before the page has read the brand itself: only the latest reading counts, and the brief waits for that one.
    ?.then(() => until(brand).toBeTruthy())
    .then(() => readBrand())
    .then((record) => record && acceptBrand(record))
    // Told by the page that asked.
    .catch(() => {})

  return { isOpen, editorOpen, edited, starter, edit, create }
}
