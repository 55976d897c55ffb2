import { appVersion, userDataPath } from '#desktop/app.ts'
import { showMessageBox } from '#desktop/dialogs.ts'
import { endApplication, restartAfterExit } from '#desktop/life-cycle.ts'
import { openPath } from '#desktop/shell.ts'
import { allWindows } from '#desktop/windows.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { databaseBackupDir } from '#main/core/database/database-launch.ts'
import { errorText } from '#main/core/error-text.ts'

/** Tells the user why the studio can't start, and ends it. */
export async function failStartup(error: unknown): Promise<void> {
  captureHandled(error, 'startup')
  for (const window of allWindows()) window.close()
  const reason = errorText(error) || String(error)
  try {
    await offerWaysOut(reason)
  } catch (failure) {
    // Without a way to ask, the reason stands in the console.
    console.error('[startup]', failure)
  }
  await endApplication(1)
}

async function offerWaysOut(reason: string): Promise<void> {
  const answer = await showMessageBox({
    kind: 'error',
    title: 'Lunet could not start',
    message: 'Lunet could not start.',
    detail: `${reason}\n\nYour images and data are untouched. Copies of the database from before each update are kept in ${databaseBackupDir()}.`,
    buttons: ['Try again', 'Open data folder', 'Quit'],
    defaultButton: 'Try again',
    dismissButton: 'Quit',
  })
  if (answer === 'Open data folder') await openPath(userDataPath())
  if (answer === 'Try again') restartAfterExit()
}

/** Whether to go on with data that a newer version has already used. */
export async function confirmDowngradeLaunch(newerVersion: string): Promise<boolean> {
  const answer = await showMessageBox({
    kind: 'warning',
    title: 'Older version of Lunet',
    message: `Your data was last opened by Lunet ${newerVersion}, which is newer than this version (${appVersion()}).`,
    detail: `Some things may not work until you install ${newerVersion} or later again. A copy of your database was saved in ${databaseBackupDir()} before anything changed.`,
    buttons: ['Open anyway', 'Quit'],
    defaultButton: 'Quit',
    dismissButton: 'Quit',
  })
  return answer === 'Open anyway'
}
