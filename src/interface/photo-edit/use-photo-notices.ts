import { useToast } from '@nuxt/ui/composables'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '../messages.ts'
import { photoEditErrorText, photoEditFailureText } from './photo-edit-errors.ts'

/** Each has an id of its own: one that is taken away takes a moment, and then all of its id with it. */
let tooLargeNotices = 0

/** What the page says when something failed. */
export function usePhotoNotices() {
  const { notifyError } = useNotify()
  const toast = useToast()
  const tooLargeId = () => `photo-too-large-${tooLargeNotices}`

  function report(error: unknown, title: string): void {
    const text = error instanceof Error ? error.message : String(error)
    if (photoEditErrorText(text) === null) return notifyError(photoEditFailureText(text), title)
    // It stays: nothing else on the page tells why the photo didn't open.
    const options = { id: tooLargeId(), duration: 0 }
    notifyError(photoEditFailureText(text), translate('photoEdit.tooLargeTitle'), options)
  }

  /** For when another photo is opened. */
  function clearTooLarge(): void {
    toast.remove(tooLargeId())
    tooLargeNotices += 1
  }

  return { report, clearTooLarge }
}
