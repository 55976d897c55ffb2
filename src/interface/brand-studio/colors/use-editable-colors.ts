import { ref, watch } from 'vue'
import type { BrandColor } from '#shared/brands/brand-colors.ts'

/** A copy to edit: the brand gets it when a picker closes or a field is left, not while somebody is choosing. */
export function useEditableColors(colors: () => readonly BrandColor[], save: (colors: BrandColor[]) => void) {
  const edited = ref<BrandColor[]>([])
  watch(
    () => JSON.stringify(colors()),
    () => (edited.value = copyOf(colors())),
    { immediate: true },
  )
  return {
    edited,
    commit: () => save(copyOf(edited.value)),
  }
}

function copyOf(colors: readonly BrandColor[]): BrandColor[] {
  return colors.map((color) => ({ ...color }))
}
