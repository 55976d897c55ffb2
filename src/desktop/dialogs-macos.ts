/*
 * Shows the system's dialogs by running AppleScript through `osascript`. Each method flattens its
 * request into a list of arguments that the script reads by position, so the order on both sides
 * must change together. What the script prints is the answer; empty text means cancelled and
 * becomes null or an empty list.
 */
import { homedir } from 'node:os'
import { basename, dirname, isAbsolute } from 'node:path'
import type { DialogProvider, FileFilter } from './dialog-provider.ts'
import { runProgram } from './run-program.ts'

// Texts travel as arguments of the script, never inside it.
const MESSAGE = `on run argv
  set labels to items 5 thru -1 of argv
  set answer to display dialog (item 2 of argv) with title (item 1 of argv) buttons labels default button (item 3 of argv) with icon (item 4 of argv as integer)
  return button returned of answer
end run`

/**
 * Extensions start at the fourth argument; with none, `items 4 thru -1` would fail, hence the
 * second branch. A single choice is no list and gets wrapped, so that the loop serves both cases.
 */
const OPEN = `on run argv
  set start to POSIX file (item 2 of argv)
  if (count of argv) > 3 then
    set chosen to choose file with prompt (item 1 of argv) of type (items 4 thru -1 of argv) default location start multiple selections allowed (item 3 of argv is "yes")
  else
    set chosen to choose file with prompt (item 1 of argv) default location start multiple selections allowed (item 3 of argv is "yes")
  end if
  if class of chosen is not list then set chosen to {chosen}
  set paths to ""
  repeat with one in chosen
    set paths to paths & POSIX path of one & linefeed
  end repeat
  return paths
end run`

const SAVE = `on run argv
  return POSIX path of (choose file name with prompt (item 1 of argv) default location (POSIX file (item 2 of argv)) default name (item 3 of argv))
end run`

const FOLDER = `on run argv
  return POSIX path of (choose folder with prompt (item 1 of argv) default location (POSIX file (item 2 of argv)))
end run`

/**
 * Text, since arguments are strings; the script turns them into integers.
 */
const ICONS = { error: '0', info: '1', question: '1', warning: '2' }

export const macDialogs: DialogProvider = {
  async message({ kind, title, message, detail, buttons, defaultButton }) {
    const text = [message, detail].filter(Boolean).join('\n\n')
    return (await script(MESSAGE, [title, text, defaultButton, ICONS[kind], ...buttons])) || null
  },
  async open({ title, folder = homedir(), filters, multiple }) {
    const chosen = await script(OPEN, [title, folder, multiple ? 'yes' : 'no', ...extensionsOf(filters)])
    return chosen.split('\n').filter((path) => path !== '')
  },
  // `/a/b.png` is split into `/a` and `b.png`, while a bare `b.png` starts in the home folder.
  async save({ title, suggestedPath }) {
    const folder = isAbsolute(suggestedPath) ? dirname(suggestedPath) : homedir()
    return (await script(SAVE, [title, folder, basename(suggestedPath)])) || null
  },
  async folder({ title, folder = homedir() }) {
    // AppleScript ends a folder's path with a slash: `/a/b/` becomes `/a/b`, but `/` alone stays,
    // as the pattern needs a character before it.
    return (await script(FOLDER, [title, folder])).replace(/(.)\/$/, '$1') || null
  },
}

function extensionsOf(filters: readonly FileFilter[] = []): string[] {
  return filters.flatMap((filter) => filter.extensions)
}

async function script(text: string, values: readonly string[]): Promise<string> {
  const { code, output, errors } = await runProgram('osascript', ['-e', text, ...values])
  // Cancelling makes `osascript` fail with this error number, so it must be told apart from real
  // failures.
  const cancelled = errors.includes('-128')
  if (code !== 0 && !cancelled) throw new Error(errors.trim() || 'The system could not show a dialog.')
  return cancelled ? '' : output.replace(/\n$/, '')
}
