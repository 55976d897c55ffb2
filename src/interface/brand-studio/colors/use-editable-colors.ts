import { computed, ref, watch } from 'vue'
import type { BrandColor } from '#shared/brands/brand-colors.ts'
import { changeBetween, fieldsToUndo } from '#shared/brands/brand-undo.ts'
import { undoSteps } from '../undo-steps.ts'

const replacements = undoSteps()

/** A copy to edit: the brand gets it when a picker closes or a field is left, not while somebody is choosing. */
export function useEditableColors(
  palette: Readonly<{ brandId: string; colors: readonly BrandColor[] }>,
  save: (colors: BrandColor[]) => void,
) {
  const edited = ref<BrandColor[]>([])
  watch(
    () => JSON.stringify(palette.colors),
    () => (edited.value = copyOf(palette.colors)),
    { immediate: true },
  )
  const stored = computed(() => ({ colors: copyOf(palette.colors) }))
  const undoable = computed(() => replacements.undoable(palette.brandId, stored.value))

  function commit(): void {
    const colors = copyOf(edited.value)
    replacements.add(palette.brandId, changeBetween(stored.value, { colors }), {})
    save(colors)
  }

  function undo(): void {
    const step = undoable.value
    const { colors } = step ? fieldsToUndo(step.change, stored.value) : {}
    if (!step || !colors) return
    replacements.remove(palette.brandId, step)
    save(colors)
  }

  return { edited, commit, canUndo: computed(() => Boolean(undoable.value)), undo }
}

function copyOf(colors: readonly BrandColor[]): BrandColor[] {
  return colors.map((color) => ({ ...color }))
}
