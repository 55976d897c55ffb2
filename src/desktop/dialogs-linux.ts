import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { NoSystemDialogs } from './no-system-dialogs.ts'
import type { DialogProvider, FileFilter, MessageBox } from './dialog-provider.ts'
import { isMissingProgram, runProgram } from './run-program.ts'
import { inUserLanguage } from './user-language.ts'

export const linuxDialogs: DialogProvider = {
  async message(box) {
    const pressed = await zenity([
      '--question',
      '--switch',
      '--no-markup',
      '--no-wrap',
      `--icon-name=dialog-${box.kind === 'info' ? 'information' : box.kind}`,
      `--title=${box.title}`,
      `--text=${wrap([box.message, box.detail].filter(Boolean).join('\n\n'))}`,
      ...defaultFirst(box).map((label) => `--extra-button=${label}`),
    ])
    return pressed === '' ? null : pressed
  },
  async open({ title, folder = homedir(), filters, multiple }) {
    const chosen = await zenity([
      ...fileSelection(title, `${folder}/`, filters),
      ...(multiple ? ['--multiple', '--separator=\n'] : []),
    ])
    return chosen.split('\n').filter((path) => path !== '')
  },
  async save({ title, suggestedPath, filters }) {
    const start = isAbsolute(suggestedPath) ? suggestedPath : join(homedir(), suggestedPath)
    return (await zenity([...fileSelection(title, start, filters), '--save', '--confirm-overwrite'])) || null
  },
  async folder({ title, folder = homedir() }) {
    return (await zenity([...fileSelection(title, `${folder}/`), '--directory'])) || null
  },
}

/** The box would grow as wide as its longest line, up to the whole screen. */
function wrap(text: string): string {
  return text.replaceAll(/(?![^\n]{1,72}$)([^\n]{1,72}) /gm, '$1\n')
}

/** The return key presses the first button, whatever the box is told. */
function defaultFirst({ buttons, defaultButton }: MessageBox): string[] {
  return [defaultButton, ...buttons.filter((label) => label !== defaultButton)]
}

function fileSelection(title: string, start: string, filters: readonly FileFilter[] = []): string[] {
  return [
    '--file-selection',
    `--title=${title}`,
    `--filename=${start}`,
    ...filters.map(({ name, extensions }) => {
      const patterns = extensions.flatMap((extension) => [
        `*.${extension.toLowerCase()}`,
        `*.${extension.toUpperCase()}`,
      ])
      return `--file-filter=${name} | ${patterns.join(' ')}`
    }),
  ]
}

/** What was chosen or pressed; empty when the box was closed. A pressed button ends the program with 1 as well. */
async function zenity(options: string[]): Promise<string> {
  try {
    const { output } = await runProgram('zenity', [...options, ...(await aboveActiveWindow())])
    return output.replace(/\n$/, '')
  } catch (error) {
    if (isMissingProgram(error)) {
      const reason = inUserLanguage({
        en: 'To choose files, install the program “zenity” and try again.',
        pl: 'Aby wybierać pliki, zainstaluj program „zenity” i spróbuj ponownie.',
      })
      throw new NoSystemDialogs(reason, { cause: error })
    }
    throw error
  }
}

/** Keeps the box above the studio's window; a desktop that can't tell which window is active shows it freely. */
async function aboveActiveWindow(): Promise<string[]> {
  try {
    const active = await runProgram('xprop', ['-root', '_NET_ACTIVE_WINDOW'])
    const id = /0x[0-9a-f]+/.exec(active.output)?.[0]
    if (!id) return []
    const { output } = await runProgram('xprop', ['-id', id, 'WM_CLASS'])
    return output.includes('"crx_') ? ['--modal', `--attach=${Number(id)}`] : []
  } catch {
    return []
  }
}
