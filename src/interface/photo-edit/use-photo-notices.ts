import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '../messages.ts'
import { photoEditErrorText, photoEditFailureText } from './photo-edit-errors.ts'

const TOO_LARGE_ID = 'photo-too-large'

/** What the page says when something failed. */
export function usePhotoNotices() {
  const { notifyError, dismiss } = useNotify()

  function report(error: unknown, title: string): void {
    const text = error instanceof Error ? error.message : String(error)
    if (photoEditErrorText(text) === null) return notifyError(photoEditFailureText(text), title)
    // It stays: nothing else on the page tells why the photo didn't open.
    const options = { id: TOO_LARGE_ID, duration: 0 }
    notifyError(photoEditFailureText(text), translate('photoEdit.tooLargeTitle'), options)
  }

  return {
    report,
    /** For when another photo is opened. */
    clearTooLarge: () => dismiss(TOO_LARGE_ID),
  }
}
