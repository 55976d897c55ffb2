import { failureText } from '#interface/base/use-notify.ts'
import { translate } from '../messages.ts'

const TOO_MANY_PIXELS = /^photo-edit-too-many-pixels:(\d+)x(\d+)$/
const TOO_LARGE = /^photo-edit-file-too-large:(\d+)$/

/** The page's own sentence for a photo that is too large; null for any other error. */
export function photoEditErrorText(error: string): string | null {
  const [, width, height] = (TOO_MANY_PIXELS.exec(error) ?? []).map(Number)
  if (width && height) return translate('photoEdit.tooManyPixels', { width, height })
  const [, bytes] = (TOO_LARGE.exec(error) ?? []).map(Number)
  return bytes ? translate('photoEdit.fileTooLarge', { megabytes: Math.ceil(bytes / 1_000_000) }) : null
}

/** What the page says about any failure. */
export function photoEditFailureText(error: string): string {
  return photoEditErrorText(error) ?? failureText(error)
}
