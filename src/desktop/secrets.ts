import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { AsyncEntry } from '@napi-rs/keyring'

const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16
/** First byte of every cipher, so that a later format can be told from this one. */
const FORMAT = 1

let loadedKey: Promise<Buffer | null> | null = null

/** Whether the system's keyring can keep the key. Without it nothing may be stored, not even for a while. */
export async function isSecretStorageAvailable(): Promise<boolean> {
  try {
    await encryptionKey()
    return true
  } catch {
    return false
  }
}

/** Fails when the keyring can't be used. The caller stores the answer. */
export async function encryptSecret(text: string): Promise<Uint8Array> {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', await encryptionKey(), nonce)
  const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  return Buffer.concat([Buffer.of(FORMAT), nonce, cipher.getAuthTag(), body])
}

/** Fails for a cipher that was changed, or made with a key that the keyring no longer has. */
export async function decryptSecret(stored: Uint8Array): Promise<string> {
  const key = await readKey()
  const bytes = Buffer.from(stored)
  if (!key || bytes[0] !== FORMAT || bytes.length < 1 + NONCE_BYTES + TAG_BYTES) {
    throw new Error('This secret can no longer be read.')
  }
  const nonce = bytes.subarray(1, 1 + NONCE_BYTES)
  const tag = bytes.subarray(1 + NONCE_BYTES, 1 + NONCE_BYTES + TAG_BYTES)
  const decipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES })
  decipher.setAuthTag(tag)
  const body = bytes.subarray(1 + NONCE_BYTES + TAG_BYTES)
  return Buffer.concat([decipher.update(body), decipher.final()]).toString('utf8')
}

async function encryptionKey(): Promise<Buffer> {
  return (await readKey()) ?? createKey()
}

/** Read once; a keyring that was locked or missing is asked again the next time. */
function readKey(): Promise<Buffer | null> {
  loadedKey ??= fetchKey().then(
    (key) => {
      if (!key) loadedKey = null
      return key
    },
    (error: unknown) => {
      loadedKey = null
      throw error
    },
  )
  return loadedKey
}

async function fetchKey(): Promise<Buffer | null> {
  const secret = await keyringEntry().getSecret()
  return secret?.length === KEY_BYTES ? Buffer.from(secret) : null
}

let creation: Promise<Buffer> | null = null

/** Two secrets that are stored at the same moment must not each make a key: one of them would be lost. */
function createKey(): Promise<Buffer> {
  creation ??= storeNewKey().finally(() => {
    creation = null
  })
  return creation
}

async function storeNewKey(): Promise<Buffer> {
  // Another one may have been stored since it was looked for.
  const stored = await fetchKey()
  const key = stored ?? randomBytes(KEY_BYTES)
  if (!stored) await keyringEntry().setSecret(key)
  loadedKey = Promise.resolve(key)
  return key
}

function keyringEntry(): AsyncEntry {
  // The kernel's own keyring, which would otherwise step in, forgets everything at the next start of the computer.
  return new AsyncEntry('Lunet', 'encryption-key', { linux: { store: 'secret-service' } })
}
