/*
 * Holds one page of the log along with its loading and error state. Nothing here loads by itself:
 * the screen sets `page` or `modelId` and then calls `load`, which sends both and replaces the
 * entries, the total and the models to choose from.
 */
import { ref, shallowRef } from 'vue'
import type { GenerationLogEntry } from '#bridge/generation.ts'
import { failureSentence } from '#shared/failures.ts'
import { GENERATION_LOG_PAGE_SIZE } from '#shared/generation/generation-rules.ts'
import { bridge } from '../bridge.ts'

/** The record of everything generated or paid for, page by page. */
export function useGenerationLog() {
  const entries = shallowRef<GenerationLogEntry[]>([])
  const total = ref(0)
  const page = ref(1)
  const loading = ref(false)
  const error = ref<string | null>(null)
  /** Empty for all models. */
  const modelId = ref('')
  const availableModelIds = shallowRef<string[]>([])
  // Numbers the reads: when read 2 starts before read 1 has answered, read 1 finds 2 here and
  // drops its answer or its failure.
  let latestRead = 0

  async function load(): Promise<void> {
    const read = ++latestRead
    loading.value = true
    error.value = null
    try {
      const answer = await bridge.listGenerationLog({
        page: page.value,
        ...(modelId.value && { modelId: modelId.value }),
      })
      // Whoever leafs quickly sees the page asked for last.
      if (read !== latestRead) return
      if (!answer.ok) return showFailure(answer.error)
      entries.value = answer.entries
      total.value = answer.total
      availableModelIds.value = answer.models
    } catch (failure) {
      if (read !== latestRead) return
      showFailure((failure instanceof Error && failure.message) || failureSentence('settings.logs.failed'))
    } finally {
      // This runs after the early returns as well, so an outdated read must leave the flag to the
      // latest one.
      if (read === latestRead) loading.value = false
    }
  }

  function showFailure(message: string): void {
    error.value = message
    // `availableModelIds` stays as it was, so a failed read doesn't empty the choice of models.
    entries.value = []
    total.value = 0
  }

  return {
    entries,
    total,
    page,
    pageSize: GENERATION_LOG_PAGE_SIZE,
    loading,
    error,
    modelId,
    availableModelIds,
    load,
  }
}
