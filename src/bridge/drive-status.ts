export interface DriveStatus {
  /** The build has a drive client at all. */
  configured: boolean
  state: 'disconnected' | 'connecting' | 'connected' | 'needs_reconnect'
  email: string | null
  folderName: string
  folderUrl: string | null
  /** Uploads by their state. */
  counts: { pending: number; uploading: number; failed: number; done: number }
}

/** Null while the file was never queued for this account. */
export type DriveUploadStatus = 'pending' | 'uploading' | 'done' | 'failed' | null

export interface DriveItemStatus {
  status: DriveUploadStatus
  /** The file is of a kind that is uploaded. */
  eligible: boolean
}

/** What one change was about, beside the new status. */
export type DriveStatusEvent =
  | { type: 'item'; fileName: string; status: DriveUploadStatus }
  | { type: 'failed'; fileName: string; code: string }
  | { type: 'needs_reconnect' }
  /** Many files are no longer in the drive: whoever shows one asks anew. */
  | { type: 'forgotten' }
