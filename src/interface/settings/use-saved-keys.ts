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

  /** Null when the main process refused, or could not be asked. */
  async function change<Payload extends object>(
    request: () => Promise<IpcResult<Payload>>,
    failedText: MessageKey,
  ) {
    try {
      const answer = await request()
      if (answer.ok) return answer
      notifyError(answer)
    } catch (error) {
      notifyFailure(error, failedText)
    }
    return null
  }

  // In this order the balance always belongs to the key that the list shows as active.
  async function reload(): Promise<void> {
    await load()
    await refreshCredits()
  }

  function notifyFailure(error: unknown, failedText: MessageKey): void {
    notifyError((error instanceof Error && error.message) || translate(failedText))
  }

  async function save(text: string): Promise<boolean> {
    const saved = await change(() => addKey(text), 'settings.api.saveFailed')
    if (!saved) return false
    const { suffixLast6: suffix } = [saved.key, ...keys.value].find((key) => key.isActive) ?? saved.key
    notifySuccess(translate('settings.api.keySaved'), translate('settings.api.keyInUse', { suffix }))
    return true
  }

  /** Where another key is left, it pays as soon as this one is gone: the newest, unless another one is in use. */
  function removalText({ id }: OpenRouterKeyInfo): string {
    const others = keys.value.filter((key) => key.id !== id)
    const next = others.find((key) => key.isActive) ?? others[0]
    if (!next) return translate('settings.api.removeKeyDesc')
    return translate('settings.api.removeKeyDescNext', { suffix: next.suffixLast6 })
  }

  return {
    keys,
    loading,
    reload,
    save,
    removalText,
    activate: (id: string) => change(() => setActive(id), 'settings.api.setActiveFailed'),
    remove: (id: string) => change(() => deleteKey(id), 'settings.api.deleteFailed'),
  }
}
