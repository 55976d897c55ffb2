/*
 * Answers the interface's requests about the drive by tying bridge members to the functions that
 * do the work. `orUnknown` turns whatever the work throws into a captured error and an `unknown`
 * failure, and `whenConfigured` puts a check for the client in front of it. Reading the status and
 * disconnecting use `orUnknown` alone, so both still work in a build without a client. Dynamic
 * imports happen inside the wrapped work, so a module that fails to load also ends as an answer.
 */
import { gdriveMembers } from '#bridge/gdrive.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import type { IpcFailure } from '#bridge/ipc-result.ts'
import { expectedFailure } from '#main/core/channel-errors.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { cancelConnect } from './account-changes.ts'
import { fail } from './drive-error.ts'
import { isDriveConfigured } from './google-client.ts'

/** What people do with their drive, counted with their consent. */
type CountUse = (kind: 'gdrive_connect' | 'gdrive_disconnect') => void

/** What serves them is loaded when it is first asked for: many studios never have a drive. */
export function registerDriveHandlers(handle: Handle, countUse: CountUse): void {
  registerHandlers(handle, gdriveMembers, {
    getDriveStatus: () =>
      orUnknown('gdrive:status', async () => {
        const { getDriveStatus } = await import('./drive-status.ts')
        // The look at the folders is only started here, so the status below tells what is stored
        // now. If it finds a lost folder that had uploads, a `forgotten` event follows by
        // broadcast.
        if (isDriveConfigured()) {
          const { lookAfterFolders } = await import('./drive-folders.ts')
          lookAfterFolders()
        }
        return { ok: true, status: getDriveStatus() }
      }),
    connectDrive: (titles) =>
      whenConfigured('gdrive:connect', async () => {
        const { connectDrive } = await import('./drive-connection.ts')
        const answer = await connectDrive(titles)
        // An attempt that throws or comes back without `ok` is not counted.
        if (answer.ok) countUse('gdrive_connect')
        return answer
      }),
    cancelDriveConnect: () =>
      whenConfigured('gdrive:cancel-connect', async () => {
        // With no import to wait for, this runs in the same turn as the request.
        cancelConnect()
        return { ok: true }
      }),
    disconnectDrive: () =>
      orUnknown('gdrive:disconnect', async () => {
        const { disconnectDrive } = await import('./drive-connection.ts')
        const answer = await disconnectDrive()
        // Reached only once `disconnectDrive` has returned: one that throws is answered with
        // `unknown` and goes uncounted.
        countUse('gdrive_disconnect')
        return { ok: true, ...answer }
      }),
    setDriveFolderName: (name) =>
      whenConfigured('gdrive:set-folder-name', async () => {
        const { setDriveFolderName } = await import('./drive-connection.ts')
        return setDriveFolderName(name)
      }),
    retryFailedDriveUploads: () =>
      whenConfigured('gdrive:retry-failed', async () => {
        const { retryFailedDriveUploads } = await import('./drive-connection.ts')
        return { ok: true, requeued: retryFailedDriveUploads() }
      }),
    getDriveItemStatuses: (fileNames) =>
      whenConfigured('gdrive:item-statuses', async () => {
        const { getDriveItemStatuses } = await import('./single-files.ts')
        return { ok: true, statuses: getDriveItemStatuses(fileNames) }
      }),
    syncDriveFile: (fileName) =>
      whenConfigured('gdrive:sync-file', async () => {
        const { syncDriveFile } = await import('./single-files.ts')
        return syncDriveFile(fileName)
      }),
    verifyDriveFile: (fileName) =>
      whenConfigured('gdrive:verify-file', async () => {
        const { verifyDriveFile } = await import('./single-files.ts')
        return verifyDriveFile(fileName)
      }),
  })
}

/**
 * Without a client the work is never started, so its module isn't loaded either.
 */
async function whenConfigured<Answer>(
  channel: string,
  work: () => Promise<Answer>,
): Promise<Answer | IpcFailure> {
  if (isDriveConfigured()) return orUnknown(channel, work)
  return expectedFailure({ error: 'not_configured', code: 'not_configured' })
}

async function orUnknown<Answer>(channel: string, work: () => Promise<Answer>): Promise<Answer | IpcFailure> {
  try {
    // The `await` is needed: a promise returned bare would reject outside this `try`, and the
    // caller would get a rejection instead of a failure.
    return await work()
  } catch (error) {
    captureHandled(error, channel)
    return fail('unknown')
  }
}
