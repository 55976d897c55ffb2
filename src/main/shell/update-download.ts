/*
 * Finds a newer version on the update feed, installs it beside the running one and clears away
 * those it has replaced. `findUpdate` yields a notice whose signature has been checked, and
 * `installUpdate` takes the file name, size and hash from that notice, so the two run in this
 * order. Both reach the network through `ask`, which turns refused statuses and failed connections
 * into errors. A new version is put together in a working folder and moved into place by renames,
 * and the file that names the newest version changes last.
 */
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { appVersion } from '#desktop/app.ts'
import { runProgram } from '#desktop/run-program.ts'
import { compareVersions } from '#main/core/database/database-launch.ts'
import { NEWEST_FILE, VERSIONS_FOLDER } from '#main/core/installed-package.ts'
import { failure } from '#shared/failures.ts'
import { noticeName, readNotice, THIS_SYSTEM, type UpdateNotice } from './update-notice.ts'

/**
 * Applies to the notice alone. An archive may take far longer, so `download` asks without a
 * signal.
 */
const CHECK_TIMEOUT_MS = 30_000
/** Far above any real archive: a broken feed must not fill the disk. */
const MAX_ARCHIVE_BYTES = 1024 * 1024 * 1024

export interface UpdateSource {
  /** The folder on the web that holds the notices and archives. */
  feed: string
  /**
   * Base64 of the key in its DER form, as `readNotice` decodes it.
   */
  publicKey: string
  /** See `installedPackage`. */
  home: string
}

/** The notice of a version newer than the running one, or null. */
export async function findUpdate({ feed, publicKey }: UpdateSource): Promise<UpdateNotice | null> {
  const response = await ask(`${feed}/${noticeName(THIS_SYSTEM)}`, AbortSignal.timeout(CHECK_TIMEOUT_MS))
  const notice = readNotice(await response.text(), publicKey)
  // The same version counts as no update: with 1.4.0 running, a notice for 1.4.0 gives null.
  return compareVersions(notice.version, appVersion()) > 0 ? notice : null
}

/**
 * Puts a version beside the running one. Nothing of the archive is read before it has proven to be what the signed
 * notice describes, and `newest` changes only once the new folder is complete.
 */
export async function installUpdate(source: UpdateSource, notice: UpdateNotice): Promise<void> {
  const versions = join(source.home, VERSIONS_FOLDER)
  // It lies under `home`, so the renames below stay within one folder tree. The leading dot keeps
  // it out of the digit test in `removeOldVersions`.
  const working = join(versions, '.update')
  const unpacked = join(working, notice.version)
  // An attempt that was cut off may have left files here, which would mix with those of the new
  // archive.
  await rm(working, { recursive: true, force: true })
  await mkdir(working, { recursive: true })
  try {
    const archive = join(working, notice.file)
    await download(`${source.feed}/${notice.file}`, archive, notice)
    const { code, errors } = await runProgram('tar', ['-xzf', archive, '-C', working])
    if (code !== 0) throw failure('errors.update.unpack', { details: errors.trim() })
    // `stat` rejects when the file is missing. An archive without `app/main.js` in a folder named
    // after its version ends here, before an installed folder is touched.
    await stat(join(unpacked, 'app', 'main.js'))
    // A folder can't be renamed onto one that has content, so an earlier copy of this version goes
    // first.
    await rm(join(versions, notice.version), { recursive: true, force: true })
    await rename(unpacked, join(versions, notice.version))
    // Written and flushed aside, then renamed: whoever reads the file finds the old version or the
    // new one, not half a name.
    await writeFile(join(working, NEWEST_FILE), notice.version, { flush: true })
    await rename(join(working, NEWEST_FILE), join(source.home, NEWEST_FILE))
  } finally {
    await rm(working, { recursive: true, force: true })
  }
}

/** Versions that this one has replaced. The launcher no longer starts them. */
export async function removeOldVersions({ home }: UpdateSource): Promise<void> {
  const versions = join(home, VERSIONS_FOLDER)
  for (const version of await readdir(versions)) {
    // The digit test passes over entries that aren't versions. The running version compares as
    // equal and stays, as does a newer one that waits for the next start.
    if (/^\d/.test(version) && compareVersions(version, appVersion()) < 0) {
      await rm(join(versions, version), { recursive: true, force: true })
    }
  }
}

/**
 * Counts and hashes the archive while it streams to disk, so it isn't held in memory as a whole.
 * After a failure a partial file may remain, which the caller removes with its working folder.
 */
async function download(url: string, path: string, { bytes, sha256 }: UpdateNotice): Promise<void> {
  if (bytes > MAX_ARCHIVE_BYTES) throw failure('errors.update.tooLarge')
  const response = await ask(url)
  const hash = createHash('sha256')
  let received = 0
  const check = new Transform({
    transform(chunk: Buffer, _encoding, done) {
      received += chunk.length
      hash.update(chunk)
      // Ends the stream at the first chunk that goes too far. With 1000 bytes announced, chunks of
      // 600 and 600 make 1200, and the second one isn't passed on to the file.
      done(received > bytes ? failure('errors.update.otherFile') : null, chunk)
    },
  })
  if (!response.body) throw failure('errors.update.noArchive')
  await pipeline(response.body, check, createWriteStream(path)).catch(nameNetworkError)
  // A body that ends early gets through the stream's check, so the exact size is compared here.
  // The digest is lower-case hex, and the notice has to spell it the same way.
  if (received !== bytes || hash.digest('hex') !== sha256) {
    throw failure('errors.update.otherFile')
  }
}

async function ask(url: string, signal?: AbortSignal): Promise<Response> {
  const response = await fetch(url, { signal: signal ?? null }).catch(nameNetworkError)
  if (!response.ok) throw failure('errors.update.status', { status: response.status })
  return response
}

/** The names under which `isTransientNetworkError` knows them. */
const NETWORK_ERRORS: Readonly<Record<string, string>> = {
  ENOTFOUND: 'NAME_NOT_RESOLVED',
  EAI_AGAIN: 'NAME_RESOLUTION_FAILED',
  ECONNREFUSED: 'CONNECTION_REFUSED',
  ECONNRESET: 'CONNECTION_RESET',
  UND_ERR_SOCKET: 'CONNECTION_CLOSED',
  UND_ERR_INFO: 'HTTP2_PROTOCOL_ERROR',
  ERR_HTTP2_STREAM_ERROR: 'HTTP2_PROTOCOL_ERROR',
  ERR_HTTP2_SESSION_ERROR: 'HTTP2_PROTOCOL_ERROR',
  ENETUNREACH: 'ADDRESS_UNREACHABLE',
  EHOSTUNREACH: 'ADDRESS_UNREACHABLE',
  ETIMEDOUT: 'TIMED_OUT',
  UND_ERR_CONNECT_TIMEOUT: 'TIMED_OUT',
  UND_ERR_BODY_TIMEOUT: 'TIMED_OUT',
}

/**
 * `fetch` wraps the system's error, so the code is looked for in `cause` first. A cause with
 * ECONNREFUSED becomes `net::ERR_CONNECTION_REFUSED`; an error without a known code is thrown on
 * unchanged.
 */
function nameNetworkError(error: unknown): never {
  const cause = error instanceof Error && error.cause instanceof Error ? error.cause : error
  const code = (cause as NodeJS.ErrnoException | null)?.code ?? ''
  const timedOut = error instanceof DOMException && error.name === 'TimeoutError'
  const name = timedOut ? 'TIMED_OUT' : NETWORK_ERRORS[code]
  if (name) throw new Error(`The update feed could not be reached: net::ERR_${name}`, { cause: error })
  throw error
}
