import { showMessageBox } from '#desktop/dialogs.ts'
import { holdQuitWhile, onQuit, onWindowsClosedForGood, quit } from '#desktop/life-cycle.ts'
import { inUserLanguage } from '#desktop/user-language.ts'
import { findAppWindow } from '#desktop/windows.ts'
import { stopControlServer } from '#main/control/control-server.ts'
import { closeDatabase } from '#main/core/database/database.ts'
import { stopTelemetry } from '#main/core/telemetry/telemetry.ts'
import { stopDrive } from '#main/drive/drive-on-demand.ts'
import { countActiveGenerations } from '#main/generation/generation-records.ts'
import { writesFinished } from '#main/media/atomic-write.ts'
import { stopWorker } from '#main/media/worker-client.ts'
import { ownTurn } from '#main/spending/openrouter/own-turn.ts'
import { createWindow } from './app-window.ts'

const QUIT_TEXTS = {
  en: {
    title: 'Images are still being generated',
    detail: 'If you quit now, they will be lost. The cost has already been charged.',
    stay: 'Keep working',
    leave: 'Quit anyway',
  },
  pl: {
    title: 'Trwa generowanie obrazów',
    detail: 'Jeśli teraz zamkniesz aplikację, przepadną. Koszt został już naliczony.',
    stay: 'Pracuj dalej',
    leave: 'Zamknij mimo to',
  },
}

let quitConfirmed = false
let quitConfirmationPending = false

/** Asks before images under way are lost, then stops the services in order. */
export function arrangeShutdown(): void {
  holdQuitWhile(() => !quitConfirmed && requestQuitConfirmation())
  onQuit(stopTelemetry)
  onQuit(stopControlServer)
  onQuit(stopDrive)
  onQuit(stopWorker)
  onWindowsClosedForGood(finishWriting)
  onWindowsClosedForGood(closeDatabase)
}

/** What has arrived by now is written down. */
async function finishWriting(): Promise<void> {
  // Large answers wait for each other before anybody gets to see them.
  await ownTurn()
  await writesFinished()
}

/** Answers true while the quit has to wait for the user's answer. */
export function requestQuitConfirmation(): boolean {
  if (quitConfirmationPending) return true
  const count = countActiveGenerations()
  if (count === 0) return false
  quitConfirmationPending = true
  const message = inUserLanguage({
    en: `${count === 1 ? '1 image is' : `${count} images are`} still being generated.`,
    pl:
      count === 1 ? 'Jeden obraz jest jeszcze generowany.' : `Obrazy, które są jeszcze generowane: ${count}.`,
  })
  confirmQuitWhileGenerating(message)
    .catch((error: unknown) => {
      console.error('[main] could not confirm quit:', error)
      return reopenIfClosed()
    })
    .finally(() => {
      quitConfirmationPending = false
    })
  return true
}

/** To keep working is also what counts when the box is closed. */
export async function confirmQuitWhileGenerating(message: string): Promise<void> {
  const { stay, leave, ...texts } = inUserLanguage(QUIT_TEXTS)
  const answer = await showMessageBox(
    {
      kind: 'warning',
      ...texts,
      message,
      buttons: [stay, leave],
      defaultButton: stay,
      dismissButton: stay,
    },
    findAppWindow(),
  )
  if (answer === leave) {
    quitConfirmed = true
    await quit()
  } else await reopenIfClosed()
}

/** Closing the last window may have begun the quit. */
async function reopenIfClosed(): Promise<void> {
  if (!findAppWindow()) await createWindow()
}
