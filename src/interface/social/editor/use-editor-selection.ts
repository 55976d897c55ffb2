import { computed, ref, shallowRef, watch } from 'vue'
import type { EditorSelection } from './editor-selection.ts'

/** What is selected, cropped or set: only one thing at a time has the user's attention. */
export function useEditorSelection() {
  const selection = shallowRef<EditorSelection>(null)
  /** The id of the picture that is moved inside its frame. */
  const crop = ref<string | null>(null)
  /** The settings of the grid. */
  const gridOpen = ref(false)

  const layerId = computed({
    get: () => (selection.value?.kind === 'layer' ? selection.value.id : null),
    set: (id) => {
      if (id !== null) selection.value = { kind: 'layer', id }
      // The canvas has no layer to show for the background: that stays selected.
      else if (selection.value?.kind === 'layer') selection.value = null
    },
  })

  watch(
    selection,
    (chosen) => {
      if (chosen) gridOpen.value = false
      if (crop.value !== null && layerId.value !== crop.value) crop.value = null
    },
    { flush: 'sync' },
  )
  watch(
    gridOpen,
    (isOpen) => {
      if (isOpen) selection.value = null
    },
    { flush: 'sync' },
  )

  function clear(): void {
    selection.value = null
    crop.value = null
    gridOpen.value = false
  }

  return { selection, layerId, crop, gridOpen, clear }
}
