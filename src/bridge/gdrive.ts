import { asIs, nothing, request, subscription } from './members.ts'

export const gdriveMembers = {
  getDriveStatus: request<[], unknown>('gdrive:status', nothing),
  connectDrive: request<[request: unknown], unknown>('gdrive:connect', asIs),
  cancelDriveConnect: request<[], unknown>('gdrive:cancel-connect', nothing),
  disconnectDrive: request<[], unknown>('gdrive:disconnect', nothing),
  setDriveFolderName: request<[name: string], unknown>('gdrive:set-folder-name', asIs),
  retryFailedDriveUploads: request<[], unknown>('gdrive:retry-failed', nothing),
  getDriveItemStatuses: request<[fileNames: string[]], unknown>('gdrive:item-statuses', asIs),
  syncDriveFile: request<[fileName: string], unknown>('gdrive:sync-file', asIs),
  verifyDriveFile: request<[fileName: string], unknown>('gdrive:verify-file', asIs),
  onDriveStatus: subscription('gdrive:status-changed'),
}
