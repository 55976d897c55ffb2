/*
 * Shows the message boxes that belong to a start: one for a start that failed, one for data last
 * used by a newer version. After a failure the error is recorded, open windows are closed, the
 * user chooses a way out, and the studio ends whatever the choice was. The question about newer
 * data only returns the answer and leaves acting on it to the caller.
 */
import { appVersion, userDataPath } from '#desktop/app.ts'
import { showMessageBox } from '#desktop/dialogs.ts'
import { endApplication, restartAfterExit } from '#desktop/life-cycle.ts'
import { openPath } from '#desktop/shell.ts'
import { inUserLanguage } from '#desktop/user-language.ts'
import { allWindows } from '#desktop/windows.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { databaseBackupDir, hasDatabaseBackups } from '#main/core/database/database-launch.ts'
import { DAMAGED_DATA, startFailureReason } from './start-failure-reason.ts'

/** Tells the user why the studio can't start, and ends it. */
export async function failStartup(error: unknown): Promise<void> {
  // Recorded first, so that trouble with the windows or the box below can't keep the original
  // error from being reported.
  captureHandled(error, 'startup')
  for (const window of allWindows()) window.close()
  try {
    await offerWaysOut(inUserLanguage(startFailureReason(error)))
  } catch (failure) {
    // Without a way to ask, the reason stands in the console.
    console.error('[startup]', failure)
  }
  // Outside the `try`, so the studio also ends, with exit code 1, when the box can't be shown or
  // the folder can't be opened.
  await endApplication(1)
}

/**
 * Shows the reason with up to two additions and carries out the chosen button. It doesn't end the
 * studio itself; that follows in `failStartup`.
 */
async function offerWaysOut(reason: string): Promise<void> {
  const { untouched, copies, retry, openFolder, leave, ...texts } = inUserLanguage({
    en: {
      title: 'Lunet could not start',
      message: 'Lunet could not start.',
      untouched: 'Your images and data are untouched.',
      copies: `Copies of the database from before each update are kept in ${databaseBackupDir()}.`,
      retry: 'Try again',
      openFolder: 'Open data folder',
      leave: 'Quit',
    },
    pl: {
      title: 'Nie udało się uruchomić Lunet',
      message: 'Nie udało się uruchomić Lunet.',
      untouched: 'Twoje obrazy i dane są nienaruszone.',
      copies: `Kopie bazy danych sprzed każdej aktualizacji są w folderze ${databaseBackupDir()}.`,
      retry: 'Spróbuj ponownie',
      openFolder: 'Otwórz folder danych',
      leave: 'Zakończ',
    },
  })
  // Saying that the data is untouched would contradict a reason that calls it damaged. The reason
  // arrives in one language, so it is compared with the sentences of both.
  const said = Object.values(DAMAGED_DATA).includes(reason) ? reason : `${reason}\n\n${untouched}`
  // The copies are mentioned only if there are some. Closing the box counts as quitting.
  const answer = await showMessageBox({
    kind: 'error',
    ...texts,
    detail: hasDatabaseBackups() ? `${said} ${copies}` : said,
    buttons: [retry, openFolder, leave],
    defaultButton: retry,
    dismissButton: leave,
  })
  // The folder is opened before the studio ends, as this is awaited and the end comes after it.
  if (answer === openFolder) await openPath(userDataPath())
  // Arranges the new start only; it takes place once `failStartup` has ended this run.
  if (answer === retry) restartAfterExit()
}

/** Whether to go on with data that a newer version has already used. */
export async function confirmDowngradeLaunch(newerVersion: string): Promise<boolean> {
  // The text says that a copy of the database has been saved, so the caller must have made it
  // before asking.
  const { open, leave, ...texts } = inUserLanguage({
    en: {
      title: 'Older version of Lunet',
      message: `Your data was last opened by Lunet ${newerVersion}, which is newer than this version (${appVersion()}).`,
      detail: `Some things may not work until you install ${newerVersion} or later again. A copy of your database was saved in ${databaseBackupDir()} before anything changed.`,
      open: 'Open anyway',
      leave: 'Quit',
    },
    pl: {
      title: 'Starsza wersja Lunet',
      message: `Twoje dane były ostatnio otwarte w Lunet ${newerVersion}, czyli w wersji nowszej niż ta (${appVersion()}).`,
      detail: `Do czasu ponownej instalacji wersji ${newerVersion} lub nowszej coś może nie działać. Zanim cokolwiek się zmieniło, kopia bazy danych została zapisana w folderze ${databaseBackupDir()}.`,
      open: 'Otwórz mimo to',
      leave: 'Zakończ',
    },
  })
  // Quitting is both the default and what closing the box means, so the data isn't opened by an
  // accidental key press.
  const answer = await showMessageBox({
    kind: 'warning',
    ...texts,
    buttons: [open, leave],
    defaultButton: leave,
    dismissButton: leave,
  })
  // The answer is the label of the pressed button, in the user's language, so it is compared with
  // the label taken from the same texts.
  return answer === open
}
