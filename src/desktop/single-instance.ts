import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { userDataPath } from './app.ts'

/** Names the process that a restart replaces, which may take another moment to end. */
export const PREDECESSOR = 'LUNET_PREDECESSOR'
const PREDECESSOR_TIMEOUT_MS = 60_000

export interface SingleInstance {
  /** Somebody started the studio a second time. */
  onSecondStart: (listener: () => void) => void
}

/** Null when another copy already runs on the same data; it has been told about this start. */
export async function claimSingleInstance(): Promise<SingleInstance | null> {
  await predecessorGone()
  const address = lockAddress()
  const server = (await listen(address)) ?? (await takeOver(address))
  if (!server) return null
  server.unref()
  return { onSecondStart: (listener) => server.on('connection', listener) }
}

async function predecessorGone(): Promise<void> {
  const pid = Number(process.env[PREDECESSOR])
  delete process.env[PREDECESSOR]
  if (!pid) return
  const giveUpAt = Date.now() + PREDECESSOR_TIMEOUT_MS
  while (isRunning(pid) && Date.now() < giveUpAt) {
    await new Promise((resolve) => {
      setTimeout(resolve, 20)
    })
  }
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

/** The system frees the name with the process, however it ended; only on a Mac it is a file that stays behind. */
function lockAddress(): string {
  const name = `lunet-${createHash('sha256').update(userDataPath()).digest('hex').slice(0, 32)}`
  if (process.platform === 'linux') return `\0${name}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(tmpdir(), name)
}

async function takeOver(address: string): Promise<Server | null> {
  if (await greet(address)) return null
  if (process.platform === 'darwin') rmSync(address, { force: true })
  return listen(address)
}

/** Whether somebody answers there. */
function greet(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.on('connect', () => {
      socket.end()
      resolve(true)
    })
    socket.on('error', () => resolve(false))
  })
}

function listen(address: string): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => socket.destroy())
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(null)
      else reject(error)
    })
    server.listen(address, () => resolve(server))
  })
}
