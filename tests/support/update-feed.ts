/*
 * Serves signed updates from a local server. Each offer packs the given files into an archive,
 * describes it in a notice with size and hash, signs the notice and publishes both. The feed makes
 * its key pair at the start and exposes the public half, which a reader needs to check the
 * notices.
 */
import { execFileSync } from 'node:child_process'
import { createHash, generateKeyPairSync } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { noticeName, signNotice, THIS_SYSTEM } from '#main/shell/update-notice.ts'
import { startStandIn, type StandIn } from '#stand-ins/stand-in.ts'

export interface UpdateFeed {
  origin: string
  /** As `LUNET_UPDATE_PUBLIC_KEY` holds it. */
  publicKey: string
  standIn: StandIn
  offer: (
    version: string,
    files: Record<string, string>,
    changes?: { signedBy?: string; archive?: Buffer },
  ) => void
  close: () => Promise<void>
}

/** A local feed with a key of its own, whose updates hold the given files. */
export async function startUpdateFeed(): Promise<UpdateFeed> {
  const { publicKey, privateKey } = newKeys()
  const standIn = await startStandIn()
  return {
    origin: standIn.origin,
    publicKey,
    standIn,
    // `signedBy` takes another private key, such as one from `newKeys`. `archive` replaces only
    // the bytes that are served: the notice still gives the size and hash of the packed files, so
    // the download no longer matches it.
    offer: (version, files, { signedBy = privateKey, archive } = {}) => {
      const packed = packVersion(version, files)
      const file = `lunet-${version}-update.tar.gz`
      const sha256 = createHash('sha256').update(packed).digest('hex')
      const notice = { version, system: THIS_SYSTEM, file, bytes: packed.length, sha256 }
      standIn.answer(`GET /${noticeName(THIS_SYSTEM)}`, { body: signNotice(notice, signedBy) })
      standIn.answer(`GET /${file}`, { body: archive ?? packed })
    },
    close: standIn.close,
  }
}

/**
 * The public key is base64 of its DER form, which fits on one line of an environment variable. The
 * private key stays in PEM.
 */
export function newKeys(): { publicKey: string; privateKey: string } {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  return {
    publicKey: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
    privateKey: privateKey.export({ format: 'pem', type: 'pkcs8' }),
  }
}

function packVersion(version: string, files: Record<string, string>): Buffer {
  const folder = mkdtempSync(join(tmpdir(), 'lunet-update-'))
  for (const [name, text] of Object.entries(files)) {
    // Everything lies below a folder named after the version: `bin/run` in 2.0.0 becomes
    // `2.0.0/bin/run`.
    const path = join(folder, version, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text, { mode: 0o755 })
  }
  // `-C` makes the paths in the archive start at the version's folder. The archive itself lies
  // beside that folder, so it does not pack itself.
  execFileSync('tar', ['-czf', join(folder, 'update.tar.gz'), '-C', folder, version])
  const packed = readFileSync(join(folder, 'update.tar.gz'))
  // The archive is in memory by now, so the working folder can go.
  rmSync(folder, { recursive: true })
  return packed
}
