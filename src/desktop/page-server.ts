import { randomBytes } from 'node:crypto'
import { open } from 'node:fs/promises'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname } from 'node:path'
import { type Duplex, Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { WebSocketServer, type WebSocket } from 'ws'
import { passOnRequest, passOnUpgrade } from './development-server.ts'
import { contentTypeOf } from './content-types.ts'
import { createServer } from './http.ts'
import { MAX_FRAME_BYTES } from './message-format.ts'
import { sameText } from './same-text.ts'

/** What a scheme's handler answers: a file as it lies on the disk, or a text of its own. */
export type SchemeAnswer =
  | { file: string }
  | { status: number; text: string; headers?: Readonly<Record<string, string>> }

export type SchemeHandler = (url: URL) => Promise<SchemeAnswer>

export type Scheme = 'app' | 'app-media'

export interface PageServer {
  /** `http://app.lunet.localhost`; in a development build the address that Vite's pages know. */
  origin: string
  port: number
  /** Every request must carry it, so that other programs on this computer get nothing. */
  cookie: string
  close: () => void
}

export interface PageServerOptions {
  development: boolean
  /** Fixed pages of the desktop layer itself, by path. */
  ownPages: Readonly<Record<string, { type: string; text: string }>>
  /** Whose page may open the bridge with this token; what it says from then on goes to `connect`. */
  findPage: (token: string) => Promise<{ connect: (socket: WebSocket) => void } | undefined>
  /** Gives the studio's browsers their cookie again. */
  renewCookie: () => Promise<unknown>
}

export const BRIDGE_PATH = '/bridge'
export const COOKIE_NAME = 'lunet'
const DEVELOPMENT_PORT = 3220
/** In a development build the interface is loaded from here. */
export const DEVELOPMENT_ORIGIN = `http://localhost:${DEVELOPMENT_PORT}`
export const MEDIA_PREFIX = '/app-media/'
const HANDED_PREFIX = '/handed-over/'

// Media can be an SVG from anywhere: opened as a page of its own it must not run scripts in the studio's name.
const MEDIA_POLICY = "default-src 'none'; style-src 'unsafe-inline'; img-src data:; sandbox"
// Beside the page's own policy: no pop-ups, downloads, alerts or print boxes. The browser warns at each load that
// such a frame could free itself: it takes the window for an inner frame, which could.
const PAGE_SANDBOX = 'sandbox allow-scripts allow-same-origin allow-forms'
const NO_DEVICES = ['camera', 'microphone', 'geolocation', 'display-capture', 'usb', 'serial', 'hid', 'midi']
  .map((device) => `${device}=()`)
  .join(', ')

const handlers = new Map<Scheme, SchemeHandler>()
const handedTexts = new Map<string, Iterable<string>>()
let developmentPolicy = ''

/** Answers everything that a page loads under `app://…` or `app-media://…`. */
export function serveScheme(scheme: Scheme, handler: SchemeHandler): void {
  handlers.set(scheme, handler)
}

/**
 * Where a page of ours finds a text, until `forget` is called. A command to the browser takes several times as long,
 * and one of more than 100 MB ends it.
 */
export function handOver(pieces: Iterable<string>): { path: string; forget: () => void } {
  const path = `${HANDED_PREFIX}${randomBytes(16).toString('base64url')}`
  handedTexts.set(path, pieces)
  return { path, forget: () => void handedTexts.delete(path) }
}

/** The content security policy that is added to everything the development server answers. */
export function setDevelopmentPolicy(policy: string): void {
  developmentPolicy = policy
}

export async function startPageServer(options: PageServerOptions): Promise<PageServer> {
  const cookie = randomBytes(32).toString('base64url')
  const server = createServer()
  const port = await listen(server, options.development ? DEVELOPMENT_PORT : 0)
  const origin = options.development ? DEVELOPMENT_ORIGIN : 'http://app.lunet.localhost'
  const { host } = new URL(origin)
  const sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    maxPayload: MAX_FRAME_BYTES,
    handleProtocols: () => 'bridge',
  })

  function isOwnBrowser({ headers }: IncomingMessage): boolean {
    const cookies = (headers.cookie ?? '').split('; ')
    return headers.host === host && cookies.some((given) => sameText(given, `${COOKIE_NAME}=${cookie}`))
  }

  /**
   * The user can delete the cookie in the window's own menu. The browser then gets it again and asks a second time;
   * anybody else learns nothing by that.
   */
  function mayHaveLostCookie({ headers, method }: IncomingMessage): boolean {
    const isBrowser = headers['sec-fetch-site'] === 'same-origin' || headers['sec-fetch-site'] === 'none'
    return method === 'GET' && headers.host === host && isBrowser && !headers.cookie?.includes(COOKIE_NAME)
  }

  server.on('request', async (request, response) => {
    if (isOwnBrowser(request)) {
      answer(request, response, options).catch(() => response.destroy())
    } else if (mayHaveLostCookie(request)) {
      await options.renewCookie().catch(() => {
        // The browser has ended meanwhile: nobody waits for the answer.
      })
      response.writeHead(307, { location: request.url, 'cache-control': 'no-store' }).end()
    } else {
      response.writeHead(403).end()
    }
  })
  server.on('upgrade', async (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    if (!isOwnBrowser(request) || request.headers.origin !== origin) return socket.destroy()
    if (request.url !== BRIDGE_PATH) {
      return options.development ? passOnUpgrade(request, socket, head) : socket.destroy()
    }
    const token = (request.headers['sec-websocket-protocol'] ?? '').split(/,\s*/)[1] ?? ''
    const page = await options.findPage(token)
    if (page) sockets.handleUpgrade(request, socket, head, (connection) => page.connect(connection))
    else socket.destroy()
  })

  return {
    origin,
    port,
    cookie,
    close: () => {
      server.close()
      server.closeAllConnections()
    },
  }
}

function listen(server: Server, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.on('error', reject)
    server.listen(port, '127.0.0.1', () => {
      server.off('error', reject)
      resolve((server.address() as AddressInfo).port)
    })
  })
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  { ownPages, development }: PageServerOptions,
): Promise<void> {
  const path = request.url ?? '/'
  response.setHeader('x-content-type-options', 'nosniff')
  const ownPage = ownPages[path]
  if (ownPage) return void response.writeHead(200, { 'content-type': ownPage.type }).end(ownPage.text)

  const handed = handedTexts.get(path)
  if (handed) {
    const headers = { 'content-type': 'text/plain; charset=utf-8', 'cache-control': 'no-store' }
    return pipeline(Readable.from(handed), response.writeHead(200, headers))
  }

  if (path.startsWith(MEDIA_PREFIX)) {
    response.setHeader('content-security-policy', MEDIA_POLICY)
    return answerScheme('app-media', `app-media://${path.slice(MEDIA_PREFIX.length)}`, response)
  }
  response.setHeader('permissions-policy', NO_DEVICES)
  if (development) return passOnRequest(request, response, [developmentPolicy, PAGE_SANDBOX])
  response.setHeader('content-security-policy', PAGE_SANDBOX)
  return answerScheme('app', `app://.${path}`, response)
}

async function answerScheme(scheme: Scheme, address: string, response: ServerResponse): Promise<void> {
  const handler = handlers.get(scheme)
  if (!handler || !URL.canParse(address)) return void response.writeHead(404).end()
  const answered = await handler(new URL(address))
  if ('file' in answered) return sendFile(answered.file, scheme, response)
  const headers = { 'content-type': 'text/plain; charset=utf-8', ...answered.headers }
  for (const [name, value] of Object.entries(headers)) response.appendHeader(name, value)
  response.writeHead(answered.status).end(answered.text)
}

async function sendFile(path: string, scheme: Scheme, response: ServerResponse): Promise<void> {
  const file = await open(path).catch(() => null)
  if (!file) return void response.writeHead(404).end('Not found')
  try {
    const { size } = await file.stat()
    response.writeHead(200, {
      'content-type': contentTypeOf(extname(path)),
      'content-length': size,
      'cache-control': cacheRule(path, scheme),
    })
    await pipeline(file.createReadStream({ autoClose: false, highWaterMark: 1024 * 1024 }), response)
  } finally {
    await file.close()
  }
}

/**
 * Built files carry a hash of their content in their name; kept, they also keep their compiled scripts. The user's
 * pictures must not lie in the browser's cache a second time.
 */
function cacheRule(path: string, scheme: Scheme): string {
  const neverChanges = scheme === 'app' && /-[\w-]{8}\.\w+$/.test(path)
  return neverChanges ? 'max-age=31536000, immutable' : 'no-store'
}
