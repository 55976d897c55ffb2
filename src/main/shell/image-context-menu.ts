/*
 * Shows a menu with a single entry for a right click on an image and copies that image to the
 * clipboard. The click's source decides whether there is a menu, and then whether a file or the
 * picture in the window is copied. A failed copy ends in a message box.
 */
import { basename } from 'node:path'
import { copyImageAt } from '#desktop/clipboard.ts'
import { showMessageBox } from '#desktop/dialogs.ts'
import { showPopUpMenu } from '#desktop/pop-up-menu.ts'
import { inUserLanguage } from '#desktop/user-language.ts'
import type { DesktopWindow, ImageClick } from '#desktop/windows.ts'
import { errorText } from '#main/core/error-text.ts'
import { trackGeneratedImageUse } from '#main/generation/image-use.ts'
import { copyImageFileToClipboard } from '#main/media/copy-image.ts'
import { resolveAppMediaFilePath } from './url-schemes.ts'

// Pictures from elsewhere, such as the samples of the recipe catalogue, have no menu.
const OWN_IMAGE = /^(?:app-media:|data:image\/|blob:)/i

/** A right click on one of the user's images offers to copy it. */
export function attachContextMenu(window: DesktopWindow): void {
  window.on('imageClicked', (click) => {
    if (OWN_IMAGE.test(click.source)) void offerToCopy(window, click)
  })
}

async function offerToCopy(window: DesktopWindow, click: ImageClick): Promise<void> {
  const { x, y, drawn } = click
  const label = inUserLanguage({ en: 'Copy Image', pl: 'Kopiuj obraz' })
  // The entry shows but can't be chosen while the image isn't drawn.
  const choice = await showPopUpMenu(window, { x, y, items: [{ label, enabled: drawn }] })
  // Null means that nothing was chosen. With one entry, another answer can only mean copying.
  if (choice === null) return
  try {
    await copyImage(window, click)
  } catch (error) {
    // The window may have been closed during the copying, and the message needs it as its parent.
    if (!window.isClosed()) await tellFailure(window, error)
  }
}

/** A thumbnail stands for its file, which is copied in full size. */
async function copyImage(window: DesktopWindow, click: ImageClick): Promise<void> {
  // Without a path, as for a source that has no media file, the picture is copied from the window
  // at the place of the click.
  const path = await resolveAppMediaFilePath(click.source)
  if (path) await copyImageFileToClipboard(path)
  else await copyImageAt(window, click)
  // Reached only when the copying didn't throw, so failed attempts aren't counted.
  trackGeneratedImageUse(path && basename(path), 'copy')
}

async function tellFailure(window: DesktopWindow, error: unknown): Promise<void> {
  await showMessageBox(
    {
      kind: 'error',
      title: 'Lunet',
      message: inUserLanguage({ en: 'Could not copy image', pl: 'Nie udało się skopiować obrazu' }),
      detail: errorText(error) || inUserLanguage({ en: 'Please try again.', pl: 'Spróbuj ponownie.' }),
      buttons: ['OK'],
      defaultButton: 'OK',
      dismissButton: 'OK',
    },
    window,
  )
}
