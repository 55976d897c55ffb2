import { workErrorMessage } from './channel-errors.ts'
import { patientTransaction } from './database/database.ts'

export interface RunningWork {
  isRunning: (id: string) => boolean
  /** Does the work in the background; `fail` stores why it failed. */
  start: (id: string, run: () => Promise<void>, fail: (message: string) => void) => void
}

/** For work on records that goes on after its request was answered. `scope` names it in the console and in reports. */
export function createRunningWork(scope: string, fallbackError: string): RunningWork {
  const running = new Set<string>()
  return {
    isRunning: (id) => running.has(id),
    start: (id, run, fail) => {
      running.add(id)
      void run()
        .catch((error: unknown) => {
          const message = workErrorMessage(error, fallbackError, scope)
          console.error(`[${scope}]`, id, message)
          // On a full disk the record would otherwise look as if it were being worked on for ever.
          return patientTransaction(() => fail(message))
        })
        .finally(() => running.delete(id))
    },
  }
}
