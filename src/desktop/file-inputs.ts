/*
 * Lets a system dialog answer the file inputs of a page. Once interception is on, the browser
 * reports each chooser as an event; `answer` reads the input's `accept` attribute, asks the user
 * and puts the chosen paths into the same input. An error on that way ends in a message box above
 * the window.
 */
import type { Protocol } from 'devtools-protocol'
import type { FileFilter } from './dialog-provider.ts'
import { chooseFiles, showMessageBox } from './dialogs.ts'
import { inUserLanguage } from './user-language.ts'
import type { DesktopWindow } from './windows.ts'

const IMAGE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'webp', 'gif', 'svg']

/** The browser's own file chooser has been seen to cancel every choice: the system's takes its place. */
export async function answerFileInputs(window: DesktopWindow): Promise<void> {
  const session = window.session()
  session.on('Page.fileChooserOpened', (chooser) => {
    // Nobody awaits an event listener's promise, so its failure has to be caught here.
    answer(window, chooser).catch((error: unknown) => tellFailure(window, error))
  })
  await session.send('Page.setInterceptFileChooserDialog', { enabled: true })
}

async function tellFailure(window: DesktopWindow, error: unknown): Promise<void> {
  if (window.isClosed()) return
  const box = {
    kind: 'error',
    title: openTitle(),
    message: inUserLanguage({ en: 'The file could not be chosen.', pl: 'Nie udało się wybrać pliku.' }),
    detail: error instanceof Error ? error.message : String(error),
    buttons: ['OK'],
    defaultButton: 'OK',
    dismissButton: 'OK',
  } as const
  // The box itself may fail as well; the console is then the last place to tell it.
  await showMessageBox(box, window).catch((failure: unknown) => console.error('[main]', failure))
}

async function answer(
  window: DesktopWindow,
  { backendNodeId, mode }: Protocol.Page.FileChooserOpenedEvent,
): Promise<void> {
  if (!backendNodeId) return
  const session = window.session()
  const { node } = await session.send('DOM.describeNode', { backendNodeId })
  const attributes = node.attributes ?? []
  // DevTools lists attributes flat, as name, value, name, value, so the value follows its name.
  // Without `accept`, indexOf gives -1 and this reads entry 0, which is why `filters` checks for
  // the attribute again.
  const accept = attributes[attributes.indexOf('accept') + 1]
  const files = await chooseFiles(
    {
      title: openTitle(),
      multiple: mode === 'selectMultiple',
      filters: attributes.includes('accept') ? filtersOf(accept ?? '') : [],
    },
    window,
  )
  // After a cancelled dialog nothing is sent, and the input keeps what it had.
  if (files.length > 0) await session.send('DOM.setFileInputFiles', { files, backendNodeId })
}

function openTitle(): string {
  return inUserLanguage({ en: 'Open', pl: 'Otwórz' })
}

/** What an input accepts, as `image/png,image/jpeg` or `.json`, in the terms of a file dialog. */
export function filtersOf(accept: string): FileFilter[] {
  const extensions = accept
    .split(',')
    .map((kind) => kind.trim().toLowerCase())
    .flatMap((kind) => {
      if (kind === 'image/*') return IMAGE_EXTENSIONS
      if (kind === 'image/jpeg') return ['jpg', 'jpeg']
      // Keeps what follows the last dot or slash and drops a suffix: `.json` and
      // `application/json` give `json`, `image/svg+xml` gives `svg`.
      return kind.replace(/^.*[./]/, '').replace(/\+.*$/, '')
    })
    .filter((extension) => extension !== '')
  return extensions.length > 0
    ? [{ name: inUserLanguage({ en: 'Files', pl: 'Pliki' }), extensions: [...new Set(extensions)] }]
    : []
}
