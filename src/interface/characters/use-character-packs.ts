/*
 * Takes character packs in and out through the operations of `useCharacters`, and turns their
 * answers into notices and running states. An import ends by handing the character's id to `show`,
 * an export with a notice.
 */
import { ref } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { translate } from '../messages.ts'
import { useCharacters } from './use-characters.ts'

/** Characters on their way to and from other studios. */
export function useCharacterPacks(show: (id: string) => void) {
  const api = useCharacters()
  const { notifyError, notifySuccess } = useNotify()

  const { isRunning: isImporting, run: runImport } = useOneCall()
  const exportingId = ref<string | null>(null)

  async function importPack(): Promise<void> {
    const answer = await runImport(api.importPack)
    if (answer) show(answer.character.id)
  }

  async function exportPack(id: string): Promise<void> {
    exportingId.value = id
    try {
      const answer = await api.exportPack(id)
      if (!answer.ok) {
        // Canceling is no failure, so it ends without a notice.
        if (!answer.canceled) notifyError(answer)
        return
      }
      const { exportedPath, missingFiles } = answer
      const missing = translate('characters.exportedMissing', { count: missingFiles.length })
      // With 2 files missing the notice tells that count in place of the path.
      notifySuccess(translate('characters.exported'), missingFiles.length > 0 ? missing : exportedPath)
    } catch (error) {
      notifyError(error)
    } finally {
      // Runs after the early return too, so a canceled export doesn't stay marked as running.
      exportingId.value = null
    }
  }

  return { isImporting, exportingId, importPack, exportPack }
}
