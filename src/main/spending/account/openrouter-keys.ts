import { createHash, randomUUID } from 'node:crypto'
import type { OpenRouterKeyInfo } from '#bridge/openrouter-keys.ts'
import { decryptSecret, encryptSecret, isSecretStorageAvailable } from '#desktop/secrets.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { addMissingColumns, getDatabase, inTransaction, statement } from '#main/core/database/database.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import { validateOpenRouterKey } from '#main/spending/openrouter/openrouter-account.ts'
import { failure } from '#shared/failures.ts'
import { clearCreditsGauge } from './credits-gauge.ts'
import { hasChosenKey, type MissingKey, missingKeySentence } from './missing-key.ts'
import { recordKnownBalance } from './spend-guard.ts'

const MAX_KEY_LENGTH = 512

/** Tells for which account the stored credits gauge was drawn. */
const GAUGE_KEY_HASH = 'openrouter.credits.keyHash'

export function migrateOpenRouterKeys(): void {
  getDatabase().exec(
    `CREATE TABLE IF NOT EXISTS openrouter_api_keys (
       id TEXT PRIMARY KEY NOT NULL,
       created_at INTEGER NOT NULL,
       key_cipher BLOB NOT NULL,
       suffix_last6 TEXT NOT NULL,
       is_active INTEGER NOT NULL DEFAULT 0
     );
     CREATE INDEX IF NOT EXISTS idx_openrouter_keys_active ON openrouter_api_keys (is_active)`,
  )
  addMissingColumns('openrouter_api_keys', { is_refused: 'INTEGER NOT NULL DEFAULT 0' })
}

let activeKey: string | null = null
/** The service doesn't know the active key any more, or there is too little left to spend with it. */
let isRefused = false
let latestLoad = 0

/** Reads the active key into memory. A key that can't be decrypted counts as none. */
export async function loadActiveOpenRouterKey(): Promise<void> {
  latestLoad += 1
  const load = latestLoad
  const row = getDatabase().prepare('SELECT * FROM openrouter_api_keys WHERE is_active = 1').get()
  const key = row ? await decryptKey(row['key_cipher']) : null
  // Of several loads at once the last one started read the latest choice.
  if (load !== latestLoad) return
  activeKey = key
  isRefused = row?.['is_refused'] === 1
  getActiveOpenRouterKey()
}

async function decryptKey(cipher: unknown): Promise<string | null> {
  try {
    return cipher instanceof Uint8Array ? await decryptSecret(cipher) : null
  } catch {
    return null
  }
}

/** The keyring may have been locked when the key was last asked for. */
export async function loadUnreadKey(): Promise<void> {
  if (activeKey === null) await loadActiveOpenRouterKey()
}

/** Asked before anything is changed for work that couldn't be paid. */
export function requireApiKey(none?: MissingKey): void {
  if (!getActiveOpenRouterKey()) throw new Error(missingKeySentence(none))
}

/** There is one in use, but not for this run so far. */
export function hasUnreadKey(): boolean {
  return activeKey === null && hasChosenKey()
}

/** Whether the key was refused counts until a call with it succeeds: the next one that is saved takes its place. */
export function noteKeyAnswer(key: string | null, refused: boolean): void {
  if (key !== activeKey || refused === isRefused) return
  isRefused = refused
  try {
    statement('UPDATE openrouter_api_keys SET is_refused = ? WHERE is_active = 1').run(refused ? 1 : 0)
  } catch (error) {
    // What was paid for must not be lost with it.
    captureHandled(error, 'openrouter-keys')
  }
}

let handedOutKey: string | null | undefined

/** The key that paid calls use now. What is known of an account goes when its key does. */
export function getActiveOpenRouterKey(): string | null {
  if (activeKey !== handedOutKey) {
    handedOutKey = activeKey
    recordKnownBalance(null)
    forgetOtherAccountsGauge(activeKey)
  }
  return activeKey
}

function forgetOtherAccountsGauge(key: string | null): void {
  const hash = key ? createHash('sha256').update(key).digest('hex') : ''
  if (getSetting(GAUGE_KEY_HASH) === hash) return
  clearCreditsGauge()
  setSetting(GAUGE_KEY_HASH, hash)
}

export function listOpenRouterKeys(): OpenRouterKeyInfo[] {
  return getDatabase()
    .prepare(
      'SELECT id, created_at, suffix_last6, is_active FROM openrouter_api_keys ORDER BY created_at DESC',
    )
    .all()
    .map((row) => ({
      id: String(row['id']),
      createdAt: Number(row['created_at']),
      suffixLast6: String(row['suffix_last6']),
      isActive: row['is_active'] === 1,
    }))
}

/** The key becomes the active one when none can be used so far, or the one in use was refused. */
export async function addOpenRouterKey(plainKey: string): Promise<OpenRouterKeyInfo> {
  const key = plainKey.trim()
  if (!key) throw failure('errors.key.empty')
  if (key.length > MAX_KEY_LENGTH) throw failure('errors.key.tooLong')
  // No request could carry it, and the error about that would show the whole key.
  if (/[^\x20-\x7e]/.test(key)) throw failure('errors.key.characters')
  await validateOpenRouterKey(key)
  const cipher = await encryptKey(key)
  const added = {
    id: randomUUID(),
    createdAt: Date.now(),
    suffixLast6: key.slice(-6),
    isActive: activeKey === null || isRefused,
  }
  inTransaction(() => {
    if (added.isActive) deactivateAll()
    getDatabase()
      .prepare(
        `INSERT INTO openrouter_api_keys (id, created_at, key_cipher, suffix_last6, is_active)
         VALUES (?, ?, ?, ?, ?)`,
      )
      .run(added.id, added.createdAt, cipher, added.suffixLast6, added.isActive ? 1 : 0)
  })
  if (added.isActive) await loadActiveOpenRouterKey()
  return added
}

async function encryptKey(key: string): Promise<Uint8Array> {
  if (!(await isSecretStorageAvailable())) {
    throw failure('errors.key.noSecureStorage')
  }
  return encryptSecret(key)
}

export async function setActiveOpenRouterKey(id: string): Promise<void> {
  inTransaction(() => {
    deactivateAll()
    const { changes } = getDatabase()
      .prepare('UPDATE openrouter_api_keys SET is_active = 1, is_refused = 0 WHERE id = ?')
      .run(id)
    if (changes === 0) throw failure('errors.missing.key')
  })
  await loadActiveOpenRouterKey()
}

/** After the active key has gone, the newest remaining one takes its place. */
export async function deleteOpenRouterKey(id: string): Promise<void> {
  inTransaction(() => {
    const database = getDatabase()
    const deleted = database
      .prepare('DELETE FROM openrouter_api_keys WHERE id = ? RETURNING is_active')
      .get(id)
    if (deleted?.['is_active'] !== 1) return
    database.exec(
      `UPDATE openrouter_api_keys SET is_active = 1
       WHERE id = (SELECT id FROM openrouter_api_keys ORDER BY created_at DESC LIMIT 1)`,
    )
  })
  await loadActiveOpenRouterKey()
}

function deactivateAll(): void {
  getDatabase().exec('UPDATE openrouter_api_keys SET is_active = 0')
}
