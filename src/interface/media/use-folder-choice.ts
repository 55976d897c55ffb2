import { ref } from 'vue'
import { translate } from '../messages.ts'
import { useMediaFiles } from './use-media-files.ts'
import { useNotify } from '#interface/base/use-notify.ts'

/** Lets the user choose another folder for the images. */
export function useFolderChoice() {
  const { pickAndChangeMediaFolder } = useMediaFiles()
  const { notifyError } = useNotify()
  const choosing = ref(false)

  /** Answers nothing when the user changed their mind, or has been told why the folder won't do. */
  async function chooseFolder() {
    if (choosing.value) return undefined
    choosing.value = true
    try {
      const answer = await pickAndChangeMediaFolder()
      if (answer.ok) return answer
      if (answer.canceled) return undefined
      const notEmpty = answer.code === 'folder_not_empty'
      throw new Error(notEmpty ? translate('settings.general.outputFolder.notEmpty') : answer.error)
    } catch (error) {
      notifyError(error, translate('settings.general.outputFolder.changeFailedTitle'))
      return undefined
    } finally {
      choosing.value = false
    }
  }

  return { choosing, chooseFolder }
}
