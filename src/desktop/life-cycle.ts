import { spawn } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { closeDesktop } from './browsers.ts'
import { PREDECESSOR } from './single-instance.ts'

/** Answers true when the application must not end yet, for instance because the user is being asked. */
type QuitGuard = () => boolean
export interface Program {
  path: string
  args: string[]
}

type Step = () => void | Promise<void>

/** How long the end waits for a service. */
const PATIENCE_MS = 10_000
/** And then for a disk that may not answer any more. */
const DISK_PATIENCE_MS = 3_000

const guards: QuitGuard[] = []
const stopSteps: Step[] = []
const endSteps: Step[] = []
let quitting = false
let restart: (() => void) | null = null

export function holdQuitWhile(guard: QuitGuard): void {
  guards.push(guard)
}

/** Runs once the application surely ends, while its windows are still open. */
export function onQuit(stop: Step): void {
  stopSteps.push(stop)
}

/** Runs last, after the windows are closed. */
export function onWindowsClosedForGood(end: Step): void {
  endSteps.push(end)
}

/** Ends the application, unless a guard holds it back. With `next`, that program takes over. */
export async function quit({ next }: { next?: Program } = {}): Promise<void> {
  if (quitting || guards.some(holdsBack)) return
  if (next) restartAfterExit(next)
  await endApplication()
}

/** A guard that fails must not make the application unstoppable. */
function holdsBack(guard: QuitGuard): boolean {
  try {
    return guard()
  } catch (error) {
    console.error('[main] could not ask before quitting:', error)
    return false
  }
}

/** True from the moment when the application surely ends. */
export function isQuitting(): boolean {
  return quitting
}

/** Ends the application without asking anybody, in good order: a browser left behind would be in the next start's way. */
export async function endApplication(code = 0): Promise<void> {
  if (quitting) return
  quitting = true
  await runSteps([...stopSteps, closeDesktop, ...endSteps])
  await filesAtRest()
  exit(code)
}

/** The system lets no process end before its file operations have: a disk that hangs would hold it for ever. */
async function filesAtRest(): Promise<void> {
  const giveUpAt = Date.now() + DISK_PATIENCE_MS
  while (process.getActiveResourcesInfo().some((kind) => kind.startsWith('FSReq'))) {
    if (Date.now() > giveUpAt) {
      restart?.()
      process.kill(process.pid, 'SIGKILL')
    }
    await wait(10)
  }
}

/** Starts the application anew as soon as this process has ended. */
export function restartAfterExit(next: Program = thisProgram()): void {
  restart = () => {
    spawn(next.path, next.args, {
      detached: true,
      stdio: 'ignore',
      env: { ...process.env, [PREDECESSOR]: String(process.pid) },
    }).unref()
  }
}

function thisProgram(): Program {
  return { path: process.execPath, args: [...process.execArgv, ...process.argv.slice(1)] }
}

/** Ends the process at once. */
export function exit(code: number): never {
  restart?.()
  process.exit(code)
}

async function runSteps(steps: readonly Step[]): Promise<void> {
  for (const step of steps) {
    try {
      await Promise.race([step(), wait(PATIENCE_MS)])
    } catch (error) {
      // One service that fails to stop must not keep the others from stopping.
      console.error('[main] could not stop cleanly:', error)
    }
  }
}
