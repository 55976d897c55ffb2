/*
 * Holds the state behind a field for an OpenRouter key: the typed text, the failure text, a busy
 * flag and the keys already stored. Saving hands the text to `addKey`, then reloads keys and
 * credits side by side before it reports success.
 */
import { computed, ref } from 'vue'
import type { OpenRouterKeyInfo } from '#bridge/openrouter-keys.ts'
import { useOpenRouterKeys } from '#interface/account/use-open-router-keys.ts'
import { failureText } from '#interface/base/use-notify.ts'
import { translate } from '#interface/messages.ts'
import { useCredits } from '#interface/account/credits.ts'

/** Typing in the first key and having it checked. `onSaved` is called once the balance is known too. */
export function useKeyEntry(onSaved: () => void) {
  const { listKeys, addKey } = useOpenRouterKeys()
  const { refresh: refreshCredits } = useCredits()
  const key = ref('')
  const error = ref('')
  const saving = ref(false)
  const savedKeys = ref<OpenRouterKeyInfo[]>([])

  async function loadKeys(): Promise<void> {
    const answer = await listKeys().catch(() => null)
    // A listing that fails or is refused counts as no keys, so `hasSavedKey` turns false and the
    // caller gets no error.
    savedKeys.value = answer?.ok ? answer.keys : []
  }

  async function save(): Promise<void> {
    if (saving.value || key.value.trim() === '') return
    saving.value = true
    error.value = ''
    try {
      const answer = await addKey(key.value)
      if (answer.ok) {
        // Emptied only on success; after a failure the typed key stays in place to be corrected.
        key.value = ''
        await Promise.all([loadKeys(), refreshCredits()])
        onSaved()
      } else {
        error.value = failureText(answer)
      }
    } catch (cause) {
      error.value = (cause instanceof Error && cause.message) || translate('settings.api.saveFailed')
    } finally {
      saving.value = false
    }
  }

  return { key, error, saving, hasSavedKey: computed(() => savedKeys.value.length > 0), loadKeys, save }
}

export type KeyEntry = ReturnType<typeof useKeyEntry>
