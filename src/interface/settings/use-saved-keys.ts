import { onMounted, ref, shallowRef } from 'vue'
import type { IpcResult } from '#bridge/ipc-result.ts'
import type { OpenRouterKeyInfo } from '#bridge/openrouter-keys.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { useOpenRouterKeys } from '#interface/account/use-open-router-keys.ts'
import { translate, type MessageKey } from '#interface/messages.ts'
import { useCredits } from '#interface/account/credits.ts'

/** The stored keys, and what can be done with them. Each change also brings the balance up to date. */
export function useSavedKeys() {
  const { listKeys, addKey, setActive, deleteKey } = useOpenRouterKeys()
  const { refresh: refreshCredits } = useCredits()
  const { notifyError, notifySuccess } = useNotify()
  const keys = shallowRef<OpenRouterKeyInfo[]>([])
  const loading = ref(true)

  onMounted(load)

  async function load(): Promise<void> {
    loading.value = true
    try {
      const answer = await listKeys()
      if (answer.ok) keys.value = answer.keys
      else notifyError(answer)
    } catch (error) {
      notifyFailure(error, 'settings.api.loadKeysFailed')
    } finally {
      loading.value = false
    }
  }

  /** False when the main process refused, or could not be asked. */
  async function change(request: () => Promise<IpcResult>, failedText: MessageKey): Promise<boolean> {
    try {
      const answer = await request()
      if (!answer.ok) {
        notifyError(answer)
        return false
      }
    } catch (error) {
      notifyFailure(error, failedText)
      return false
    }
    return true
  }

  // In this order the balance always belongs to the key that the list shows as active.
  async function reload(): Promise<void> {
    await load()
    await refreshCredits()
  }

  function notifyFailure(error: unknown, failedText: MessageKey): void {
    notifyError((error instanceof Error && error.message) || translate(failedText))
  }

  async function save(key: string): Promise<boolean> {
    const saved = await change(() => addKey(key), 'settings.api.saveFailed')
    if (saved) notifySuccess(translate('settings.api.keySaved'))
    return saved
  }

  return {
    keys,
    loading,
    reload,
    save,
    activate: (id: string) => change(() => setActive(id), 'settings.api.setActiveFailed'),
    remove: (id: string) => change(() => deleteKey(id), 'settings.api.deleteFailed'),
  }
}
