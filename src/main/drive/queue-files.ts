import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { getSetting } from '#main/core/database/settings.ts'
import { getFinishedImage, type FinishedImage } from '#main/generation/finished-images.ts'
import {
  DRIVE_CATEGORY_SETTING,
  DRIVE_SETTING_AUTO_UPLOAD,
  DRIVE_SETTING_FOLDER_LAYOUT,
  driveCategoryForFileName,
  type DriveCategory,
} from '#shared/drive/drive-sync.ts'
import { brandLogoSvgSibling } from '#shared/generation/generation-rules.ts'
import { isDisconnecting } from './account-changes.ts'
import { getAccountSummary } from './drive-account.ts'
import { brandScope } from './drive-folders.ts'
import { broadcastDriveStatus } from './drive-status.ts'
import { isDriveConfigured } from './google-client.ts'
import { ROOT_SCOPE } from './known-folders.ts'
import { isMediaFile } from './sendable-files.ts'
import { insertUpload, noteChangedFile, restartChangedUploads } from './upload-queue.ts'
import { wakeDriveWorker } from './upload-worker.ts'

/** Every new picture comes by here. What goes wrong is ours alone: the picture is made. */
export function enqueueDriveUploadForGeneratedFile(generationId: string, fileName: string): void {
  try {
    const category = wantedCategory(fileName)
    const image = category && getFinishedImage(generationId)
    if (!category || !image) return
    const queued = queueGeneratedFile(image, fileName, category)
    announceQueued(queued)
    if (queued.length > 0) setImmediate(wakeLater)
  } catch (error) {
    captureHandled(error, 'gdrive-enqueue')
  }
}

/** Null for what is switched off, and while there is nowhere to send it. A new sign-in may come later. */
function wantedCategory(fileName: string): DriveCategory | null {
  if (!isDriveConfigured() || isDisconnecting() || !getAccountSummary()) return null
  const category = driveCategoryForFileName(fileName)
  const isOn = (setting: string) => getSetting(setting) !== '0'
  return category && isOn(DRIVE_SETTING_AUTO_UPLOAD) && isOn(DRIVE_CATEGORY_SETTING[category])
    ? category
    : null
}

function wakeLater(): void {
  try {
    wakeDriveWorker()
  } catch (error) {
    captureHandled(error, 'gdrive-wake')
  }
}

/** Answers the names that were new to the queue. */
export function queueGeneratedFile(
  image: FinishedImage,
  fileName: string,
  category: DriveCategory,
): string[] {
  const [brandId, ...others] = image.brandIds
  const ownFolder = getSetting(DRIVE_SETTING_FOLDER_LAYOUT) === 'brand' && others.length === 0 && brandId
  const folderScope = ownFolder ? brandScope(ownFolder) : ROOT_SCOPE
  return withDrawing(fileName).filter((name) =>
    insertUpload({ generationId: image.id, fileName: name, category, folderScope }),
  )
}

/** A brand's logo takes its drawing along. */
export function withDrawing(fileName: string): string[] {
  const drawing = brandLogoSvgSibling(fileName)
  const hasDrawing = drawing !== null && drawing !== fileName && isMediaFile(drawing)
  return [fileName, ...(hasDrawing ? [drawing] : [])]
}

/** What lies in the drive stays as it is here, also while new files aren't sent by themselves. */
export function renewUpload(fileName: string): void {
  noteChangedFile(fileName)
  const restarted = restartChangedUploads()
  announceQueued(restarted)
  if (restarted.length > 0) wakeDriveWorker()
}

export function announceQueued(fileNames: readonly string[]): void {
  for (const fileName of fileNames) broadcastDriveStatus({ type: 'item', fileName, status: 'pending' })
}
