/*
 * Holds the media folder's info for display and lets the user pick another. `load` fills it in,
 * and `pick` replaces it only after a successful change, so a canceled or failed one leaves the
 * shown folder as it was.
 */
import { ref } from 'vue'
import type { MediaFolderInfo } from '#bridge/media.ts'
import { useMediaFiles } from '#interface/composables/use-media-files.ts'
import { useNotify } from '#interface/composables/use-notify.ts'
import { translate } from '#interface/messages.ts'

/** Where the user's images are kept, and choosing another folder for them. */
export function useFolderChoice() {
  const { getMediaFolderInfo, pickAndChangeMediaFolder } = useMediaFiles()
  const { notifyError, notifySuccess } = useNotify()
  const folder = ref<MediaFolderInfo | null>(null)
  const picking = ref(false)

  async function load(): Promise<void> {
    // A failed request counts as no answer: `folder` keeps its value, null at first, and nobody is
    // notified.
    const answer = await getMediaFolderInfo().catch(() => null)
    if (answer?.ok) folder.value = answer.info
  }

  async function pick(): Promise<void> {
    // The flag is set before the first await, so a second click can't start another change.
    if (picking.value) return
    picking.value = true
    try {
      const answer = await pickAndChangeMediaFolder()
      if (answer.ok) {
        folder.value = answer.info
        notifySuccess(translate('onboarding.folder.chosenToast'))
      } else if (!answer.canceled) {
        // This one code gets a translated reason; other failures show the answer's own error.
        const notEmpty = answer.code === 'folder_not_empty'
        const reason = notEmpty ? translate('settings.general.outputFolder.notEmpty') : answer.error
        notifyError(reason, translate('settings.general.outputFolder.changeFailedTitle'))
      }
    } catch (error) {
      notifyError(error, translate('settings.general.outputFolder.changeFailedTitle'))
    } finally {
      picking.value = false
    }
  }

  return { folder, picking, load, pick }
}
