import { serviceOrigin } from '#main/core/origins.ts'
import { packageSetting } from '#main/core/package-settings.ts'

/** What Google knows this application by. Only a build whose maker has registered it there can use the drive. */
export interface GoogleClient {
  id: string
  secret: string
}

export function googleClient(): GoogleClient | null {
  const id = packageSetting('LUNET_GOOGLE_CLIENT_ID')
  const secret = packageSetting('LUNET_GOOGLE_CLIENT_SECRET')
  return id && secret ? { id, secret } : null
}

export function isDriveConfigured(): boolean {
  return googleClient() !== null
}

/** Names, not addresses: they stay the same wherever the service is reached. */
export const DRIVE_FILE_SCOPE = 'https://www.googleapis.com/auth/drive.file'
export const REQUESTED_SCOPES = [
  'openid',
  'https://www.googleapis.com/auth/userinfo.email',
  DRIVE_FILE_SCOPE,
].join(' ')

/** Where people see a folder in their browser. */
export function driveFolderUrl(folderId: string): string {
  return `${serviceOrigin('googleDrive')}/drive/folders/${encodeURIComponent(folderId)}`
}
