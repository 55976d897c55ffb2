import { createPrivateKey, createPublicKey, sign, verify } from 'node:crypto'
import { failure } from '#shared/failures.ts'
import { isRecord } from '#shared/records.ts'

/** What the update feed says about the newest version for one system. */
export interface UpdateNotice {
  version: string
  system: string
  /** The archive's name beside the notice. */
  file: string
  bytes: number
  sha256: string
}

/** For example `linux-x64`: each system has a notice and an archive of its own. */
export const THIS_SYSTEM = `${process.platform}-${process.arch}`

export function noticeName(system: string): string {
  return `lunet-${system}.json`
}

/** The feed's file: the notice with a signature over everything it says. */
export function signNotice(notice: UpdateNotice, privateKeyPem: string): string {
  const signature = sign(null, signedText(notice), createPrivateKey(privateKeyPem)).toString('base64')
  return JSON.stringify({ ...notice, signature }, null, 2)
}

/** Fails for everything that wasn't signed by the owner of the key, or is meant for another system. */
export function readNotice(text: string, publicKeyBase64: string): UpdateNotice {
  const notice = JSON.parse(text) as unknown
  if (!isRecord(notice) || !isNotice(notice)) throw failure('errors.update.unreadable')
  const key = createPublicKey({ key: Buffer.from(publicKeyBase64, 'base64'), format: 'der', type: 'spki' })
  const signature = Buffer.from(String(notice['signature']), 'base64')
  if (!verify(null, signedText(notice), key, signature)) throw failure('errors.update.notSigned')
  if (notice.system !== THIS_SYSTEM) throw failure('errors.update.otherSystem')
  return notice
}

/** An old notice can't be put together with another archive, nor one system's with another's. */
function signedText({ version, system, file, bytes, sha256 }: UpdateNotice): Buffer {
  return Buffer.from(JSON.stringify(['lunet update', version, system, file, bytes, sha256]), 'utf8')
}

function isNotice(notice: Record<string, unknown>): notice is Record<string, unknown> & UpdateNotice {
  const { version, system, file, bytes, sha256 } = notice
  return (
    typeof version === 'string' &&
    /^\d+\.\d+\.\d+[\w.-]*$/.test(version) &&
    typeof system === 'string' &&
    typeof file === 'string' &&
    /^[\w.-]+$/.test(file) &&
    Number.isSafeInteger(bytes) &&
    typeof sha256 === 'string'
  )
}
