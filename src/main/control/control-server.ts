import { randomBytes } from 'node:crypto'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { ControlServerStatus } from '#bridge/control.ts'
import { isPackaged } from '#desktop/app.ts'
import { createServer } from '#desktop/http.ts'
import { sameText } from '#desktop/same-text.ts'
import { errorMessage } from '#main/core/channel-errors.ts'
import { json } from './answers.ts'
import { removeHandshake, writeHandshake } from './handshake.ts'

const DEFAULT_PORT = 47821
const DEV_PORT = 47822

/** Who doesn't know it gets nothing. It stands in the handshake alone, and ends with this process. */
const sessionToken = randomBytes(32).toString('hex')

let server: Server | null = null
let listening = false
let boundPort: number | null = null
let lastContactAt: number | null = null
let handshake: Promise<void> = Promise.resolve()

/** The door through which an assistant on this computer drives the studio. Without it the studio runs all the same. */
export function startControlServer(): void {
  if (server) return
  const created = createServer((request, response) => {
    handle(request, response).catch((error: unknown) => answerFailure(response, error))
  })
  server = created
  let triedAnyPort = false
  created.on('error', (error: NodeJS.ErrnoException) => {
    if (error.code === 'EADDRINUSE' && !triedAnyPort) {
      triedAnyPort = true
      console.warn(`[control-server] port ${preferredPort()} is taken, falling back to a free port`)
      created.listen(0, '127.0.0.1')
    } else failStart(error)
  })
  created.on('listening', () => {
    boundPort = (created.address() as AddressInfo).port
    listening = true
    console.log(`[control-server] listening on http://127.0.0.1:${boundPort}`)
    handshake = writeHandshake({ port: boundPort, token: token() })
  })
  try {
    created.listen(preferredPort(), '127.0.0.1')
  } catch (error) {
    // A port that no computer has.
    failStart(error)
  }
}

function failStart(error: unknown): void {
  console.error('[control-server] failed to start:', error)
  forgetServer()
}

function forgetServer(): void {
  server = null
  listening = false
  boundPort = null
}

/** Requests under way still get their answer while the studio lasts. */
export async function stopControlServer(): Promise<void> {
  server?.close()
  forgetServer()
  await handshake
  await removeHandshake()
}

export function getControlServerStatus(): ControlServerStatus {
  const port = boundPort ?? preferredPort()
  return { running: listening, url: `http://127.0.0.1:${port}`, port, token: token(), lastContactAt }
}

function token(): string {
  return process.env['CORVANE_CONTROL_TOKEN']?.trim() || sessionToken
}

function preferredPort(): number {
  const wanted = Number(process.env['CORVANE_CONTROL_PORT'])
  if (Number.isFinite(wanted) && wanted > 0) return wanted
  return isPackaged() ? DEFAULT_PORT : DEV_PORT
}

async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const url = new URL(request.url ?? '/', 'http://127.0.0.1')
  if (!sameText(request.headers.authorization ?? '', `Bearer ${token()}`)) {
    return json(response, 401, { ok: false, error: 'Unauthorized.' })
  }
  lastContactAt = Date.now()
  // All that the routes need is loaded when an assistant first asks, not at every start.
  const { matchRoute } = await import('./routes.ts')
  const match = matchRoute(request.method ?? 'GET', url.pathname)
  if (!match) return json(response, 404, { ok: false, error: 'Not found.' })
  await match.route.handler({ request, response, url, param: match.param })
}

function answerFailure(response: ServerResponse, error: unknown): void {
  if (response.headersSent || response.destroyed) return
  json(response, 500, { ok: false, error: errorMessage(error, 'Internal error.', 'control') })
}
