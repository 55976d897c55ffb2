import { computed, ref, watch } from 'vue'
import { unsentTable } from '#interface/base/unsent.ts'
import type { BrandColor } from '#shared/brands/brand-colors.ts'
import { changeBetween, fieldsToUndo } from '#shared/brands/brand-undo.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { undoSteps } from '../undo-steps.ts'

const replacements = undoSteps()
/** By brand, what the end of the studio may leave behind: a name that is being typed, and the palette that it is for. */
const unsaved = unsentTable('colors', (stored) =>
  isRecord(stored) && Array.isArray(stored['colors'])
    ? { palette: textOrEmpty(stored['palette']), colors: stored['colors'] as BrandColor[] }
    : null,
)

/** A copy to edit: the brand gets it when a picker closes or a field is left, not while somebody is choosing. */
export function useEditableColors(
  palette: Readonly<{ brandId: string; colors: readonly BrandColor[] }>,
  save: (colors: BrandColor[]) => void,
) {
  const edited = ref<BrandColor[]>([])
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

  watch(
    () => JSON.stringify(palette.colors),
    (now) => {
      const left = unsaved.get(palette.brandId)
      // It is stored now, or was for a palette that has gone.
      unsaved.delete(palette.brandId)
      const isLeft = left?.palette === now
      edited.value = isLeft ? named(left.colors, palette.colors) : copyOf(palette.colors)
      if (isLeft) commit()
    },
    { immediate: true },
  )
  watch(
    edited,
    (colors) => {
      const now = JSON.stringify(palette.colors)
      if (JSON.stringify(colors) === now) unsaved.delete(palette.brandId)
      else unsaved.set(palette.brandId, { palette: now, colors: copyOf(colors) })
    },
    { deep: true },
  )

  return { edited, commit, canUndo: computed(() => Boolean(undoable.value)), undo }
}

/** Whoever has emptied a name was about to write another one. */
function named(colors: readonly BrandColor[], before: readonly BrandColor[]): BrandColor[] {
  return colors.map((color, index) => ({ ...color, name: color.name.trim() || (before[index]?.name ?? '') }))
}

function copyOf(colors: readonly BrandColor[]): BrandColor[] {
  return colors.map((color) => ({ ...color }))
}
