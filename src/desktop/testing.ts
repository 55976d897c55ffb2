import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DialogProvider } from './dialog-provider.ts'
import { setDialogProvider } from './dialogs.ts'
import { setOnlineCheck } from './network.ts'
import { NoSystemDialogs } from './no-system-dialogs.ts'
import { setOpener } from './shell.ts'

/** The files through which a test and the studio that it started talk about dialogs and openings. */
export const RECORDING = {
  /** A JSON list: the next answer first. An empty list means that the user cancels. */
  answers: 'dialog-answers.json',
  /** One JSON line for each question that was asked. */
  dialogs: 'dialogs.jsonl',
  /** One JSON line for each link, file or folder that would have been opened outside. */
  openings: 'openings.jsonl',
  /** While it exists, the computer has no network. */
  offline: 'offline',
} as const

/** As an answer: the system has no program for dialogs. */
export const WITHOUT_DIALOGS = 'no system dialogs'

/** Nobody is asked and nothing is opened: the folder holds the answers and keeps what happened. */
export function recordInsteadOfAsking(folder: string): void {
  mkdirSync(folder, { recursive: true })
  const note = (file: string, what: object) => appendFileSync(join(folder, file), `${JSON.stringify(what)}\n`)

  const ask =
    (kind: keyof DialogProvider) =>
    async (dialog: object): Promise<never> => {
      note(RECORDING.dialogs, { kind, ...dialog })
      const answer = nextAnswer(join(folder, RECORDING.answers)) ?? (kind === 'open' ? [] : null)
      if (answer === WITHOUT_DIALOGS) throw new NoSystemDialogs()
      return answer as never
    }
  setDialogProvider({ message: ask('message'), open: ask('open'), save: ask('save'), folder: ask('folder') })
  // The computer that runs the tests may have none in truth.
  setOnlineCheck(() => !existsSync(join(folder, RECORDING.offline)))
  setOpener({
    open: async (target) => note(RECORDING.openings, { open: target }),
    reveal: async (path) => note(RECORDING.openings, { reveal: path }),
  })
}

function nextAnswer(file: string): unknown {
  if (!existsSync(file)) return undefined
  const [next, ...later] = JSON.parse(readFileSync(file, 'utf8')) as unknown[]
  writeFileSync(file, JSON.stringify(later))
  return next
}
