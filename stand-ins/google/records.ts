export interface GoogleAccount {
  sub: string
  email: string
}

/** The people who can sign in, each with a drive of their own. */
export const MIRA: GoogleAccount = { sub: '100000000000000000001', email: 'mira@example.com' }
export const JONAS: GoogleAccount = { sub: '100000000000000000002', email: 'jonas@example.com' }

/** What a folder has as its type. */
export const FOLDER_TYPE = 'application/vnd.google-apps.folder'

export interface DriveFile {
  id: string
  owner: GoogleAccount
  name: string
  mimeType: string
  parents: string[]
  appProperties: Record<string, string>
  trashed: boolean
  content: Uint8Array
}
