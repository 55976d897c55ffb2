import { join, win32 } from 'node:path'
import type { SaveFileDialog } from '#desktop/dialog-provider.ts'
import { chooseSavePath } from '#desktop/dialogs.ts'
import { downloadsFolder } from '#desktop/shell.ts'
import { inUserLanguage } from '#desktop/user-language.ts'
import { findAppWindow } from '#desktop/windows.ts'

/** Asks where an export goes, starting with the user's downloads. Null when the user closes the dialog. */
export async function askForExportPath(
  fileName: string,
  filters?: SaveFileDialog['filters'],
): Promise<string | null> {
  const suggestedPath = join(await downloadsFolder(), win32.basename(fileName))
  const title = inUserLanguage({ en: 'Export', pl: 'Eksportuj' })
  return chooseSavePath({ title, suggestedPath, ...(filters && { filters }) }, findAppWindow())
}
