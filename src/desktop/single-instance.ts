import { randomBytes } from 'node:crypto'
import { writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { failure } from '#shared/failures.ts'
import { userDataPath } from './app.ts'
import { sameText } from './same-text.ts'

/** Names the process that a restart replaces, which may take another moment to end. */
export const PREDECESSOR = 'LUNET_PREDECESSOR'
const PREDECESSOR_TIMEOUT_MS = 60_000
/** Of several starts at once, each may hold up the others for a moment. */
const LOCK_PATIENCE_MS = 300
/** Longer than a copy that is just ending takes. */
const START_PATIENCE_MS = 30_000
const GREETING_TIMEOUT_MS = 10_000
const RETRY_MS = 100
const SQLITE_BUSY = 5

export interface SingleInstance {
  /** Somebody started the studio a second time. Answers false when this copy can't take care of it any more. */
  onSecondStart: (listener: () => boolean) => void
}

/**
 * Null when another copy already runs on the same data, and has been told about this start. The lock and the way to
 * its holder lie in the data folder, where no other user of the computer gets: a name that everybody can take would
 * let anybody keep the studio from starting.
 */
export async function claimSingleInstance(): Promise<SingleInstance | null> {
  await predecessorGone()
  const giveUpAt = Date.now() + START_PATIENCE_MS
  while (!takeLock()) {
    if (await greetHolder()) return null
    if (Date.now() > giveUpAt) throw failure('errors.start.noAnswer')
    await pause(RETRY_MS)
  }
  let takesCare = (): boolean => true
  await hearLaterStarts(() => takesCare())
  return {
    onSecondStart: (listener) => {
      takesCare = listener
    },
  }
}

async function predecessorGone(): Promise<void> {
  const pid = Number(process.env[PREDECESSOR])
  delete process.env[PREDECESSOR]
  if (!pid) return
  const giveUpAt = Date.now() + PREDECESSOR_TIMEOUT_MS
  while (isRunning(pid) && Date.now() < giveUpAt) await pause(20)
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** An empty database is the one kind of file that every system locks for us, and frees with the process. */
function takeLock(): boolean {
  const path = join(userDataPath(), 'running.lock')
  // Whoever may read it can lock it.
  writeFileSync(path, '', { flag: 'a', mode: 0o600 })
  const file = new DatabaseSync(path, { timeout: LOCK_PATIENCE_MS })
  try {
    file.exec('BEGIN EXCLUSIVE')
    // Forgotten, it would be collected, and the lock with it.
    process.on('exit', () => file.close())
    return true
  } catch (error) {
    file.close()
    if ((error as { errcode?: number }).errcode === SQLITE_BUSY) return false
    throw error
  }
}

/** Says where the holder of the lock listens, and the word that it wants to hear. */
function holderFile(): string {
  return join(userDataPath(), 'running.json')
}

function hearLaterStarts(takesCare: () => boolean): Promise<void> {
  const word = randomBytes(32).toString('hex')
  const address = newAddress()
  const server = createServer((socket) => {
    socket.on('error', () => {})
    socket.once('data', (given) => {
      if (sameText(String(given), word) && takesCare()) socket.end(word)
      else socket.destroy()
    })
  })
  server.unref()
  return new Promise((resolve, reject) => {
    server.on('error', reject)
    server.listen(address, () => {
      writeFileSync(holderFile(), JSON.stringify({ address, word }), { mode: 0o600 })
      resolve()
    })
  })
}

function newAddress(): string {
  const name = `lunet-${randomBytes(16).toString('hex')}`
  if (process.platform === 'linux') return `\0${name}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)
}

/** Whether the other copy takes care of this start. */
async function greetHolder(): Promise<boolean> {
  const holder = await readFile(holderFile(), 'utf8').catch(() => null)
  if (!holder) return false
  const { address, word } = JSON.parse(holder) as { address: string; word: string }
  return new Promise((resolve, reject) => {
    const socket = connect(address, () => socket.write(word))
    socket.setTimeout(GREETING_TIMEOUT_MS, () => reject(failure('errors.start.noAnswer')))
    socket.on('data', (answer) => resolve(sameText(String(answer), word)))
    socket.on('error', () => {})
    socket.on('close', () => resolve(false))
  })
}

function pause(ms: number): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, ms)
  })
}
