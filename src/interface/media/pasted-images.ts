import { imageFilesFrom } from './image-drag.ts'

export interface PastedImages {
  files: File[]
  /** They were pasted into a text field. */
  inField: boolean
}

/** The images of a paste that is the screen's to handle, or null. Dialogs and text fields come first. */
export function pastedImageFiles(event: ClipboardEvent): PastedImages | null {
  const target = event.target instanceof HTMLElement ? event.target : null
  if (event.defaultPrevented || target?.closest('[role="dialog"], [role="alertdialog"]')) return null
  const files = imageFilesFrom(event.clipboardData)
  if (files.length === 0) return null
  const inField = target !== null && isTextField(target)
  if (inField && event.clipboardData?.getData('text/plain')) return null
  event.preventDefault()
  return { files, inField }
}

function isTextField(target: HTMLElement): boolean {
  return target.isContentEditable || target.closest('input, textarea, [role="textbox"]') !== null
}
