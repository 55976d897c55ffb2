import { existsSync } from 'node:fs'
import { basename, extname } from 'node:path'
import { askPage } from './ask-page.ts'
import type {
  DialogProvider,
  FileFilter,
  FolderDialog,
  MessageBox,
  OpenFileDialog,
  SaveFileDialog,
} from './dialog-provider.ts'
import { linuxDialogs } from './dialogs-linux.ts'
import { macDialogs } from './dialogs-macos.ts'
import { windowsDialogs } from './dialogs-windows.ts'
import { NoSystemDialogs } from './no-system-dialogs.ts'
import { inUserLanguage } from './user-language.ts'
import type { DesktopWindow } from './windows.ts'

let provider: DialogProvider = systemDialogs()
let askInOwnWindow: ((box: MessageBox) => Promise<unknown>) | null = null

export function setDialogProvider(given: DialogProvider): void {
  provider = given
}

/** Draws a message box that no window of the studio can show, where the system has none either. */
export function setQuestionWindow(given: (box: MessageBox) => Promise<unknown>): void {
  askInOwnWindow = given
}

/** Answers the label of the chosen button. With a parent the box stays above that window, which waits for it. */
export async function showMessageBox(box: MessageBox, parent?: DesktopWindow | null): Promise<string> {
  try {
    return (await whileWaiting(parent, () => provider.message(box))) ?? box.dismissButton
  } catch (error) {
    if (!(error instanceof NoSystemDialogs)) throw error
    const window = parent?.isClosed() ? null : parent
    if (!window && !askInOwnWindow) throw error
    const answer = await (window ? askPage(window, 'window:question', box) : askInOwnWindow?.(box))
    return box.buttons.find((label) => label === answer) ?? box.dismissButton
  }
}

/** Answers the full paths of the chosen files; none when the user cancelled. */
export function chooseFiles(dialog: OpenFileDialog, parent?: DesktopWindow | null): Promise<string[]> {
  return whileWaiting(parent, () => provider.open(dialog))
}

/** Answers the full path to write to, or null when the user cancelled. An existing file was confirmed by the user. */
export async function chooseSavePath(
  dialog: SaveFileDialog,
  parent?: DesktopWindow | null,
): Promise<string | null> {
  return whileWaiting(parent, async () => {
    const chosen = await provider.save(dialog)
    const path = chosen && withExtension(chosen, dialog.filters)
    // The system has asked about the name as it was typed, not about the one with its extension.
    const unasked = path !== chosen && path && existsSync(path)
    return unasked && !(await confirmReplacing(path)) ? null : path
  })
}

/** Answers the full path of a folder, which the user may have made just now, or null when the user cancelled. */
export function chooseFolder(dialog: FolderDialog, parent?: DesktopWindow | null): Promise<string | null> {
  return whileWaiting(parent, () => provider.folder(dialog))
}

function withExtension(path: string, filters: readonly FileFilter[] = []): string {
  const extensions = filters.flatMap((filter) => filter.extensions)
  const [usual] = extensions
  const given = extname(path).slice(1).toLowerCase()
  return usual && !extensions.includes(given) ? `${path}.${usual}` : path
}

async function confirmReplacing(path: string): Promise<boolean> {
  const name = basename(path)
  const { cancel, replace, ...texts } = inUserLanguage({
    en: {
      title: 'Replace the file?',
      message: `A file named “${name}” already exists. Do you want to replace it?`,
      cancel: 'Cancel',
      replace: 'Replace',
    },
    pl: {
      title: 'Zastąpić plik?',
      message: `Plik o nazwie „${name}” już istnieje. Czy chcesz go zastąpić?`,
      cancel: 'Anuluj',
      replace: 'Zastąp',
    },
  })
  const answer = await provider.message({
    kind: 'question',
    ...texts,
    buttons: [cancel, replace],
    defaultButton: cancel,
    dismissButton: cancel,
  })
  return answer === replace
}

async function whileWaiting<T>(parent: DesktopWindow | null | undefined, ask: () => Promise<T>): Promise<T> {
  if (!parent || parent.isClosed()) return ask()
  await parent.setInputIgnored(true)
  try {
    return await ask()
  } finally {
    if (!parent.isClosed()) await parent.setInputIgnored(false)
  }
}

function systemDialogs(): DialogProvider {
  if (process.platform === 'darwin') return macDialogs
  return process.platform === 'win32' ? windowsDialogs : linuxDialogs
}
