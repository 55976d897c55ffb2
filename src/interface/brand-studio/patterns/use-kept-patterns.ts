import { computed, ref, watch } from 'vue'
import { bridge } from '#interface/bridge.ts'
import type { Brand } from '#shared/brands/brands.ts'

/**
 * The patterns that are picked in an open drawer. Picks are stored as they are made: one request at a time, and the last
 * pick is the one that stays.
 */
export function useKeptPatterns(options: {
  brand: () => Brand
  open: () => boolean
  updated: (brand: Brand) => void
  failed: (cause: unknown) => void
}) {
  const selection = ref<string[]>([])
  const stored = ref<readonly string[]>([])
  const saving = ref(false)
  let pickedMeanwhile = false

  const dirty = computed(
    () =>
      selection.value.length !== stored.value.length ||
      selection.value.some((id, place) => id !== stored.value[place]),
  )

  watch(
    [() => options.brand().patternSelection, options.open],
    ([kept, isOpen]) => {
      if (saving.value) return
      stored.value = kept ?? []
      if (isOpen) forgetPicks()
    },
    { immediate: true },
  )
  watch(selection, () => {
    if (options.open() && (dirty.value || saving.value)) void save()
  })

  /** Answers whether the picks are stored. */
  async function save(): Promise<boolean> {
    pickedMeanwhile = saving.value
    if (saving.value) return false
    saving.value = true
    try {
      do {
        pickedMeanwhile = false
        if (dirty.value) await store()
      } while (pickedMeanwhile)
      return true
    } catch (cause) {
      options.failed(cause)
      forgetPicks()
      return false
    } finally {
      saving.value = false
    }
  }

  async function store(): Promise<void> {
    const answer = await bridge.selectBrandPatterns(options.brand().id, [...selection.value])
    if (!answer.ok) throw new Error(answer.error)
    stored.value = answer.brand.patternSelection ?? []
    options.updated(answer.brand)
  }

  function forgetPicks(): void {
    selection.value = [...stored.value]
  }

  return { selection, dirty, saving, save }
}
