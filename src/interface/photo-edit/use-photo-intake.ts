/*
 * Takes in a photo that is chosen, dropped or pasted anywhere in the window, saves it as a
 * reference upload and hands the saved file name to `open`. The three ways meet in `take`, which
 * lets one file through at a time. A wrong type is told at once; later failures go through
 * `report`.
 */
import { useEventListener } from '@vueuse/core'
import { ref } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { pastedImageFiles } from '#interface/media/pasted-images.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { MAX_UPLOAD_BYTES } from '#shared/generation/generation-rules.ts'
import { photoEditFileTooLarge } from '#shared/photo-edit/photo-edit.ts'
import { translate } from '../messages.ts'
import { usePhotoNotices } from './use-photo-notices.ts'

export const PHOTO_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/gif']

/** Photos from outside the library: chosen, dropped or pasted. */
export function usePhotoIntake(canTake: () => boolean, open: (fileName: string) => void) {
  const { notifyError } = useNotify()
  const { report } = usePhotoNotices()
  const { saveReferenceUpload } = useMediaFiles()
  const isUploading = ref(false)

  async function take(file: File | null | undefined): Promise<void> {
    if (!file || isUploading.value || !canTake()) return
    if (!PHOTO_TYPES.includes(file.type)) return notifyError(translate('photoEdit.rasterOnly'))
    // Set before the first await, so a file that comes during the save is dropped, not queued.
    isUploading.value = true
    try {
      // Thrown inside the try, so that it is reported like a failed save.
      if (file.size > MAX_UPLOAD_BYTES) throw new Error(photoEditFileTooLarge(file.size))
      const saved = await saveReferenceUpload(file)
      if (!saved.ok) throw new Error(saved.error)
      open(saved.fileName)
    } catch (error) {
      report(error, translate('photoEdit.openFailed'))
    } finally {
      isUploading.value = false
    }
  }

  useEventListener(window, 'paste', (event) => {
    const pasted = pastedImageFiles(event)
    if (pasted && !pasted.inField) void take(pasted.files[0])
  })

  return {
    isUploading,
    takeChosen(event: Event): void {
      const input = event.target as HTMLInputElement
      // Read first, since emptying the input also empties its file list.
      const [file] = input.files ?? []
      // So that the same file can be chosen again.
      input.value = ''
      void take(file)
    },
    takeDropped: (event: DragEvent) => void take(event.dataTransfer?.files[0]),
  }
}
