import { imageFilesFrom } from './image-drag.ts'

export interface PastedImages {
  files: File[]
  /** They were pasted into a text field. */
  inField: boolean
}

/**
 * The images of a paste that is the screen's to handle, or null. Dialogs and text fields come first: what is pasted in
 * a dialog goes only to a `taker` that stands in it.
 */
export function pastedImageFiles(event: ClipboardEvent, taker: Element | null = null): PastedImages | null {
  const target = event.target instanceof HTMLElement ? event.target : null
  const dialog = target?.closest('[role="dialog"], [role="alertdialog"]')
  if (event.defaultPrevented || (dialog && !dialog.contains(taker))) return null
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
