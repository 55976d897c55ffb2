/*
 * Encrypts the same text twice and checks that the ciphers differ, hide the text and can both be
 * read back, while changed or empty bytes are refused.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { decryptSecret, encryptSecret, isSecretStorageAvailable } from '#desktop/secrets.ts'

test('a secret survives only as a cipher that this user can read', async () => {
  assert.equal(await isSecretStorageAvailable(), true)
  const [first, second] = await Promise.all([encryptSecret('sk-or-ąę-1'), encryptSecret('sk-or-ąę-1')])
  assert.notDeepEqual(first, second)
  assert.equal(Buffer.from(first).includes('sk-or'), false)
  assert.equal(await decryptSecret(new Uint8Array(first)), 'sk-or-ąę-1')
  assert.equal(await decryptSecret(second), 'sk-or-ąę-1')

  const changed = Uint8Array.from(first)
  // Flipping a single bit is enough to make decryption fail instead of giving other text.
  changed[changed.length - 1]! ^= 1
  await assert.rejects(decryptSecret(changed))
  await assert.rejects(decryptSecret(new Uint8Array()))
})
