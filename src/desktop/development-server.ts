/*
 * Passes page requests and connection upgrades on to Vite and its answers back. A request is tried
 * again while Vite can't be reached; an upgrade gets one attempt, over a raw socket that is then
 * piped both ways.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { connect } from 'node:net'
import type { Duplex } from 'node:stream'
import { request as sendRequest } from './http.ts'

const VITE = { host: 'localhost', port: 3221 }
const WAIT_FOR_VITE_MS = 20_000

/** In development Vite serves the interface; passing its answers on gives page, media and messages one origin. */
export async function passOnRequest(
  request: IncomingMessage,
  response: ServerResponse,
  policies: readonly string[],
): Promise<void> {
  const answer = await askVite(request)
  response.setHeaders(new Map(Object.entries(answer.headers as Record<string, string | string[]>)))
  // Has to follow Vite's headers, so that it replaces a policy among them.
  response.setHeader('content-security-policy', policies)
  response.writeHead(answer.statusCode ?? 502)
  answer.pipe(response)
}

/**
 * Node has already parsed the request's head, so it is written anew. `rawHeaders` alternates names
 * and values: `['Upgrade', 'websocket']` becomes `Upgrade: websocket`. `head` holds bytes that
 * were read beyond it and must go out before the piping starts.
 */
export function passOnUpgrade(request: IncomingMessage, socket: Duplex, head: Buffer): void {
  const vite = connect(VITE, () => {
    const headers = request.rawHeaders.flatMap((name, index, all) =>
      index % 2 === 0 ? [`${name}: ${all[index + 1]}`] : [],
    )
    vite.write(`GET ${request.url} HTTP/1.1\r\n${headers.join('\r\n')}\r\n\r\n`)
    vite.write(head)
    socket.pipe(vite).pipe(socket)
  })
  vite.on('error', () => socket.destroy())
  socket.on('error', () => vite.destroy())
}

/** Vite starts beside the studio and may be a moment later. */
async function askVite(request: IncomingMessage): Promise<IncomingMessage> {
  const giveUpAt = Date.now() + WAIT_FOR_VITE_MS
  for (;;) {
    try {
      return await new Promise((resolve, reject) => {
        const { method, url, headers } = request
        const { host: _host, ...others } = headers
        sendRequest({ ...VITE, method, path: url, headers: others }, resolve)
          .on('error', reject)
          .end()
      })
    } catch (error) {
      // Looked at only after a failure: an attempt under way is not cut short.
      if (Date.now() > giveUpAt) throw error
      await new Promise((resolve) => {
        setTimeout(resolve, 200)
      })
    }
  }
}
