import { decryptSecret, encryptSecret } from '#desktop/secrets.ts'
import { statement } from '#main/core/database/database.ts'

export type DriveAccountState = 'connected' | 'needs_reconnect'

export interface DriveAccount {
  /** Google's own name for the person; the e-mail address can change. */
  accountSub: string
  email: string
  state: DriveAccountState
}

export function getAccountSummary(): DriveAccount | null {
  const row = readAccountRow()
  if (!row) return null
  const state = row['state'] === 'needs_reconnect' ? 'needs_reconnect' : 'connected'
  return { accountSub: String(row['account_sub']), email: String(row['email']), state }
}

export function readAccountRow() {
  return statement('SELECT * FROM drive_account WHERE id = 1').get()
}

/** Answers whether anything changed. */
export function setAccountState(state: DriveAccountState): boolean {
  const { changes } = statement(
    'UPDATE drive_account SET state = ?, updated_at = ? WHERE id = 1 AND state <> ?',
  ).run(state, Date.now(), state)
  return changes > 0
}

export function deleteAccountRow(): void {
  statement('DELETE FROM drive_account').run()
}

export interface SignedInAccount {
  sub: string
  email: string
  refreshToken: string
  scope: string
}

/** There is one account: it takes the place of the last one. Fails when its token can't be kept safe. */
export async function saveAccount({ sub, email, refreshToken, scope }: SignedInAccount): Promise<void> {
  const cipher = await encryptSecret(refreshToken)
  const now = Date.now()
  statement(
    `INSERT OR REPLACE INTO drive_account
       (id, account_sub, email, refresh_cipher, scope, state, connected_at, updated_at)
     VALUES (1, ?, ?, ?, ?, 'connected', ?, ?)`,
  ).run(sub, email, cipher, scope, now, now)
}

/** Null as well when the system's keyring no longer opens what it once closed. */
export async function readRefreshToken(): Promise<string | null> {
  const cipher = readAccountRow()?.['refresh_cipher']
  if (!(cipher instanceof Uint8Array)) return null
  return decryptSecret(cipher).catch(() => null)
}
