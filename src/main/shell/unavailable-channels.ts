import { controlMembers } from '#bridge/control.ts'
import { gdriveMembers } from '#bridge/gdrive.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import type { IpcFailure } from '#bridge/ipc-result.ts'
import { DRIVE_DEFAULT_FOLDER_NAME } from '#shared/drive-sync.ts'
import { expectedFailure } from './channel-errors.ts'

/** Answers for features that this version doesn't have yet, so that pages can say so. */
export function registerUnavailableChannels(handle: Handle): void {
  registerHandlers(handle, gdriveMembers, {
    getDriveStatus: () => ({
      ok: true,
      status: {
        configured: false,
        state: 'disconnected',
        email: null,
        folderName: DRIVE_DEFAULT_FOLDER_NAME,
        folderUrl: null,
        counts: { pending: 0, uploading: 0, failed: 0, done: 0 },
      },
    }),
    connectDrive: driveNotConfigured,
    cancelDriveConnect: driveNotConfigured,
    disconnectDrive: driveNotConfigured,
    setDriveFolderName: driveNotConfigured,
    retryFailedDriveUploads: driveNotConfigured,
    getDriveItemStatuses: driveNotConfigured,
    syncDriveFile: driveNotConfigured,
    verifyDriveFile: driveNotConfigured,
  })
  registerHandlers(handle, controlMembers, {
    getControlServerStatus: () => ({
      ok: true,
      status: { running: false, url: null, port: null, token: null, lastContactAt: null },
    }),
    getClaudeDesktopMcpSetup: notAvailable,
    installMcpBundle: notAvailable,
    getClaudeExtensionState: notAvailable,
    openClaudeDesktop: notAvailable,
  })
}

function driveNotConfigured(): IpcFailure {
  return expectedFailure({ error: 'not_configured', code: 'not_configured' })
}

function notAvailable(): IpcFailure {
  return expectedFailure({ error: 'This feature is not available yet.' })
}
