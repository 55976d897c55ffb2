import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { getAccountSummary } from './drive-account.ts'
import { isDriveConfigured } from './google-client.ts'

// The way to the drive for start, quit and every new picture. A studio without an account loads nothing beyond it
// until a logo is recoloured.

export function startDrive(): void {
  whereConnected('gdrive-start', async () => {
    const { startDriveSyncOnLaunch } = await import('./upload-worker.ts')
    startDriveSyncOnLaunch()
  })
}

/** Uploads under way end here and are taken up by the next start. */
export function stopDrive(): void {
  whereConnected('gdrive-stop', async () => {
    const { stopDriveWorker } = await import('./upload-worker.ts')
    stopDriveWorker()
  })
}

export function offerToDrive(generationId: string, fileName: string): void {
  whereConnected('gdrive-enqueue', async () => {
    const { enqueueDriveUploadForGeneratedFile } = await import('./queue-files.ts')
    enqueueDriveUploadForGeneratedFile(generationId, fileName)
  })
}

/** A file has changed that may have been sent: also to an account that is away now and comes back. */
export function renewInDrive(fileName: string): void {
  whereConfigured('gdrive-renew', async () => {
    const { renewUpload } = await import('./queue-files.ts')
    renewUpload(fileName)
  })
}

function whereConnected(context: string, work: () => Promise<void>): void {
  whereConfigured(context, async () => {
    if (getAccountSummary()) await work()
  })
}

/** Nobody waits for it, and nothing else fails with it. */
function whereConfigured(context: string, work: () => Promise<void>): void {
  try {
    if (isDriveConfigured()) work().catch((error: unknown) => captureHandled(error, context))
  } catch (error) {
    captureHandled(error, context)
  }
}
