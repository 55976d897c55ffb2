import { spawn, type ChildProcess } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { chromium, type Page } from 'playwright-core'
import { RECORDING } from '#desktop/testing.ts'
import { layOutPackage } from '../../../scripts/package-folder.ts'
import { showWhenTestFails } from './failure-notes.ts'

/** For every wait: much longer than a slow and busy machine needs, shorter than a test may take. */
const PATIENCE_MS = 60_000

export interface StudioStartOptions {
  /** A data folder that was prepared, or left by an earlier start. Without one the studio starts fresh. */
  dataFolder?: string
  /** The entry to start, where it isn't that of this file's own installation. */
  program?: string
  /** What the first dialogs answer, as with `answerDialogs`. */
  answers?: unknown[]
  /** Environment variables, such as the addresses of stand-ins. */
  variables?: Record<string, string>
}

export interface StartedStudio {
  dataFolder: string
  process: ChildProcess
  /** The process's exit code. */
  ended: Promise<number | null>
  /** The page in the window that is open now, or will be in a moment. Behind one that closes, name the one to come. */
  findPage: (path?: 'index.html' | 'window/question') => Promise<Page>
  /** What the next message boxes and file dialogs answer, in this order; without an answer the user cancels. */
  answerDialogs: (...answers: unknown[]) => void
  /** Every question asked so far. */
  dialogs: () => Record<string, unknown>[]
  /** Every link, file and folder that would have been opened outside. */
  openings: () => Record<string, unknown>[]
  /** What the main process has written to its console. */
  output: () => string
  close: () => Promise<void>
}

export interface StudioWindow extends StartedStudio {
  /** The interface in the real window. */
  page: Page
  /** What went wrong in the page by its own account. */
  consoleErrors: string[]
}

const studios: ChildProcess[] = []
const folders: string[] = []
process.on('exit', () => {
  // Usually they have all ended. A test that hung leaves its own behind.
  for (const studio of studios) studio.kill('SIGKILL')
  for (const folder of folders) {
    try {
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    } catch {
      // A browser that was killed can write for a moment longer. What is left harms nobody.
    }
  }
})

/** It goes with the process, after everything that may still write into it. */
export function privateFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'lunet-window-'))
  folders.push(folder)
  return folder
}

/** Installs the packaged studio far from the sources. `program` is the tests' entry, put beside the real one. */
export function installPackage(): { home: string; program: string } {
  const home = privateFolder()
  const app = join(layOutPackage(home), 'app')
  cpSync('build/testing', app, { recursive: true })
  return { home, program: join(app, 'studio.js') }
}

let installedProgram: string | undefined

/** What starts the installed studio: its own Node and the tests' entry. */
export function startCommand(program = (installedProgram ??= installPackage().program)): [string, string[]] {
  return [join(dirname(dirname(program)), 'node'), ['--enable-source-maps', program]]
}

/** Starts the installed studio with a private data folder and gives its window. Run `scripts/build.ts` before. */
export async function openStudioWindow(options: StudioStartOptions = {}): Promise<StudioWindow> {
  const studio = startStudio(options)
  try {
    const page = await studio.findPage()
    showWhenTestFails(page, studio)
    const consoleErrors: string[] = []
    page.on('console', (entry) => {
      if (entry.type() === 'error') consoleErrors.push(`${entry.text()} (${entry.location().url})`)
    })
    page.on('pageerror', (error) => consoleErrors.push(error.message))
    // An address that a test sets earlier is forgotten when the first screen comes up.
    await page.locator('#app > *').first().waitFor({ state: 'attached' })
    return { ...studio, page, consoleErrors }
  } catch (error) {
    await studio.close()
    throw new Error(`The studio's window did not open.\n${studio.output()}`, { cause: error })
  }
}

/** For starts that don't lead to a window. */
export function startStudio(options: StudioStartOptions = {}): StartedStudio {
  const dataFolder = options.dataFolder ?? privateFolder()
  const recording = join(dataFolder, 'recording')
  mkdirSync(recording, { recursive: true })
  const answerDialogs = (...answers: unknown[]): void =>
    writeFileSync(join(recording, RECORDING.answers), JSON.stringify(answers))
  answerDialogs(...(options.answers ?? []))
  const profile = options.variables?.['DISPLAY'] === '' ? 'off-screen-browser' : 'browser'
  const portFile = join(dataFolder, profile, 'DevToolsActivePort')
  rmSync(portFile, { force: true })

  let output = ''
  const studio = spawn(...startCommand(options.program), {
    env: {
      ...process.env,
      LUNET_DATA_FOLDER: dataFolder,
      LUNET_RECORDING_FOLDER: recording,
      LUNET_DEBUGGING_PORT: 'open',
      ...options.variables,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  studios.push(studio)
  studio.stdout.on('data', (text) => (output += text))
  studio.stderr.on('data', (text) => (output += text))
  const ended = new Promise<number | null>((resolve) => {
    studio.on('exit', resolve)
  })

  const recorded = (file: string): Record<string, unknown>[] => {
    const path = join(recording, file)
    const lines = existsSync(path) ? readFileSync(path, 'utf8').split('\n').filter(Boolean) : []
    return lines.map((line) => JSON.parse(line) as Record<string, unknown>)
  }

  return {
    dataFolder,
    process: studio,
    ended,
    findPage: (path) => findPage(portFile, studio, path ?? ''),
    answerDialogs,
    dialogs: () => recorded(RECORDING.dialogs),
    openings: () => recorded(RECORDING.openings),
    output: () => output,
    close: async () => {
      let quits = true
      const tooSlow = setTimeout(() => {
        quits = false
        studio.kill('SIGKILL')
      }, PATIENCE_MS)
      studio.kill('SIGTERM')
      await ended
      clearTimeout(tooSlow)
      if (!quits) throw new Error(`The studio did not quit.\n${output}`)
    },
  }
}

/** Waits for the window. The browser writes the port that it chose into its profile. */
async function findPage(portFile: string, studio: ChildProcess, path: string): Promise<Page> {
  const giveUpAt = Date.now() + PATIENCE_MS
  const browser = await until(giveUpAt, studio, async () => {
    const [port] = existsSync(portFile) ? readFileSync(portFile, 'utf8').split('\n') : []
    // It may still be that of a browser that is just ending.
    return port ? chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined) : undefined
  })
  const page = await until(giveUpAt, studio, async () =>
    browser
      .contexts()
      .flatMap((context) => context.pages())
      .find((candidate) => candidate.url().startsWith(`http://app.lunet.localhost/${path}`)),
  )
  page.setDefaultTimeout(PATIENCE_MS)
  return page
}

async function until<T>(
  giveUpAt: number,
  studio: ChildProcess,
  look: () => Promise<T | undefined>,
): Promise<T> {
  for (;;) {
    const found = await look()
    if (found) return found
    if (Date.now() > giveUpAt || studio.exitCode !== null) throw new Error('Nothing to connect to.')
    await new Promise((resolve) => {
      setTimeout(resolve, 20)
    })
  }
}
